import type { ProviderCredentials } from '../../../../shared/models/info.ts'
import type { ModelConfig } from '../../../../shared/models/providers.ts'
import type { AgentEvent } from '../../../../shared/run/events.ts'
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
  /** Set for the pass of a subagent or of the goal verifier: the user does not see it as the conversation. */
  silent?: SilentPass
}

/** What a silent pass has instead of the run's own. */
export interface SilentPass {
  model: ModelConfig
  /** All that the model is called with: nothing is taken from the run's. */
  creds: ProviderCredentials
  signal: AbortSignal
  steps?: PassSteps
}

/**
 * Hears what the page would hear of a pass that is not silent: `think_delta`, `tool_start`, `tool_result` and the rest,
 * with the number of the turn, from 1. What it throws is logged and changes nothing.
 */
export type PassSteps = (event: AgentEvent, turn: number) => void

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
