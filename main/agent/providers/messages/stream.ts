/*
 * Makes one streamed call over the messages protocol and gathers its events into a result. Each
 * payload is parsed and handed to the reader for its type, which writes to the shared reading; a
 * small state beside it holds what must last between events, namely the cache counts and the block
 * in progress. Text and thinking are passed on as they arrive, while tool calls are reported when
 * their block stops. The cost is worked out at the end from the counts gathered on the way.
 */
import { isRecord } from '../../../../shared/base/isRecord.ts'
import { parseRecord } from '../../../../shared/base/parseRecord.ts'
import { GrowingText, textIn } from '../../../../shared/base/text.ts'
import { providerBaseUrl } from '../../../../shared/models/presets.ts'
import type { UsageRecord } from '../../../../shared/run/usage.ts'
import { estimateCost } from '../models/prices.ts'
import { appendToolArgs, nameToolCall, openToolCall, reportToolCall } from '../toolCalls.ts'
import type { StreamArgs, StreamResult } from '../types.ts'
import { askProvider } from '../wire/ask.ts'
import {
  finishAnswer,
  numberIn,
  type Reading,
  readAnswer,
  refuse,
  reportUsageSoFar,
  say,
  startReading,
  think,
} from '../wire/reading.ts'
import { messagesBody, messagesHeaders } from './request.ts'

/** One call over the messages protocol. */
export async function streamMessages(args: StreamArgs): Promise<StreamResult> {
  const base = providerBaseUrl(args.model.provider, args.baseUrl)
  const response = await askProvider(args, {
    // Other protocols want the version in the address, so many people write it here as well.
    url: `${base.replace(/\/v1$/i, '')}/v1/messages`,
    headers: messagesHeaders(args),
    body: messagesBody,
  })

  const reading: Reading = startReading(args)
  const state: State = { read: 0, created: 0, block: null }
  await readAnswer(reading, response, (payload) => {
    const event: WireEvent = parseRecord(payload) ?? {}
    // A payload that is no record, or an event type without a reader, is passed over and the
    // stream goes on.
    EVENTS[event.type ?? '']?.(reading, event, state)
    const text = event.type === 'content_block_delta' && textIn(event.delta?.text)
    // The reader above has already said this text. A piece that comes back through the callback is
    // said and counted in the same way.
    if (text) reading.shortcut.learn('text', text, (piece) => sayCounted(reading, piece))
  })
  return finishAnswer(reading, (usage) => priced(args, usage, state))
}

interface State {
  /** Tokens that the provider's cache has served, and taken in. */
  read: number
  created: number
  /** The provider's own block that is being read. */
  block: { content: Readonly<Record<string, unknown>>; thinking: GrowingText; signature: string } | null
}

function sayCounted(reading: Reading, piece: string) {
  reading.outputChars += piece.length
  say(reading, piece)
}

/** The members that are read; nothing about them is certain. */
interface WireEvent {
  type?: string
  index?: unknown
  message?: { usage?: Record<string, unknown> | null } | null
  usage?: Record<string, unknown> | null
  content_block?: Readonly<Record<string, unknown>> | null
  delta?: Record<string, unknown> | null
  error?: unknown
}

type EventReader = (reading: Reading, event: WireEvent, state: State) => void

/**
 * Names, argument pieces and the end of a call meet through this index; without one, slot 0 is
 * used.
 */
const slotOf = (event: WireEvent) => numberIn(event.index) ?? 0

const EVENTS: Readonly<Record<string, EventReader>> = {
  message_start(reading, { message }, cache) {
    const fresh = numberIn(message?.usage?.input_tokens)
    const read = numberIn(message?.usage?.cache_read_input_tokens)
    const created = numberIn(message?.usage?.cache_creation_input_tokens)
    // With no count at all, the usage is not marked as reported.
    if (fresh === null && read === null && created === null) return
    cache.read = read ?? 0
    cache.created = created ?? 0
    reading.usageReported = true
    // The protocol leaves cached tokens out of input_tokens. With 100 fresh, 2000 read and 300
    // created, the whole input is 2400.
    reading.usage.inputTokens = (fresh ?? 0) + cache.read + cache.created
    if (reading.usage.inputTokens > 0) reportUsageSoFar(reading)
  },

  content_block_start({ calls, chars: at, parts, args }, event, state) {
    const block = event.content_block
    // A block that never got its stop event is dropped here, so its pieces cannot mix with those
    // of the next one.
    state.block = null
    if (!isRecord(block)) return
    // The position is the count of characters when the block starts. Together with the order of
    // the parts it lets a later request put text, calls and own blocks back in place.
    if (block.type === 'text') parts.push({ at, kind: 'text' })
    else if (block.type === 'tool_use') {
      const slot = slotOf(event)
      nameToolCall(calls, openToolCall(calls, slot, textIn(block.name)), textIn(block.id), args)
      // The place is noted at the start, before the arguments arrive, and the slot links it to the
      // call.
      parts.push({ at, kind: 'call', slot })
    } else state.block = { content: block, thinking: new GrowingText(), signature: '' }
  },

  content_block_delta(reading, event, { block }) {
    const { delta } = event
    const kind = textIn(delta?.type)
    // The kind of delta decides which member holds the text, so one check for an empty piece
    // serves all kinds.
    const piece = textIn(delta?.[PIECES[kind] ?? ''])
    if (!piece) return
    if (kind === 'text_delta') sayCounted(reading, piece)
    else if (kind === 'input_json_delta') appendToolArgs(reading.calls, slotOf(event), piece, reading.args)
    else if (kind === 'thinking_delta') {
      // Thinking goes two ways: into the block, to be sent back later, and to the listener now.
      block?.thinking.add(piece)
      think(reading, piece)
    } else if (block) block.signature += piece
  },

  content_block_stop({ calls, chars: at, parts, args }, event, state) {
    // By now all pieces of the arguments have arrived under this slot.
    reportToolCall(calls, slotOf(event), args)
    const { block } = state
    // The state is cleared first; the closures below keep their own hold on the block's content.
    state.block = null
    if (!block) return
    const { content, thinking, signature } = block
    // Other own blocks are kept just as their start event brought them.
    if (content.type !== 'thinking') parts.push({ at, kind: 'own', own: () => content })
    // The text may be empty: what counts is the signature, without which the block is refused.
    else if (signature)
      parts.push({ at, kind: 'own', own: () => ({ ...content, thinking: String(thinking), signature }) })
  },

  message_delta(reading, { delta, usage }, cache) {
    const reason = textIn(delta?.stop_reason)
    if (reason) {
      // A reason that the table does not name, such as "stop_sequence", counts as a normal end.
      reading.stopReason = STOP_REASONS[reason] ?? 'end_turn'
      reading.complete = true
    }
    const output = numberIn(usage?.output_tokens)
    const input = numberIn(usage?.input_tokens)
    // The count covers the answer so far, so it replaces the earlier one and is not added to it.
    if (output !== null) reading.usage.outputTokens = output
    // A missing or zero input count must not wipe out the one from message_start. The cache counts
    // come from that first event and are added again.
    if (input) reading.usage.inputTokens = input + cache.read + cache.created
    if (output !== null || input) reading.usageReported = true
  },

  message_stop(reading) {
    // The answer counts as complete even if no stop reason came before.
    reading.complete = true
  },

  error(reading, { error }) {
    refuse(reading, error, 'Anthropic stream error.')
  },
}

/** The member of a delta that holds its text. */
const PIECES: Readonly<Record<string, string>> = {
  text_delta: 'text',
  thinking_delta: 'thinking',
  signature_delta: 'signature',
  input_json_delta: 'partial_json',
}

const STOP_REASONS: Readonly<Record<string, StreamResult['stopReason']>> = {
  tool_use: 'tool_use',
  max_tokens: 'max_tokens',
  pause_turn: 'paused',
  refusal: 'refusal',
  model_context_window_exceeded: 'context_full',
}

/** This protocol counts cached input within the whole, and each kind has its own price. */
function priced({ model }: StreamArgs, usage: UsageRecord, { read, created }: State): Partial<UsageRecord> {
  // Takes the cached tokens out again so that they are not paid twice: 2400 less 2000 and 300
  // leaves 100 fresh. If the counts disagree, the result stops at 0.
  const fresh = Math.max(0, usage.inputTokens - read - created)
  const costUsd = estimateCost(model.model, fresh, usage.outputTokens, read, created)
  return { costUsd, cacheReadTokens: read, cacheCreationTokens: created }
}
