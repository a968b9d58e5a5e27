import type { ModelConfig, ProviderId } from '../../../shared/models/providers.ts'
import type { KeptTurn } from '../../../shared/run/kept.ts'
import type { UsageRecord } from '../../../shared/run/usage.ts'
import type { ToolDef } from '../../../shared/tools/types.ts'

export interface ProviderToolCall {
  id: string
  name: string
  /** The arguments as JSON text. */
  args: string
}

/** One entry of the conversation, in the form that all wire protocols take. */
export type ProviderMessage =
  | { role: 'user'; text: string; images?: string[] }
  | {
      role: 'assistant'
      text?: string
      toolCalls?: ProviderToolCall[]
      /** What the provider itself said in this turn; only the place that said it gets it back. */
      kept?: KeptTurn
    }
  /** Stands after the assistant entry that declared its call; any other result is not sent. */
  | { role: 'tool_result'; callId: string; content: string; isError?: boolean; images?: string[] }

export type StopReason =
  | 'end_turn'
  | 'tool_use'
  | 'max_tokens'
  /** The conversation with its answer is longer than the model can read. */
  | 'context_full'
  | 'paused'
  | 'refusal'
  | 'content_filter'
  /** Never returned by a call, which throws instead; runs use it for their own failed turns. */
  | 'error'

export interface ProviderNotice {
  kind:
    | 'retry'
    | 'rate_limited'
    | 'server_error'
    | 'stream_incomplete'
    | 'stream_recovered'
    /** The model's server does not know the level of thinking that was chosen; it is asked without one from now on. */
    | 'level_refused'
  text: string
  provider?: ProviderId
  model?: string
  status?: number
}

/** One model call. The caller owns the record; the provider layer never changes it. */
export interface StreamArgs {
  model: ModelConfig
  apiKey?: string
  baseUrl?: string
  system: string
  messages: readonly ProviderMessage[]
  tools: readonly ToolDef[]
  signal: AbortSignal
  maxRetries?: number
  promptCaching?: boolean
  topP?: number
  stop?: string[]
  parallelToolCalls?: boolean
  onText(text: string): void
  onThinking?(text: string): void
  /** Reported again and again while the arguments arrive; each report replaces the one before. */
  onToolUse(id: string, name: string, args: string): void
  onUsage?(usage: UsageRecord): void
  onNotice?(notice: ProviderNotice): void
  onHeartbeat?(): void
  /** Continuations already made for this call; only the turn driver sets it. */
  __streamContinuations?: number
}

export interface StreamResult {
  stopReason: Exclude<StopReason, 'error'>
  usage: UsageRecord
  /** Belongs on the turn's assistant entry, unchanged. */
  kept?: KeptTurn
}
