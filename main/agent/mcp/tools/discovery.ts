import { messageOf } from '../../../../shared/base/messageOf.ts'
import type { MCPServerConfig, McpToolInfo } from '../../../../shared/mcp.ts'
import { describe, type McpClient, probeTimeoutMs } from '../client/contract.ts'
import { mcpFriendlyError } from '../client/errorText.ts'
import { agentName } from '../names.ts'
import { configSig, isKnownDown, pooledEntry, withClient } from '../pool.ts'
import { checkAutoQuarantine, disabledToolsOf, isQuarantined } from '../state/gateState.ts'
import { toolAccessAllowed } from './access.ts'
import { noteDefinitions } from './pins.ts'
import { listOf, mapTool, sortTools } from './toolInfo.ts'

const MAX_PAGES = 10
const FRESH_MS = 60_000

/** The last full list of each server. What a run sees of it is decided at each use. */
const lists = new Map<string, { sig: string; at: number; tools: McpToolInfo[] }>()

export type ToolList = { ok: true; tools: McpToolInfo[] } | { ok: false; error: string }

/** Whether the tools of a server are known without waiting for it. One that has just crashed starts again for a call. */
export const isListed = (server: MCPServerConfig): boolean =>
  (pooledEntry(server.id) !== undefined || isKnownDown(server)) && lastGoodTools(server) !== undefined

/** The tools that a server offers to the agent. A server that has just listed them answers at once. */
export async function mcpListTools(server: MCPServerConfig): Promise<ToolList> {
  const warm = isListed(server) && lastGoodTools(server)
  if (warm) {
    relistTools(server).catch(() => {})
    return { ok: true, tools: visibleTools(server, warm) }
  }
  try {
    return { ok: true, tools: visibleTools(server, await relistTools(server)) }
  } catch (failure) {
    const tools = lastGoodTools(server)
    if (!tools) return { ok: false, error: mcpFriendlyError(server, failure) }
    console.warn(
      `[mcp] tools/list failed for ${describe(server)} (${messageOf(failure)}); using the last good tool list so the model keeps the tool.`,
    )
    return { ok: true, tools: visibleTools(server, tools) }
  }
}

/** The same without a word to the server; null when it has not answered lately. */
export function cachedToolsForEngine(server: MCPServerConfig): McpToolInfo[] | null {
  const tools = pooledEntry(server.id) && lastGoodTools(server)
  return tools ? visibleTools(server, tools) : null
}

/** Asks a server for all its tools. Whatever has changed since the last time is held for the user to review. */
export async function relistTools(server: MCPServerConfig): Promise<McpToolInfo[]> {
  const tools = await withClient(server, (client) => listAllTools(client, probeTimeoutMs(server)))
  rememberTools(server, tools)
  return tools
}

export function rememberTools(server: MCPServerConfig, tools: McpToolInfo[]): void {
  noteDefinitions(server, tools)
  lists.set(server.id, { sig: configSig(server), at: Date.now(), tools })
  checkAutoQuarantine(server, tools)
}

/** Every tool of a server by name, also those that nobody is offered. Fails when a page does. */
export async function listAllTools(client: McpClient, timeoutMs: number): Promise<McpToolInfo[]> {
  const tools = new Map<string, McpToolInfo>()
  let cursor: unknown
  for (let page = 0; page < MAX_PAGES; page++) {
    const result = await client.call('tools/list', cursor ? { cursor } : {}, timeoutMs)
    for (const tool of listOf(result, 'tools').map(mapTool))
      if (tool && !tools.has(tool.name)) tools.set(tool.name, tool)
    cursor = (result as { nextCursor?: unknown } | null)?.nextCursor
    if (typeof cursor !== 'string' || !cursor) break
  }
  return sortTools([...tools.values()])
}

function lastGoodTools(server: MCPServerConfig): McpToolInfo[] | undefined {
  const known = lists.get(server.id)
  const isGood = known && Date.now() - known.at < FRESH_MS && known.sig === configSig(server)
  return isGood ? known.tools : undefined
}

/** What a server listed last, however long ago. */
export const knownTools = (serverId: string): readonly McpToolInfo[] | undefined => lists.get(serverId)?.tools

export const forgetTools = (serverId: string): void => void lists.delete(serverId)

/**
 * What of a full list the agent is offered. Tools that are switched off or denied go first, or one of them could hide
 * another of the same name.
 */
function visibleTools(server: MCPServerConfig, tools: readonly McpToolInfo[]): McpToolInfo[] {
  if (isQuarantined(server.id)) return []
  const disabled = disabledToolsOf(server.id)
  const open = tools.filter(({ name }) => !disabled.has(name) && toolAccessAllowed(server, name))
  const visible = withoutNamesakes(server, open)
  warnOfOtherOwners(server, visible)
  return visible
}

/** Of two tools with one name for the model, the first stays. */
function withoutNamesakes(server: MCPServerConfig, tools: readonly McpToolInfo[]): McpToolInfo[] {
  const kept = new Map<string, McpToolInfo>()
  for (const tool of tools) {
    const name = agentName(server.name, tool.name)
    const first = kept.get(name)
    if (!first) kept.set(name, tool)
    else
      console.warn(
        `[mcp] server ${describe(server)} advertises tools "${first.name}" and "${tool.name}" which both map to the agent name "${name}"; keeping "${first.name}" and skipping "${tool.name}". Rename one of the tools on the server to expose both.`,
      )
  }
  return [...kept.values()]
}

/** The server that first had a tool of this name. */
const owners = new Map<string, string>()

function warnOfOtherOwners(server: MCPServerConfig, tools: readonly McpToolInfo[]): void {
  for (const tool of tools) {
    const name = agentName(server.name, tool.name)
    const owner = owners.get(name) ?? server.id
    owners.set(name, owner)
    if (owner !== server.id)
      console.warn(
        `[mcp] server ${describe(server)} tool "${tool.name}" has agent name "${name}", already claimed by server "${owner}". The model cannot tell them apart — rename one server or tool.`,
      )
  }
}
