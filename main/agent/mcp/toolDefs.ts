import { isRecord } from '../../../shared/base/isRecord.ts'
import type { McpServerWithTools, McpToolInfo } from '../../../shared/mcp.ts'
import type { ToolDef } from '../../../shared/tools/types.ts'
import { slugMcpName, splitMcpName } from './names.ts'

/** The tools of these servers as the model sees them. */
export function mcpToolDefs(servers: readonly McpServerWithTools[]): ToolDef[] {
  return servers.flatMap((server) => server.tools.map((tool) => toolDefOf(server.name, tool)))
}

function toolDefOf(server: string, { name, description, inputSchema }: McpToolInfo): ToolDef {
  return {
    name: `mcp__${slugMcpName(server)}__${slugMcpName(name)}`,
    description: `[MCP · ${server}] ${description || name}`,
    parameters: isRecord(inputSchema) ? inputSchema : { type: 'object' },
    kind: 'mcp',
    mcpServerName: server,
    mcpToolName: name,
  }
}

/** The tool a model means when it writes the names as the server shows them: `mcp__My Server!__Get Item`. */
export function findMcpDefByRawName(
  name: string,
  servers: readonly McpServerWithTools[],
): ToolDef | undefined {
  const called = splitMcpName(name)
  if (!called) return undefined
  const { server, tool } = called
  return mcpToolDefs(servers).find(({ mcpServerName = '', mcpToolName = '' }) =>
    mcpServerName === server
      ? mcpToolName === tool || slugMcpName(mcpToolName) === slugMcpName(tool)
      : slugMcpName(mcpServerName) === slugMcpName(server) && mcpToolName === tool,
  )
}

/** The answer to a call of a server's tool that no connected server has. */
export function mcpDisconnectedError(server: string): string {
  return `MCP server "${server}" is not connected. Reconnect it in Settings → MCP, then retry.`
}
