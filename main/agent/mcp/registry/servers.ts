import { messageOf } from '../../../../shared/base/messageOf.ts'
import type { Reply } from '../../../../shared/bridge/member.ts'
import type {
  MCPServerConfig,
  McpInspection,
  McpPromptInfo,
  McpResourceContent,
  McpResourceInfo,
  McpServerList,
  McpServerStatus,
} from '../../../../shared/mcp.ts'
import { getSettings } from '../../../services/settings/store.ts'
import { probeTimeoutMs } from '../client/contract.ts'
import { setHealth } from '../health.ts'
import { startOAuthFlow } from '../oauth/signIn.ts'
import { withClient } from '../pool.ts'
import {
  mcpGetPrompt,
  mcpListPrompts,
  mcpListResources,
  mcpProbeServer,
  mcpReadResource,
} from '../resources.ts'
import { checkAutoQuarantine, disabledToolsOf, isQuarantined } from '../state/gateState.ts'
import { toolAccessAllowed } from '../tools/access.ts'
import { listAllTools } from '../tools/discovery.ts'
import { PRESETS } from './presets.ts'

/** All servers as they are now, and what the user could add. */
export async function listServers(): Promise<McpServerList> {
  const servers = await Promise.all(
    getSettings().mcpServers.map((server) =>
      server.enabled === true ? probeStatus(server) : statusOf(server),
    ),
  )
  const totalTools = servers.reduce((sum, { toolCount }) => sum + toolCount, 0)
  return { servers, presets: PRESETS, totalTools }
}

/** Tries a server, also one that is switched off. */
export async function connect(id: string): Promise<McpServerStatus> {
  const server = serverOf(id)
  if (server) return probeStatus(server, signIn)
  return { ...statusOf({ id, name: id }), state: 'error', error: unknownServer(id) }
}

const statusOf = ({ id, name, enabled }: MCPServerConfig): McpServerStatus => ({
  id,
  name,
  state: enabled === true ? 'disconnected' : 'disabled',
  toolCount: 0,
  resourceCount: 0,
  promptCount: 0,
})

/** @param onUnknown what to do when the server wants to know who asks */
async function probeStatus(server: MCPServerConfig, onUnknown?: typeof signIn): Promise<McpServerStatus> {
  const startedAt = Date.now()
  const probe = await mcpProbeServer(server)
  if (!probe.ok && probe.status === 401 && onUnknown) {
    const signedIn = await onUnknown(server)
    if (signedIn.ok) return probeStatus(server)
    return { ...statusOf(server), state: 'error', error: `${probe.error} (${signedIn.error})` }
  }
  const lastCheckedAt = Date.now()
  const status = { ...statusOf(server), latencyMs: lastCheckedAt - startedAt, lastCheckedAt }
  if (!probe.ok) return { ...status, state: 'error', error: probe.error }
  const { tools, resources, prompts } = probe
  // The page hears of it now. The list comes when the slowest server has spoken.
  setHealth(server.id, { toolCount: tools.length })
  return {
    ...status,
    state: 'connected',
    toolCount: tools.length,
    resourceCount: resources.length,
    promptCount: prompts.length,
  }
}

/** Opens the browser: the user has just asked for the server. */
const signIn = (server: MCPServerConfig): Promise<Reply> =>
  startOAuthFlow(server).catch((failure) => ({ ok: false, error: messageOf(failure) }))

export const listResources = async (id: string): Promise<McpResourceInfo[]> => mcpListResources(known(id))
export const readResource = async (id: string, uri: string): Promise<McpResourceContent> =>
  mcpReadResource(known(id), uri)
export const listPrompts = async (id: string): Promise<McpPromptInfo[]> => mcpListPrompts(known(id))

export async function getPrompt(id: string, name: string, args?: object): Promise<Reply<{ text: string }>> {
  try {
    return { ok: true, text: await mcpGetPrompt(known(id), name, args) }
  } catch (failure) {
    return { ok: false, error: messageOf(failure) }
  }
}

/**
 * All tools of a server, with those that the agent is not offered. Looking accepts nothing: a definition that has changed
 * meanwhile is still new to whoever lists the tools for a run.
 */
export async function inspectTools(id: string): Promise<McpInspection> {
  try {
    const server = known(id)
    if (server.enabled !== true) throw new Error('Server is disabled.')
    const tools = await withClient(server, (client) => listAllTools(client, probeTimeoutMs(server)))
    checkAutoQuarantine(server, tools)
    const off = disabledToolsOf(id)
    const inspected = tools.map((tool) => ({
      ...tool,
      enabled: !off.has(tool.name),
      denied: !toolAccessAllowed(server, tool.name),
    }))
    return { ok: true, quarantined: isQuarantined(id), tools: inspected }
  } catch (failure) {
    return { ok: false, quarantined: isQuarantined(id), error: messageOf(failure) }
  }
}

const serverOf = (id: string): MCPServerConfig | undefined =>
  getSettings().mcpServers.find((server) => server.id === id)

const unknownServer = (id: string): string => `Unknown MCP server: ${id}`

function known(id: string): MCPServerConfig {
  const server = serverOf(id)
  if (!server) throw new Error(unknownServer(id))
  return server
}
