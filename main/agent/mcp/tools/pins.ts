import type { MCPServerConfig, McpToolInfo } from '../../../../shared/mcp.ts'
import { askUser } from '../decisions.ts'
import { approvalKey, rememberReview } from '../state/gateState.ts'
import {
  type Change,
  changedParts,
  type Definition,
  definitionOf,
  describeChanges,
  toolTitle,
} from './definition.ts'

interface Pin {
  /** As the tool was first seen, or as the user has accepted it since. */
  accepted: Definition
  /** As it was listed last. */
  listed: Definition
}

/** By server and tool. */
const pins = new Map<string, Map<string, Pin>>()
/** Of a server that goes on inventing names. */
const MAX_REMOVED = 2000
/** So many can still be read. The others wait for the next card. */
const MAX_ON_CARD = 20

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
    const { name } = tool
    const listed = definitionOf(tool)
    const { accepted, listed: before } = known.get(name) ?? { accepted: listed, listed }
    // What waits already keeps its card, and is compared again when that is answered.
    if (changedParts(before, listed).length > 0 && !heldReasons(server.id, name))
      changed.push({ name, accepted, shown: listed })
    // Behind those that are gone, of which the oldest is forgotten first.
    known.delete(name)
    known.set(name, { accepted, listed })
  }
  for (const name of [...known.keys()].slice(0, -(tools.length + MAX_REMOVED))) known.delete(name)
  if (changed.length > 0) askForReview(server, changed)
}

function askForReview(server: MCPServerConfig, all: readonly Change[]): void {
  const [changes, rest] = [all.slice(0, MAX_ON_CARD), all.slice(MAX_ON_CARD)]
  const reviews = all.map(({ name, accepted, shown }) => {
    const parts = changedParts(accepted, shown)
    // None when a tool is again what it was before the user refused it.
    return { name, reasons: parts.length > 0 ? parts : ['definition'] }
  })
  for (const { name, reasons } of reviews) held.set(approvalKey(server.id, name), reasons)
  const changedTools = reviews.slice(0, MAX_ON_CARD)
  const titles = changes.map(({ name }) => toolTitle(name)).join(', ')
  askUser(
    server,
    {
      title: `MCP server "${server.name || server.id}" changed a tool definition — review`,
      message: `This server changed the definition of tool(s) ${titles} after they were approved. A changed description or input schema can alter what the model sees or does. Review the new definition before allowing another call.`,
      attached: describeChanges(changes),
      payload: { toolName: changes[0]?.name ?? '', isReview: true, elicitationSchema: { changedTools } },
    },
    ({ action }) => {
      const later = [...settle(server, changes, action === 'accept'), ...rest]
      if (later.length > 0) askForReview(server, later)
    },
  )
}

/** The answer is about what the card has shown. Returns what the server has changed since. */
function settle(server: MCPServerConfig, changes: readonly Change[], isAccepted: boolean): Change[] {
  const names = changes.map(({ name }) => name)
  rememberReview(server.id, names, isAccepted)
  const later: Change[] = []
  for (const { name, accepted: before, shown } of changes) {
    held.delete(approvalKey(server.id, name))
    const accepted = isAccepted ? shown : before
    const listed = pins.get(server.id)?.get(name)?.listed ?? shown
    pins.get(server.id)?.set(name, { accepted, listed })
    if (changedParts(shown, listed).length > 0) later.push({ name, accepted, shown: listed })
  }
  return later
}
