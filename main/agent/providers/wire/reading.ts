import { GrowingText } from '../../../../shared/base/text.ts'
import type { KeptPart, KeptTurn } from '../../../../shared/run/kept.ts'
import type { UsageRecord } from '../../../../shared/run/usage.ts'
import {
  isStreamDropError,
  ProviderHttpError,
  reasonIn,
  StreamDroppedError,
  sanitizeErrorText,
  saysContextFull,
} from '../errors.ts'
import { finishToolCalls, type ToolCallSlots } from '../toolCalls.ts'
import type { StreamArgs, StreamResult } from '../types.ts'
import { placeOf } from './place.ts'
import { Shortcut } from './shortcut.ts'
import { readSseLines } from './sse.ts'

/** What has been read of one answer. */
export interface Reading {
  args: StreamArgs
  calls: ToolCallSlots
  text: GrowingText
  /** The length of `text`. */
  chars: number
  thinking: GrowingText
  parts: ReadPart[]
  shortcut: Shortcut
  /** The length of the answer's content as it came, for the estimate where the provider reports no usage. */
  outputChars: number
  usage: UsageRecord
  usageReported: boolean
  stopReason: StreamResult['stopReason']
  /** The provider has said that the answer is complete. */
  complete: boolean
  /** The provider has sent an error in place of the rest. */
  refused: boolean
}

/**
 * What the provider has to be given back, and after how many characters of the text it came: the beginning of a piece
 * of text, a call, or a block of the provider's own. That one may still grow, so it is asked for when the answer is
 * over, and may then have come to nothing.
 */
type ReadPart = { at: number } & (
  | { kind: 'text'; own?: Own }
  | { kind: 'call'; slot: number; own?: Own }
  | { kind: 'own'; own: () => Own | null }
)
type Own = Readonly<Record<string, unknown>>

export const startReading = (args: StreamArgs): Reading => ({
  args,
  calls: new Map(),
  text: new GrowingText(),
  chars: 0,
  thinking: new GrowingText(),
  parts: [],
  shortcut: new Shortcut(),
  outputChars: 0,
  usage: { inputTokens: 0, outputTokens: 0, costUsd: 0 },
  usageReported: false,
  stopReason: 'end_turn',
  complete: false,
  refused: false,
})

export function say(reading: Reading, piece: string) {
  reading.chars += piece.length
  reading.text.add(piece)
  reading.args.onText(piece)
}

export function think(reading: Reading, piece: string) {
  reading.thinking.add(piece)
  reading.args.onThinking?.(piece)
}

/** What is counted so far, for the caller of an answer that may yet break off. */
export function reportUsageSoFar({ usage, args }: Reading) {
  const { inputTokens, outputTokens } = usage
  args.onUsage?.({ inputTokens, outputTokens, costUsd: 0 })
}

/** Ends the call with the provider's own words. It is no lost connection, whatever the words are. */
export function refuse(reading: Reading, error: unknown, otherwise: string): never {
  reading.refused = true
  const reason = sanitizeErrorText(reasonIn(error)) || otherwise
  if (saysContextFull(JSON.stringify(error))) throw new ProviderHttpError(0, 'context_full', reason)
  throw new Error(reason)
}

/**
 * Reads an answer to its end. A connection that breaks after the provider has completed the answer does no harm; one
 * that breaks, stalls or closes before that fails with everything streamed so far.
 */
export async function readAnswer(
  reading: Reading,
  response: Response,
  onPayload: (payload: string) => void,
): Promise<void> {
  const { args } = reading
  let cause: unknown
  try {
    await readSseLines(response, onPayload, args.onHeartbeat, reading.shortcut)
  } catch (failure) {
    const isDrop = !(failure instanceof ProviderHttpError) && isStreamDropError(failure)
    if (args.signal.aborted || reading.refused || !isDrop) throw failure
    cause = failure
  }
  if (reading.complete) return
  throw new StreamDroppedError(
    {
      partialText: String(reading.text),
      partialThinking: String(reading.thinking),
      partialKept: keptOf(reading),
      depth: args.__streamContinuations ?? 0,
      partialToolCall: reading.calls.size > 0,
    },
    cause,
  )
}

/** The last reports of a complete answer. `price` completes the figures that the provider has reported. */
export function finishAnswer(
  reading: Reading,
  price: (usage: UsageRecord) => Partial<UsageRecord>,
): StreamResult {
  const { args, calls, stopReason, usageReported } = reading
  finishToolCalls(calls, args)
  const counted = usageReported && (reading.usage.inputTokens > 0 || reading.usage.outputTokens > 0)
  const figures = counted ? reading.usage : estimateUsage(args, reading.outputChars)
  const usage = usageReported ? { ...figures, ...price(figures) } : figures
  args.onUsage?.(usage)
  return { stopReason, usage, kept: keptOf(reading) }
}

/** Everything between two parts is text. */
function keptOf({ args, calls, chars, parts }: Reading): KeptTurn {
  const kept: KeptPart[] = []
  const textTo = (end: number, from: number, own?: Own) => {
    if (end > from) kept.push({ text: end - from, ...(own && { own }) })
  }
  textTo(parts[0]?.at ?? chars, 0)
  for (const [index, part] of parts.entries()) {
    const end = parts[index + 1]?.at ?? chars
    if (part.kind === 'text') {
      textTo(end, part.at, part.own)
      continue
    }
    if (part.kind === 'own') {
      const own = part.own()
      if (own) kept.push({ own })
    } else {
      const call = calls.get(part.slot)
      if (call?.name) kept.push({ call: call.id ?? '', ...(part.own && { own: part.own }) })
    }
    textTo(end, part.at)
  }
  return { by: placeOf(args), parts: kept }
}

/** About four characters a token. */
function estimateUsage({ system, messages }: StreamArgs, outputChars: number): UsageRecord {
  return {
    inputTokens: Math.ceil((system.length + JSON.stringify(messages).length) / 4),
    outputTokens: Math.ceil(outputChars / 4),
    costUsd: 0,
    estimated: true,
  }
}

/** What an event's member is worth when it should be a number. */
export const numberIn = (value: unknown): number | null => (typeof value === 'number' ? value : null)
