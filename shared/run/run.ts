import type { MCPServerConfig } from '../mcp.ts'
import type { ProviderCredentials } from '../models/info.ts'
import type { ModelConfig, ProviderId } from '../models/providers.ts'
import type { ChatMessage } from '../session.ts'
import type { AgentEvent, AskReason } from './events.ts'
import type { PermissionDecisionAction, PermissionMode, TaskMode } from './vocabulary.ts'

export type RunTask = 'chat' | 'init' | 'compact'

/** What to run. Every caller of the engine builds one. */
export interface AgentRunParams {
  task: RunTask
  /** Key of everything that outlives a run: goal, queue, plan, approval rules. */
  sessionId: string
  messages: ChatMessage[]
  model: ModelConfig
  mode?: PermissionMode
  /** Whatever the settings say: nobody is there to be asked. */
  modeIsCeiling?: true
  workspace?: string
  taskMode?: TaskMode
  mcpServers?: MCPServerConfig[]
  /** The user's own memory, put before the workspace's. */
  memory?: string
  /** Direct credentials. Only the command line sets them; the page never can. */
  apiKey?: string
  baseUrl?: string
  providers?: Partial<Record<ProviderId, ProviderCredentials>>
}

export interface ApprovalDecision {
  requestId: string
  action: PermissionDecisionAction
  /** The answer to a question, or an edited command that sets the scope of a remembered rule. */
  value?: string
}

/** The sink of one run. The engine knows its caller through these four members alone. */
export interface AgentIO {
  send(event: AgentEvent): void
  /** Waits for the answer to the request of this id. No answer is a denial. */
  getDecision(requestId: string): Promise<ApprovalDecision | undefined>
  isAborted(): boolean
  /** The callback may be called more than once; each signal it gets aborts the run. */
  onFetchSignal(listen: (signal: AbortSignal) => void): void
}

/** What a tool asks the approval gate. */
export interface ApprovalRequest {
  kind: 'write' | 'delete' | 'command' | 'mcp' | 'escape' | 'doom_loop'
  title: string
  detail: string
  payload: ApprovalPayload
  /** What a server would get: its name and its tool's don't say whether that is harmless. */
  sent?: Readonly<Record<string, unknown>>
  /** Every file that is written, moved or deleted; the payload's path when absent. */
  writes?: readonly string[]
  /** The file is no text that anybody could compare: the card shows the detail. */
  isMade?: boolean
  /** Asks the user in every mode, full access included. */
  force?: boolean
  reason?: AskReason
}

export interface ApprovalPayload {
  path?: string
  oldText?: string
  newText?: string
  command?: string
  cwd?: string
  toolName?: string
  destructive?: boolean
}
