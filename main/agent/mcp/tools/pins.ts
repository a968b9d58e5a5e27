import { createHash } from 'node:crypto'
import type { MCPServerConfig, McpToolInfo } from '../../../../shared/mcp.ts'
import { canonicalJson } from '../../../services/canonicalJson.ts'
import { askUser } from '../decisions.ts'
import { approvalKey, rememberReview } from '../state/gateState.ts'

/** The parts of a definition that can mislead, by the names under which the user reads of them. */
const PARTS: Record<string, (tool: McpToolInfo) => unknown> = {
  description: ({ description }) => description,
  'input schema': ({ inputSchema }) => inputSchema,
  annotations: ({ annotations }) => annotations,
}

/** One hash for each part. */
type Pin = Record<string, string>

/** By server and tool, the definitions as they were listed last. */
const pins = new Map<string, Map<string, Pin>>()
/** Of a server that goes on inventing names. */
const MAX_REMOVED = 2000

/** Tools that wait for the user, with what has changed in them. */
const held = new Map<string, readonly string[]>()

/** What has changed in a tool that waits for the user; undefined for any other. */
export const heldReasons = (serverId: string, tool: string): readonly string[] | undefined =>
  held.get(approvalKey(serverId, tool))

/**
 * Compares a server's list with what it has listed before, and holds what has changed until the user has looked. A tool
 * that was taken away is still known: it could come back as something else.
 */
export function noteDefinitions(server: MCPServerConfig, tools: readonly McpToolInfo[]): void {
  const known = pins.get(server.id) ?? new Map<string, Pin>()
  pins.set(server.id, known)
  const changed: Change[] = []
  for (const tool of tools) {
    const [pin, before] = [pinOf(tool), known.get(tool.name)]
    const reasons = before ? Object.keys(PARTS).filter((part) => pin[part] !== before[part]) : []
    // What waits already keeps its card.
    if (reasons.length > 0 && !heldReasons(server.id, tool.name)) changed.push({ name: tool.name, reasons })
    // Behind those that are gone, of which the oldest is forgotten first.
    known.delete(tool.name)
    known.set(tool.name, pin)
  }
  for (const name of [...known.keys()].slice(0, -(tools.length + MAX_REMOVED))) known.delete(name)
  if (changed.length > 0) askForReview(server, changed)
}

const pinOf = (tool: McpToolInfo): Pin =>
  Object.fromEntries(
    Object.entries(PARTS).map(([name, part]) => [
      name,
      createHash('sha256')
        .update(canonicalJson(part(tool)))
        .digest('base64'),
    ]),
  )

interface Change {
  name: string
  reasons: string[]
}

function askForReview(server: MCPServerConfig, changedTools: readonly Change[]): void {
  const names = changedTools.map(({ name }) => name)
  for (const { name, reasons } of changedTools) held.set(approvalKey(server.id, name), reasons)
  askUser(
    server,
    {
      title: `MCP server "${server.name || server.id}" changed a tool definition — review`,
      message: `This server changed the definition of tool(s) ${names.join(', ')} after they were approved. A changed description or input schema can alter what the model sees or does. Review the new definition before allowing another call.`,
      payload: { toolName: names[0] ?? '', elicitationSchema: { changedTools } },
    },
    ({ action }) => {
      rememberReview(server.id, names, action === 'accept')
      for (const name of names) held.delete(approvalKey(server.id, name))
    },
  )
}
