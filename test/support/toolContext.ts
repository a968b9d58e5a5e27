import type { ToolContext } from '../../main/agent/toolkit/context.ts'
import type { AgentEvent } from '../../shared/run/events.ts'
import type { ApprovalRequest } from '../../shared/run/run.ts'

/** The context of a run, for tests of tools. It writes down what the user was asked and what was sent. */
export function toolContext(
  workspace: string,
  { allow = true, ...given }: Partial<ToolContext> & { allow?: boolean } = {},
) {
  const asked: ApprovalRequest[] = []
  const events: AgentEvent[] = []
  const ctx: ToolContext = {
    workspace,
    sessionId: 'test',
    signal: new AbortController().signal,
    mcpServers: [],
    emit: (event) => events.push(event),
    approve: async (request) => {
      asked.push(request)
      return allow
    },
    fullAccess: false,
    callMcpTool: async () => ({ ok: false, output: '' }),
    ...given,
  }
  return { ctx, asked, events }
}
