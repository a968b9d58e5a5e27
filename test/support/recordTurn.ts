/*
 * Runs one model turn with default arguments and gathers what its callbacks report into one
 * record, which comes back even when the turn fails.
 */
import { streamTurn } from '../../main/agent/providers/turn.ts'
import type { ProviderNotice, StreamArgs, StreamResult } from '../../main/agent/providers/types.ts'
import type { UsageRecord } from '../../shared/run/usage.ts'

export interface RecordedTurn {
  text: string[]
  thinking: string[]
  /** Every report of a call, the partial ones included. */
  calls: [id: string, name: string, args: string][]
  usage: UsageRecord[]
  notices: ProviderNotice[]
  /**
   * Set only once the stream has resolved; after a throw it stays absent.
   */
  result?: StreamResult
  error?: unknown
}

/** Streams one turn and writes down whatever it reports. */
export async function recordTurn(
  args: Partial<StreamArgs> & Pick<StreamArgs, 'model'>,
): Promise<RecordedTurn> {
  const seen: RecordedTurn = { text: [], thinking: [], calls: [], usage: [], notices: [] }
  try {
    seen.result = await streamTurn({
      system: 'You help.',
      messages: [{ role: 'user', text: 'Hello?' }],
      tools: [],
      signal: new AbortController().signal,
      // `args` is spread after these recorders, so a caller's own `onText` replaces this one and
      // `text` stays empty.
      onText: (piece) => seen.text.push(piece),
      onThinking: (piece) => seen.thinking.push(piece),
      onToolUse: (...call) => seen.calls.push(call),
      onUsage: (usage) => seen.usage.push(usage),
      onNotice: (notice) => seen.notices.push(notice),
      ...args,
    })
  } catch (error) {
    // Pieces that came before the failure stay in their lists beside it.
    seen.error = error
  }
  return seen
}
