import type { UsageRecord } from '../../../../shared/run/usage.ts'
import type { ProviderMessage } from '../../providers/types.ts'
import type { CallMemory } from '../calls/execute.ts'
import { newFailureBreaker } from '../calls/failureBreaker.ts'
import type { RunUsageTotals } from '../run/usage.ts'
import type { LoopOptions, LoopResult } from './types.ts'

/** One pass of the turn loop. A later pass begins with all of it empty. */
export interface Loop {
  readonly options: LoopOptions
  readonly messages: ProviderMessage[]
  /** The size of `messages`, without reading them again at every turn. */
  chars: number
  readonly usage: RunUsageTotals
  lastTurn: UsageRecord
  readonly calls: CallMemory
  /** The user was told that the model is still reasoning. */
  thinkingNoted: boolean
}

export function openLoop(options: LoopOptions): Loop {
  return {
    options,
    messages: [...options.messages],
    chars: options.messages.reduce((sum, message) => sum + charsOf(message), 0),
    usage: { inputTokens: 0, outputTokens: 0, costUsd: 0, cacheRead: 0, cacheCreation: 0, attempts: [] },
    lastTurn: { inputTokens: 0, outputTokens: 0, costUsd: 0 },
    calls: { breaker: newFailureBreaker(), recent: [] },
    thinkingNoted: false,
  }
}

/** The only way into the conversation of a pass. */
export function say(loop: Loop, message: ProviderMessage): void {
  loop.messages.push(message)
  loop.chars += charsOf(message)
}

const charsOf = (message: ProviderMessage): number => JSON.stringify(message).length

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
