/*
 * Asks a provider over the chat-completions protocol and turns its event stream into one result.
 * `streamChat` sends the body, then reads each payload for errors, usage, text, reasoning and tool
 * calls and gathers them in a shared `Reading`, from which the final answer and its cost are made.
 * Since servers differ in which members they send and how they tell calls apart, every value is
 * checked before use.
 */
import { isRecord } from '../../../../shared/base/isRecord.ts'
import { parseRecord } from '../../../../shared/base/parseRecord.ts'
import { textIn } from '../../../../shared/base/text.ts'
import { roundCost } from '../../../../shared/run/usage.ts'
import { estimateCost } from '../models/prices.ts'
import { appendToolArgs, nameToolCall, openToolCall, type ToolCallSlots } from '../toolCalls.ts'
import type { StreamArgs, StreamResult } from '../types.ts'
import { askProvider } from '../wire/ask.ts'
import { operationUrl } from '../wire/place.ts'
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
import { answerIn, ownReader, thinkingIn } from './own.ts'
import { chatBody, chatHeaders } from './request.ts'
import { createThinkSplitter } from './thinkSplitter.ts'

/** One call over the chat-completions protocol. */
export async function streamChat(args: StreamArgs): Promise<StreamResult> {
  const response = await askProvider(args, {
    url: operationUrl(args, 'chat/completions'),
    headers: chatHeaders(args),
    body: (call) => chatBody(args, call),
  })

  const reading = startReading(args)
  const keepOwn = ownReader(reading)
  const content = createThinkSplitter(
    (text) => say(reading, text),
    (text) => think(reading, text),
  )
  // Counts the characters as they came, tags included, before the splitter divides them into text
  // and reasoning.
  const takeContent = (text: string) => {
    reading.outputChars += text.length
    content.push(text)
  }
  // Holds the latest positive cost that was reported, not a sum, so a server may repeat its
  // running figure.
  let routerCost = 0
  // Must outlive the single event: a piece with neither index, id nor name belongs to the call
  // that the piece before it went to.
  let lastSlot: number | null = null

  await readAnswer(reading, response, (payload) => {
    // `[DONE]` is not valid JSON, so it parses to an empty event and the steps below find nothing
    // in it.
    if (payload === '[DONE]') reading.complete = true
    const event = parseEvent(payload)
    if (event.error) refuse(reading, event.error, 'Provider stream error.')
    const choice = event.choices?.[0]
    const usage = event.usage ?? choice?.usage
    if (usage) {
      routerCost = positive(usage.cost) ?? routerCost
      readUsage(reading, usage)
    }
    const delta = choice?.delta
    // Comes before the calls are read, so that the provider's own part is already in `parts` when
    // the first call is added.
    if (delta) keepOwn(delta)
    const text = answerIn(delta?.content)
    const reasoned = REASONING_MEMBERS.find((name) => textIn(delta?.[name]))
    const reasoning = reasoned ? textIn(delta?.[reasoned]) : thinkingIn(delta?.content)
    if (text) takeContent(text)
    if (reasoning) think(reading, reasoning)
    if (Array.isArray(delta?.tool_calls))
      for (const call of delta.tool_calls) lastSlot = readToolCall(reading, call ?? {}, lastSlot)
    const finish = textIn(choice?.finish_reason)
    if (finish) {
      // A reason that is not in the table, such as `stop`, counts as a normal end.
      reading.stopReason = FINISH_REASONS[finish] ?? 'end_turn'
      reading.complete = true
    }
    // The callbacks given to the shortcut receive a single text, so an event that also brings
    // calls, an end or usage is not offered to it, nor is one with both text and reasoning.
    if (delta?.tool_calls || finish || usage) return
    if (text && !reasoning) reading.shortcut.learn('content', text, takeContent)
    else if (reasoned && !text)
      reading.shortcut.learn(reasoned, reasoning, (piece) => {
        // Does what the full path does for this member; without it the reasoning would be shown
        // but missing from what goes back to the provider.
        keepOwn({ [reasoned]: piece })
        think(reading, piece)
      })
  })

  // Lets out what the splitter still holds back as a possible tag. It has to run before the answer
  // is finished, or that end would be lost.
  content.flush()
  const billed = roundCost(routerCost)
  // A cost reported by the provider beats the estimate. Input includes the cached tokens, so they
  // are taken out first: 1000 with 900 cached leaves 100 at the full price.
  return finishAnswer(reading, ({ inputTokens, outputTokens, cacheReadTokens = 0 }) =>
    billed > 0
      ? { costUsd: billed, billed: true }
      : {
          costUsd: estimateCost(
            args.model.model,
            inputTokens - cacheReadTokens,
            outputTokens,
            cacheReadTokens,
          ),
        },
  )
}

/** The members that are read; nothing about them is certain. */
interface WireEvent {
  error?: unknown
  usage?: WireUsage | null
  choices?: ({ delta?: WireDelta | null; finish_reason?: unknown; usage?: WireUsage | null } | null)[] | null
}

type WireUsage = Readonly<Record<string, unknown>>

type WireDelta = Readonly<Record<string, unknown>>

/** The first that an event has counts: some say the same in both. */
const REASONING_MEMBERS = ['reasoning_content', 'reasoning'] as const

interface WireToolCall {
  index?: unknown
  id?: unknown
  function?: { name?: unknown; arguments?: unknown } | null
  extra_content?: unknown
}

/** Some put an error into a list. */
function parseEvent(payload: string): WireEvent {
  // A broken payload gives an empty event, so one bad line does not end the answer.
  try {
    const value: unknown = JSON.parse(payload)
    const event: unknown = Array.isArray(value) ? value[0] : value
    return isRecord(event) ? event : {}
  } catch {
    return {}
  }
}

const FINISH_REASONS: Readonly<Record<string, StreamResult['stopReason']>> = {
  tool_calls: 'tool_use',
  length: 'max_tokens',
  content_filter: 'content_filter',
  model_context_window_exceeded: 'context_full',
  model_length: 'context_full',
}

function readUsage(reading: Reading, wire: WireUsage) {
  const { usage } = reading
  const input = numberIn(wire.prompt_tokens)
  const output = numberIn(wire.completion_tokens)
  const total = numberIn(wire.total_tokens)
  usage.inputTokens = input ?? usage.inputTokens
  // Some leave the reasoning out of the output, but never out of the total.
  const counted = Math.max(output ?? 0, total === null || input === null ? 0 : total - input)
  // With input 1000, output 10 and total 1300 this stores 300. If the event says nothing about
  // output, the earlier figure stays.
  usage.outputTokens = output === null && counted === 0 ? usage.outputTokens : counted
  const details = isRecord(wire.prompt_tokens_details) ? wire.prompt_tokens_details : {}
  const cached = [
    details.cached_tokens,
    wire.prompt_cache_hit_tokens,
    wire.num_cached_tokens,
    wire.cached_tokens,
  ]
    .map(numberIn)
    .find((tokens) => tokens !== null)
  // The first number found counts, even a zero, which then leaves the field as it was. The cap
  // keeps the uncached rest from going below zero.
  if (cached) usage.cacheReadTokens = Math.min(cached, usage.inputTokens)
  reading.usageReported = true
  if (usage.inputTokens > 0 || usage.outputTokens > 0) reportUsageSoFar(reading)
}

function positive(value: unknown): number | null {
  const number = numberIn(value)
  return number && number > 0 ? number : null
}

/** Adds one piece of a call and returns its slot. Some servers number the calls; the others have to be understood. */
function readToolCall(reading: Reading, wire: WireToolCall, lastSlot: number | null): number {
  const { calls, chars, parts, args } = reading
  const id = textIn(wire.id)
  const name = textIn(wire.function?.name)
  const index = numberIn(wire.index)
  // The server's own number comes first, then a match among the open calls, then a new slot.
  const slot = index ?? slotFor(calls, id, name, lastSlot) ?? freeSlot(calls)
  // Has to be asked before the call is opened, as the slot is taken afterwards.
  const isNew = !calls.has(slot)
  const call = calls.get(slot) ?? openToolCall(calls, slot)
  // Without an index, the first id and name a call was sent are final; an empty name never
  // replaces one.
  if (index !== null || !call.sentId) nameToolCall(calls, call, id, args)
  if (name && (index !== null || !call.name)) call.name = name
  // Pushed once for each call, with the position reached when it opened; later pieces do not move
  // it.
  if (isNew) parts.push({ at: chars, kind: 'call', slot })
  if (wire.extra_content) hangOn(parts, slot, { extra_content: wire.extra_content })
  appendToolArgs(calls, slot, textIn(wire.function?.arguments), args)
  return slot
}

function hangOn(parts: Reading['parts'], slot: number, own: Readonly<Record<string, unknown>>) {
  const part = parts.find((part) => part.kind === 'call' && part.slot === slot)
  if (part?.kind === 'call') part.own = own
}

function slotFor(calls: ToolCallSlots, id: string, name: string, lastSlot: number | null): number | null {
  // Null before any call has come, which makes the caller take a free slot.
  if (!id && !name) return lastSlot
  const open = [...calls]
  const found = id
    ? open.find(([, call]) => call.sentId === id)
    : // A call whose arguments are whole does not go on: this is another one of the same tool.
      open.findLast(([, call]) => call.name === name && !parseRecord(call.args))
  return found?.[0] ?? null
}

/**
 * Finds the lowest free number: with 0, 1 and 3 taken it gives 2.
 */
function freeSlot(calls: ToolCallSlots): number {
  let slot = 0
  while (calls.has(slot)) slot++
  return slot
}
