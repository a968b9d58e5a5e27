import type { ReviewResult } from '../../../shared/bridge/agent.ts'
import type { MCPServerConfig, McpServerWithTools } from '../../../shared/mcp.ts'
import type { AgentEvent } from '../../../shared/run/events.ts'
import type { ApprovalRequest } from '../../../shared/run/run.ts'
import type { ProposedPlan } from '../engine/session/plans.ts'

/** What the engine hands every executor. Built anew for every pass of a run's loop. */
export interface ToolContext {
  workspace: string
  sessionId: string
  /** Fires when the run is stopped. Child processes and requests end with it. */
  signal: AbortSignal
  /** Grows while the run goes on: discovery of slow servers ends later. */
  mcpServers: McpServerWithTools[]
  emit(event: AgentEvent): void
  /** False means refused; the tool then returns `denied(ctx)`. */
  approve(request: ApprovalRequest): Promise<boolean>
  /** Set while the run may only read. */
  denyHint?: string
  fullAccess: boolean
  /** Calls a tool by the name that its server gives it. Never rejects. */
  callMcpTool(server: MCPServerConfig, tool: string, args: ToolArgs): Promise<McpToolResult>

  // Absent where nobody is there to answer.
  askUser?(question: string, choices?: string[], allowText?: boolean): Promise<string>
  onPlan?(plan: ProposedPlan): void

  // Absent in subagents, which start no others.
  /** The specialist's answer, or in words why there is none. It never rejects. */
  runSubagent?(agentId: string, description: string, prompt: string): Promise<string>
  /** Returns at once; the answer comes as a message. */
  runSubagentBackground?(agentId: string, description: string, prompt: string): void
  reviewDiff?(): Promise<ReviewResult>
}

/** What a server answered; or why it did not, which the output may tell as well. */
export interface McpToolResult {
  ok: boolean
  output: string
  error?: string
}

/** What every executor returns. The output is never empty: providers reject a call without a result. */
export interface ToolOutcome {
  ok: boolean
  output: string
  /** The user, the mode they chose or the safety guard did not allow it. Nothing has failed. */
  refused?: true
}

export type ToolArgs = Record<string, unknown>
export type ToolExecutor = (args: ToolArgs, ctx: ToolContext) => Promise<ToolOutcome>

export const ok = (output: string): ToolOutcome => ({ ok: true, output })
export const fail = (output: string): ToolOutcome => ({ ok: false, output })

/** The answer of a tool whose request was refused. */
export function denied(ctx: Pick<ToolContext, 'denyHint'>): ToolOutcome {
  const output = ctx.denyHint ?? 'User denied this action. Ask how to proceed or use an alternative.'
  return { ok: false, output, refused: true }
}
