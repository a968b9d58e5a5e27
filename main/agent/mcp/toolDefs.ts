import { isRecord } from '../../../shared/base/isRecord.ts'
import { oneLine } from '../../../shared/base/text.ts'
import type { McpServerWithTools, McpToolInfo } from '../../../shared/mcp.ts'
import type { ToolDef } from '../../../shared/tools/types.ts'
import { agentName, slugMcpName, splitMcpName } from './names.ts'

/** Of one description. */
const MAX_DESCRIPTION = 8000
/** Of all of them together, with their schemas. What comes after has its name alone: it may not fill the model's window. */
const MAX_TOGETHER = 200_000
const MAX_PROMPT_LINE = 200

/** The tools of these servers as the model sees them. */
export function mcpToolDefs(servers: readonly McpServerWithTools[]): ToolDef[] {
  return shownTools(servers).map(({ server, tool }) => {
    const { name, description, inputSchema } = tool
    return {
      name: agentName(server, name),
      description: `[MCP · ${server}] ${description?.slice(0, MAX_DESCRIPTION) || name}`,
      parameters: lawfulSchema(inputSchema),
      kind: 'mcp',
      mcpServerName: server,
      mcpToolName: name,
    }
  })
}

/** The same for the system prompt, a line each: a description may not look like a section of ours. */
export const mcpPromptLines = (servers: readonly McpServerWithTools[]): string[] =>
  shownTools(servers).map(({ server, tool }) => {
    const description = oneLine(tool.description ?? '', MAX_PROMPT_LINE)
    return agentName(server, tool.name) + (description && ` — ${description}`)
  })

function shownTools(servers: readonly McpServerWithTools[]): { server: string; tool: McpToolInfo }[] {
  let room = MAX_TOGETHER
  return servers.flatMap((server) =>
    server.tools.map((tool) => {
      room -= sizeOf(tool)
      return { server: server.name, tool: room >= 0 ? tool : { name: tool.name } }
    }),
  )
}

/** Asked at every call of a run, and the same each time. */
const sizes = new WeakMap<McpToolInfo, number>()

function sizeOf(tool: McpToolInfo): number {
  const known = sizes.get(tool)
  if (known !== undefined) return known
  const { description = '', inputSchema = {} } = tool
  const size = Math.min(description.length, MAX_DESCRIPTION) + JSON.stringify(inputSchema).length
  sizes.set(tool, size)
  return size
}

/** Providers refuse a request, with all its tools, for one schema that is no plain object at its top. */
function lawfulSchema(schema: unknown): ToolDef['parameters'] {
  const { oneOf, anyOf, allOf, not, enum: _, ...rest } = isRecord(schema) ? schema : {}
  return { ...rest, type: 'object' }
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
