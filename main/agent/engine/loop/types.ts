import type { UsageRecord } from '../../../../shared/run/usage.ts'
import type { ToolDef } from '../../../../shared/tools/types.ts'
import type { ProviderMessage, StopReason } from '../../providers/types.ts'
import type { ToolContext } from '../../toolkit/context.ts'
import type { RunUsageTotals } from '../run/usage.ts'

/** One pass of the turn loop. */
export interface LoopOptions {
  system: string
  /** The loop works on its own copy of the list. */
  messages: readonly ProviderMessage[]
  tools: readonly ToolDef[]
  ctx: ToolContext
  maxTurns: number
}

export interface LoopResult {
  finalText: string
  stopReason: StopReason | 'time_cap'
  usage: RunUsageTotals
  lastTurn: UsageRecord
  aborted: boolean
  /** The pass used all its turns; another may go on from `messages`. */
  maxedOut: boolean
  messages: ProviderMessage[]
}
