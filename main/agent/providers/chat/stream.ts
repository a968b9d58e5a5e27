import { parseRecord } from '../../../../shared/base/parseRecord.ts'
import { sanitizeErrorText } from '../errors.ts'
import { estimateCost } from '../models/prices.ts'
import { appendToolArgs, openToolCall, type ToolCallSlots } from '../toolCalls.ts'
import type { StreamArgs, StreamResult } from '../types.ts'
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
import { bodyAfterRefusal } from './refusals.ts'
import { chatAddress, chatBody, chatHeaders } from './request.ts'
import { createThinkSplitter } from './thinkSplitter.ts'

/** One call over the chat-completions protocol. */
export async function streamChat(args: StreamArgs): Promise<StreamResult> {
  const { body, cached } = chatBody(args)
  const response = await postJsonWithRetry({
    url: chatAddress(args),
    headers: chatHeaders(args),
    body: JSON.stringify(body),
    signal: args.signal,
    maxRetries: args.maxRetries ?? 2,
    onNotice: args.onNotice,
    downgrade400: (reason, sent) => bodyAfterRefusal(args, cached, reason, sent),
  })

  const reading = startReading(args)
  const content = createThinkSplitter(
    (text) => say(reading, text),
    (text) => think(reading, text),
  )
  let routerCost = 0
  let lastSlot: number | null = null

  await readAnswer(reading, response, (payload) => {
    if (payload === '[DONE]') reading.complete = true
    const event: WireEvent = parseRecord(payload) ?? {}
    if (event.error) refuse(reading, sanitizeErrorText(event.error.message) || 'Provider stream error.')
    if (event.usage) {
      routerCost = positive(event.usage.cost) ?? routerCost
      readUsage(reading, event.usage)
    }
    const choice = event.choices?.[0]
    const delta = choice?.delta
    const text = textIn(delta?.content)
    reading.outputChars += text.length
    if (text) content.push(text)
    const reasoning = textIn(delta?.reasoning_content) || textIn(delta?.reasoning)
    if (reasoning) think(reading, reasoning)
    if (Array.isArray(delta?.tool_calls))
      for (const call of delta.tool_calls) lastSlot = readToolCall(reading, call ?? {}, lastSlot)
    const finish = textIn(choice?.finish_reason)
    if (finish) {
      reading.stopReason = FINISH_REASONS[finish] ?? 'end_turn'
      reading.complete = true
    }
  })

  content.flush()
  return finishAnswer(reading, ({ inputTokens, outputTokens }) => ({
    costUsd:
      routerCost > 0
        ? Math.round(routerCost * 1e6) / 1e6
        : estimateCost(args.model.model, inputTokens, outputTokens),
  }))
}

/** The members that are read; nothing about them is certain. */
interface WireEvent {
  error?: { message?: unknown } | null
  usage?: WireUsage | null
  choices?: ({ delta?: WireDelta | null; finish_reason?: unknown } | null)[] | null
}

interface WireUsage {
  prompt_tokens?: unknown
  completion_tokens?: unknown
  cost?: unknown
  prompt_tokens_details?: { cached_tokens?: unknown } | null
}

interface WireDelta {
  content?: unknown
  reasoning_content?: unknown
  reasoning?: unknown
  tool_calls?: unknown
}

interface WireToolCall {
  index?: unknown
  id?: unknown
  function?: { name?: unknown; arguments?: unknown } | null
}

const FINISH_REASONS: Readonly<Record<string, StreamResult['stopReason']>> = {
  tool_calls: 'tool_use',
  length: 'max_tokens',
  content_filter: 'content_filter',
}

function readUsage(reading: Reading, wire: WireUsage) {
  const { usage } = reading
  usage.inputTokens = numberIn(wire.prompt_tokens) ?? usage.inputTokens
  usage.outputTokens = numberIn(wire.completion_tokens) ?? usage.outputTokens
  const cached = positive(wire.prompt_tokens_details?.cached_tokens)
  if (cached) usage.cacheReadTokens = cached
  reading.usageReported = true
  if (usage.inputTokens > 0 || usage.outputTokens > 0) reportUsageSoFar(reading)
}

function positive(value: unknown): number | null {
  const number = numberIn(value)
  return number && number > 0 ? number : null
}

/** Adds one piece of a call and returns its slot. Some servers number the calls; the others have to be understood. */
function readToolCall(reading: Reading, wire: WireToolCall, lastSlot: number | null): number {
  const { calls, args } = reading
  const id = textIn(wire.id)
  const name = textIn(wire.function?.name)
  const index = numberIn(wire.index)
  const slot = index ?? slotFor(calls, id, name, lastSlot) ?? freeSlot(calls)
  const call = calls.get(slot) ?? openToolCall(calls, slot)
  if (id && (index !== null || !call.id)) call.id = id
  if (name && (index !== null || !call.name)) call.name = name
  appendToolArgs(calls, slot, textIn(wire.function?.arguments), args)
  return slot
}

function slotFor(calls: ToolCallSlots, id: string, name: string, lastSlot: number | null): number | null {
  if (!id && !name) return lastSlot
  const open = [...calls]
  const found = id ? open.find(([, call]) => call.id === id) : open.findLast(([, call]) => call.name === name)
  return found?.[0] ?? null
}

function freeSlot(calls: ToolCallSlots): number {
  let slot = 0
  while (calls.has(slot)) slot++
  return slot
}
