import { parseRecord } from '../../../../shared/base/parseRecord.ts'
import type { UsageRecord } from '../../../../shared/run/usage.ts'
import { sanitizeErrorText } from '../errors.ts'
import { estimateCost } from '../models/prices.ts'
import { providerBaseUrl } from '../presets.ts'
import { appendToolArgs, openToolCall, reportToolCall } from '../toolCalls.ts'
import type { StreamArgs, StreamResult } from '../types.ts'
import { stripCacheControl } from '../wire/cacheMarks.ts'
import { postJsonWithRetry } from '../wire/post.ts'
import {
  finishAnswer,
  numberIn,
  type Reading,
  readAnswer,
  refuse,
  reportUsageSoFar,
  say,
  startReading,
  textIn,
  think,
} from '../wire/reading.ts'
import { messagesBody } from './request.ts'

/** One call over the messages protocol. */
export async function streamMessages(args: StreamArgs): Promise<StreamResult> {
  const response = await postJsonWithRetry({
    url: `${providerBaseUrl(args.model.provider, args.baseUrl)}/v1/messages`,
    headers: {
      'content-type': 'application/json',
      'x-api-key': args.apiKey ?? '',
      'anthropic-version': '2023-06-01',
    },
    body: JSON.stringify(messagesBody(args)),
    signal: args.signal,
    maxRetries: args.maxRetries ?? 2,
    onNotice: args.onNotice,
    downgrade400: withoutCacheMarks,
  })

  const reading: Reading = startReading(args)
  const cache: CacheCounts = { read: 0, created: 0 }
  await readAnswer(reading, response, (payload) => {
    const event: WireEvent = parseRecord(payload) ?? {}
    EVENTS[event.type ?? '']?.(reading, event, cache)
  })
  const thinking = String(reading.thinking)
  return {
    ...finishAnswer(reading, (usage) => priced(args, usage, cache)),
    ...(thinking ? { thinking, thinkingSignature: reading.signature } : {}),
  }
}

/** For this call alone: the next one offers its marks again. */
function withoutCacheMarks(reason: string, body: string): string | null {
  return /cache_control|ephemeral/i.test(reason) ? JSON.stringify(stripCacheControl(JSON.parse(body))) : null
}

interface CacheCounts {
  read: number
  created: number
}

/** The members that are read; nothing about them is certain. */
interface WireEvent {
  type?: string
  index?: unknown
  message?: { usage?: Record<string, unknown> | null } | null
  usage?: Record<string, unknown> | null
  content_block?: { type?: unknown; id?: unknown; name?: unknown } | null
  delta?: Record<string, unknown> | null
  error?: { message?: unknown } | null
}

type EventReader = (reading: Reading, event: WireEvent, cache: CacheCounts) => void

const slotOf = (event: WireEvent) => numberIn(event.index) ?? 0

const EVENTS: Readonly<Record<string, EventReader>> = {
  message_start(reading, { message }, cache) {
    const fresh = numberIn(message?.usage?.input_tokens)
    const read = numberIn(message?.usage?.cache_read_input_tokens)
    const created = numberIn(message?.usage?.cache_creation_input_tokens)
    if (fresh === null && read === null && created === null) return
    cache.read = read ?? 0
    cache.created = created ?? 0
    reading.usageReported = true
    reading.usage.inputTokens = (fresh ?? 0) + cache.read + cache.created
    if (reading.usage.inputTokens > 0) reportUsageSoFar(reading)
  },

  content_block_start({ calls }, event) {
    const block = event.content_block
    if (block?.type === 'tool_use')
      openToolCall(calls, slotOf(event), { id: textIn(block.id), name: textIn(block.name) })
  },

  content_block_delta(reading, event) {
    const { delta } = event
    const kind = textIn(delta?.type)
    const piece = textIn(delta?.[PIECES[kind] ?? ''])
    if (!piece) return
    if (kind === 'text_delta') {
      reading.outputChars += piece.length
      say(reading, piece)
    } else if (kind === 'thinking_delta') think(reading, piece)
    else if (kind === 'signature_delta') reading.signature += piece
    else appendToolArgs(reading.calls, slotOf(event), piece, reading.args)
  },

  content_block_stop({ calls, args }, event) {
    reportToolCall(calls, slotOf(event), args)
  },

  message_delta(reading, { delta, usage }, cache) {
    const reason = textIn(delta?.stop_reason)
    if (reason) {
      reading.stopReason = STOP_REASONS[reason] ?? 'end_turn'
      reading.complete = true
    }
    const output = numberIn(usage?.output_tokens)
    const input = numberIn(usage?.input_tokens)
    if (output !== null) reading.usage.outputTokens = output
    if (input) reading.usage.inputTokens = input + cache.read + cache.created
    if (output !== null || input) reading.usageReported = true
  },

  message_stop(reading) {
    reading.complete = true
  },

  error(reading, { error }) {
    refuse(reading, sanitizeErrorText(error?.message) || 'Anthropic stream error.')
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
}

/** This protocol counts cached input within the whole, and each kind has its own price. */
function priced(
  { model }: StreamArgs,
  usage: UsageRecord,
  { read, created }: CacheCounts,
): Partial<UsageRecord> {
  const fresh = Math.max(0, usage.inputTokens - read - created)
  const costUsd = estimateCost(model.model, fresh, usage.outputTokens, read, created)
  return { costUsd, cacheReadTokens: read, cacheCreationTokens: created }
}
