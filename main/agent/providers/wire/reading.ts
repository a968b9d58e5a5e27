import { GrowingText } from '../../../../shared/base/text.ts'
import type { UsageRecord } from '../../../../shared/run/usage.ts'
import { isStreamDropError, StreamDroppedError } from '../errors.ts'
import { reportToolCall, type ToolCallSlots } from '../toolCalls.ts'
import type { StreamArgs, StreamResult } from '../types.ts'
import { readSseLines } from './sse.ts'

/** What has been read of one answer. */
export interface Reading {
  args: StreamArgs
  calls: ToolCallSlots
  text: GrowingText
  thinking: GrowingText
  signature: string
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

export const startReading = (args: StreamArgs): Reading => ({
  args,
  calls: new Map(),
  text: new GrowingText(),
  thinking: new GrowingText(),
  signature: '',
  outputChars: 0,
  usage: { inputTokens: 0, outputTokens: 0, costUsd: 0 },
  usageReported: false,
  stopReason: 'end_turn',
  complete: false,
  refused: false,
})

export function say(reading: Reading, piece: string) {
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
export function refuse(reading: Reading, reason: string): never {
  reading.refused = true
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
    await readSseLines(response, onPayload, args.onHeartbeat)
  } catch (failure) {
    if (args.signal.aborted || reading.refused || !isStreamDropError(failure)) throw failure
    cause = failure
  }
  if (reading.complete) return
  throw new StreamDroppedError(
    {
      partialText: String(reading.text),
      partialThinking: String(reading.thinking),
      partialSignature: reading.signature,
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
): Pick<StreamResult, 'stopReason' | 'usage'> {
  const { args, calls, stopReason, usageReported } = reading
  for (const slot of calls.keys()) reportToolCall(calls, slot, args)
  const counted = usageReported && (reading.usage.inputTokens > 0 || reading.usage.outputTokens > 0)
  const figures = counted ? reading.usage : estimateUsage(args, reading.outputChars)
  const usage = usageReported ? { ...figures, ...price(figures) } : figures
  args.onUsage?.(usage)
  return { stopReason, usage }
}

/** About four characters a token. */
function estimateUsage({ system, messages }: StreamArgs, outputChars: number): UsageRecord {
  return {
    inputTokens: Math.ceil((system.length + JSON.stringify(messages).length) / 4),
    outputTokens: Math.ceil(outputChars / 4),
    costUsd: 0,
  }
}

/** What an event's member is worth when it should be a text, or a number. */
export const textIn = (value: unknown): string => (typeof value === 'string' ? value : '')
export const numberIn = (value: unknown): number | null => (typeof value === 'number' ? value : null)
