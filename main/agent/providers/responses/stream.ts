/*
 * Makes one model call over the responses protocol and turns the event stream into a result. Each
 * payload is parsed and handed to the reader that EVENTS holds for its type; the readers share one
 * Reading, which finishAnswer closes at the end. If a server at the user's own address does not
 * know the protocol, the call is repeated over chat, and the place is remembered for the life of
 * the process.
 */
import { isRecord } from '../../../../shared/base/isRecord.ts'
import { parseRecord } from '../../../../shared/base/parseRecord.ts'
import { textIn } from '../../../../shared/base/text.ts'
import { chatHeaders } from '../chat/request.ts'
import { streamChat } from '../chat/stream.ts'
import { ProviderHttpError } from '../errors.ts'
import { estimateCost } from '../models/prices.ts'
import { appendToolArgs, nameToolCall, openToolCall, reportToolCall } from '../toolCalls.ts'
import type { StreamArgs, StreamResult } from '../types.ts'
import { askProvider } from '../wire/ask.ts'
import { hasOwnAddress, operationUrl, placeOf } from '../wire/place.ts'
import {
  finishAnswer,
  numberIn,
  type Reading,
  readAnswer,
  refuse,
  say,
  startReading,
  think,
} from '../wire/reading.ts'
import { responsesBody } from './request.ts'

/** Places of the user's own that have turned out to know the chat protocol only. */
const speakChat = new Set<string>()

/** One call over the responses protocol. */
export async function streamResponses(args: StreamArgs): Promise<StreamResult> {
  const place = placeOf(args)
  if (speakChat.has(place)) return streamChat(asCustom(args))
  const asked = askProvider(args, {
    url: operationUrl(args, 'responses'),
    headers: chatHeaders(args),
    body: (call) => responsesBody(args, call),
  })
  const response = await asked.catch((failure) => {
    const isUnknown = failure instanceof ProviderHttpError && [404, 405].includes(failure.status)
    // Any other failure, and these two statuses at an address that is not the user's own, reach
    // the caller unchanged.
    if (!isUnknown || !hasOwnAddress(args.model.provider, args.baseUrl)) throw failure
    return null
  })
  if (response) return readResponse(args, response)
  const result = await streamChat(asCustom(args))
  // Noted only after chat has answered. If chat fails too, the error leaves before this line and
  // the next call tries the responses protocol again.
  speakChat.add(place)
  return result
}

/**
 * A copy, so the caller's args keep their provider.
 */
const asCustom = (args: StreamArgs): StreamArgs => ({
  ...args,
  model: { ...args.model, provider: 'custom' },
})

async function readResponse(args: StreamArgs, response: Response): Promise<StreamResult> {
  const reading = startReading(args)
  await readAnswer(reading, response, (payload) => {
    // An unreadable payload becomes an empty event, which finds no reader and is passed over.
    const event: WireEvent = parseRecord(payload) ?? {}
    EVENTS[event.type ?? '']?.(reading, event)
  })
  // The closing event gives no reason for a normal end, even when tools were called, so the calls
  // themselves decide. An answer cut off by a limit keeps its max_tokens.
  if (reading.stopReason === 'end_turn' && reading.calls.size > 0) reading.stopReason = 'tool_use'
  // The input count includes cached tokens, which have to be taken out so they are not charged
  // twice: 1000 with 900 cached is priced as 100 fresh and 900 cached.
  return finishAnswer(reading, ({ inputTokens, outputTokens, cacheReadTokens = 0 }) => ({
    costUsd: estimateCost(args.model.model, inputTokens - cacheReadTokens, outputTokens, cacheReadTokens),
  }))
}

/** The members that are read; nothing about them is certain. */
interface WireEvent {
  type?: string
  output_index?: unknown
  delta?: unknown
  item?: Readonly<Record<string, unknown>> | null
  response?: Readonly<Record<string, unknown>> | null
  summary_index?: unknown
}

type EventReader = (reading: Reading, event: WireEvent) => void

/**
 * The events of one call meet only through this number; one without a usable index counts as slot
 * 0.
 */
const slotOf = (event: WireEvent) => numberIn(event.output_index) ?? 0

const sayDelta: EventReader = (reading, { delta }) => {
  const piece = textIn(delta)
  reading.outputChars += piece.length
  if (piece) say(reading, piece)
}

const thinkDelta: EventReader = (reading, { delta }) => {
  if (textIn(delta)) think(reading, textIn(delta))
}

const finish: EventReader = (reading, { response }) => {
  if (isRecord(response?.usage)) readUsage(reading, response.usage)
  const reason = isRecord(response?.incomplete_details) ? response.incomplete_details.reason : null
  // A known reason is translated, an unknown one counts as max_tokens, and none at all means
  // end_turn.
  reading.stopReason = STOP_REASONS[textIn(reason)] ?? (reason ? 'max_tokens' : 'end_turn')
  // No other reader sets this, so a stream that breaks off before its closing event leaves it
  // untouched.
  reading.complete = true
}

/**
 * The readers for added and done items note in parts where each piece of the answer stands, with
 * the value of chars at that moment as its position.
 */
const EVENTS: Readonly<Record<string, EventReader>> = {
  'response.output_item.added'({ calls, chars: at, parts, args }, event) {
    const { item } = event
    if (item?.type === 'message') parts.push({ at, kind: 'text' })
    if (item?.type !== 'function_call') return
    // The slot must be opened here, since appendToolArgs drops pieces for a slot it does not know.
    const slot = slotOf(event)
    nameToolCall(calls, openToolCall(calls, slot, textIn(item.name)), textIn(item.call_id), args)
    parts.push({ at, kind: 'call', slot })
  },

  'response.output_text.delta': sayDelta,
  'response.refusal.delta': sayDelta,
  'response.reasoning_summary_text.delta': thinkDelta,
  'response.reasoning_text.delta': thinkDelta,
  'response.reasoning_summary_part.added'(reading, { summary_index }) {
    // Index 0 is falsy, so the first part gets no break; a blank line goes before the later ones.
    if (numberIn(summary_index)) think(reading, '\n\n')
  },

  'response.function_call_arguments.delta'({ calls, args }, event) {
    appendToolArgs(calls, slotOf(event), textIn(event.delta), args)
  },

  'response.output_item.done'({ calls, chars: at, parts, args }, event) {
    const { item } = event
    // Nothing of it is stored at the provider, so without its sealed text the item means nothing there.
    if (item?.type === 'reasoning' && item.encrypted_content) parts.push({ at, kind: 'own', own: () => item })
    // The phase is taken from the finished item and put on the text part pushed when the item was
    // added, provided that part is still the last.
    if (item?.type === 'message' && item.phase) {
      const last = parts.at(-1)
      if (last?.kind === 'text') last.own = { phase: item.phase }
    }
    if (item?.type !== 'function_call') return
    const call = calls.get(slotOf(event))
    // The finished item's full arguments replace the gathered pieces; if it has none, the pieces
    // stay.
    if (call) call.args = textIn(item.arguments) || call.args
    // Reported directly, without the interval that holds back partial reports.
    reportToolCall(calls, slotOf(event), args)
  },

  'response.completed': finish,
  'response.incomplete': finish,
  'response.failed'(reading, { response }) {
    refuse(reading, response?.error, 'Provider stream error.')
  },
  // Here the code and message stand on the event itself, not under response.error.
  error(reading, event) {
    refuse(reading, event, 'Provider stream error.')
  },
}

const STOP_REASONS: Readonly<Record<string, StreamResult['stopReason']>> = {
  max_output_tokens: 'max_tokens',
  content_filter: 'content_filter',
}

function readUsage(reading: Reading, wire: Readonly<Record<string, unknown>>) {
  const { usage } = reading
  usage.inputTokens = numberIn(wire.input_tokens) ?? 0
  usage.outputTokens = numberIn(wire.output_tokens) ?? 0
  const cached = isRecord(wire.input_tokens_details) && numberIn(wire.input_tokens_details.cached_tokens)
  // Capped so that the fresh share of the input never falls below zero: 1200 cached of 1000 counts
  // as 1000.
  if (cached) usage.cacheReadTokens = Math.min(cached, usage.inputTokens)
  reading.usageReported = true
}
