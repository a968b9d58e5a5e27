import type { UsageRecord } from '../../../../shared/run/usage.ts'
import type { ProviderMessage } from '../../providers/types.ts'
import { type CallMemory, newCallMemory } from '../calls/execute.ts'
import { messageSize, sizeOf } from '../context/messageSize.ts'
import type { RunUsageTotals } from '../run/usage.ts'
import type { LoopOptions, LoopResult } from './types.ts'

/** One pass of the turn loop. A later pass begins with all of it empty. */
export interface Loop {
  readonly options: LoopOptions
  /** The turn that is under way, from 1; 0 before the first. */
  turn: number
  readonly messages: ProviderMessage[]
  /** The size of `messages`, without reading them again at every turn. */
  chars: number
  /** The size of the conversation as a provider last counted it; 0 until one has, and never a guess. */
  inputTokens: number
  /** What the older conversation was folded into, which the first message then holds; empty until it was. */
  summary: string
  readonly usage: RunUsageTotals
  lastTurn: UsageRecord
  readonly calls: CallMemory
  /** How often in a row the model was asked to write its calls anew. */
  repeats: number
  /** The user was told that the model is still reasoning. */
  thinkingNoted: boolean
  /** The model was told that the time of the run is up. */
  timeNoted: boolean
  /** How often the model was told the same, by what it was about. */
  readonly notes: Record<'pause' | 'cut' | 'refusal' | 'draft' | 'stall' | 'stagnation', number>
  /** What the run had to show at the start of the last turn, and how many turns have added nothing since. */
  readonly progress: { shown: number; idleTurns: number }
  /** The last turns that only read, each by what it read. */
  readonly reads: string[]
  /** Edits since the last test run, and test runs since the last turn without an edit. */
  readonly edits: { untested: number; testRuns: number }
}

export function openLoop(options: LoopOptions): Loop {
  return {
    options,
    turn: 0,
    messages: [...options.messages],
    chars: sizeOf(options.messages),
    inputTokens: 0,
    summary: '',
    usage: { inputTokens: 0, outputTokens: 0, costUsd: 0, cacheRead: 0, cacheCreation: 0, attempts: [] },
    lastTurn: { inputTokens: 0, outputTokens: 0, costUsd: 0 },
    calls: newCallMemory(),
    repeats: 0,
    thinkingNoted: false,
    timeNoted: false,
    notes: { pause: 0, cut: 0, refusal: 0, draft: 0, stall: 0, stagnation: 0 },
    progress: { shown: -1, idleTurns: 0 },
    reads: [],
    edits: { untested: 0, testRuns: 0 },
  }
}

/** How a message joins the conversation of a pass. */
export function say(loop: Loop, message: ProviderMessage): void {
  loop.messages.push(message)
  loop.chars += messageSize(message)
}

/** Puts a shorter conversation in the place of the one so far. */
export function replaceConversation(loop: Loop, messages: readonly ProviderMessage[]): void {
  loop.messages.splice(0, loop.messages.length, ...messages)
  loop.chars = sizeOf(loop.messages)
  loop.inputTokens = 0
}

export function endLoop(loop: Loop, ending: Partial<LoopResult> = {}): LoopResult {
  const { messages, usage, lastTurn } = loop
  return {
    finalText: '',
    stopReason: 'end_turn',
    usage,
    lastTurn,
    aborted: false,
    maxedOut: false,
    messages,
    ...ending,
  }
}
