import type { ToolDef } from '../../../shared/tools/types.ts'
import { getRunGates } from '../gates/runGates.ts'
import { denied, fail, ok, type ToolArgs, type ToolContext, type ToolOutcome } from '../toolkit/context.ts'

const MCP_RESULT_CAP = 64_000

/**
 * Calls a server's tool, once the user has allowed it. The server checks its arguments itself. What comes back was
 * written by an outsider: from then on, risky commands of the run are asked for.
 */
export async function mcpTool(
  { mcpServerName = '', mcpToolName = '' }: ToolDef,
  args: ToolArgs,
  ctx: ToolContext,
): Promise<ToolOutcome> {
  // Two servers may bear one name.
  const found = ctx.mcpServers
    .filter(({ name }) => name === mcpServerName)
    .flatMap((server) => server.tools.map((tool) => ({ server, tool })))
    .find(({ tool }) => tool.name === mcpToolName)
  if (!found) return fail(`MCP server "${mcpServerName}" is not connected.`)

  const origin = `${mcpServerName} → ${mcpToolName}`
  const isAllowed = await ctx.approve({
    kind: 'mcp',
    title: 'MCP tool call',
    detail: origin,
    payload: { toolName: mcpToolName, ...(found.tool.destructive && { destructive: true }) },
    sent: args,
  })
  if (!isAllowed) return denied(ctx)

  const result = await ctx.callMcpTool(found.server, mcpToolName, args)
  const isLong = result.output.length > MCP_RESULT_CAP
  const output = isLong ? `${result.output.slice(0, MCP_RESULT_CAP)}\n… [truncated]` : result.output
  if (output) getRunGates(ctx.sessionId)?.taint.mark('mcp', origin, output.slice(0, 140))
  if (result.ok) return ok(output)
  return fail(result.error ? `MCP error: ${result.error}` : output || 'MCP tool failed.')
}
