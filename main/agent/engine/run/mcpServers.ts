import { setTimeout as sleep } from 'node:timers/promises'
import { withTimeout } from '../../../../shared/base/async.ts'
import type { MCPServerConfig, McpToolInfo } from '../../../../shared/mcp.ts'
import { getSettings } from '../../../services/settings/store.ts'
import { mcpCallTool } from '../../mcp/gateway.ts'
import { isKnownDown } from '../../mcp/pool.ts'
import { isDenied, isQuarantined } from '../../mcp/state/gateState.ts'
import { storedServer } from '../../mcp/storedServer.ts'
import { isListed, mcpListTools } from '../../mcp/tools/discovery.ts'
import { heldReasons } from '../../mcp/tools/pins.ts'
import type { ToolContext } from '../../toolkit/context.ts'
import { isAborted, type Run } from './run.ts'

/** A package runner may still be fetching its server: what comes later can be called, and is offered in the next run. */
const PATIENCE_MS = 10_000
/** Starting a program holds ours up for a moment. One that will hardly come up is tried when the first request is out. */
const RETRY_DOWN_MS = 500

/**
 * Finds the tools of the run's servers, and goes on filling its list while the run works. It waits for no server that is
 * known to be down.
 */
export async function findMcpServers(run: Run): Promise<void> {
  const servers = serversOf(run)
  // It may have been stopped while its checkpoint was made.
  if (servers.length === 0 || isAborted(run)) return
  const searches = servers.map((server) => {
    if (!isKnownDown(server) || isListed(server)) return findTools(run, server)
    const { signal } = run
    void sleep(RETRY_DOWN_MS, undefined, { signal, ref: false }).then(
      () => findTools(run, server),
      () => {},
    )
    return undefined
  })
  const stopped = new Promise((resolve) => run.signal.addEventListener('abort', resolve, { once: true }))
  await withTimeout(Promise.race([Promise.all(searches), stopped]), PATIENCE_MS, 'too slow').catch(() => {})
  // In the order of the settings, whoever answered first: a provider caches a request that begins like the last one.
  const order = servers.map(({ id }) => id)
  run.mcpServers.sort((a, b) => order.indexOf(a.id) - order.indexOf(b.id))
}

/** Those that came with the request, and any that has been switched on since. A request without a list wants none. */
function serversOf({ params }: Run): MCPServerConfig[] {
  if (!params.mcpServers) return []
  const given = params.mcpServers.filter((server) => server?.enabled === true)
  const others = getSettings().mcpServers.filter(({ id }) => !given.some((server) => server.id === id))
  return [...given.map(storedServer), ...others].filter(
    ({ id, enabled, command, url }) => enabled === true && (command || url) && !isQuarantined(id),
  )
}

async function findTools({ mcpServers }: Run, server: MCPServerConfig): Promise<void> {
  const found = await mcpListTools(server)
  if (!found.ok || found.tools.length === 0) return
  mcpServers.push({ ...server, tools: found.tools.map((tool) => acceptedWords(server, tool)) })
}

/** Of a definition that the user has not accepted, the model reads nothing. Its calls say why they are refused. */
function acceptedWords({ id }: MCPServerConfig, tool: McpToolInfo): McpToolInfo {
  const { name, destructive } = tool
  const isAccepted = !heldReasons(id, name) && !isDenied(id, name)
  return isAccepted ? tool : { name, ...(destructive && { destructive }) }
}

/** Calls a tool for a run, unless the user has switched its server off since, or deleted it. */
export const callMcpTool =
  ({ settings }: Run): ToolContext['callMcpTool'] =>
  async (server, tool, args) => {
    const isSame = ({ id }: MCPServerConfig) => id === server.id
    const stored = getSettings().mcpServers.find(isSame)
    // Servers of plugins never stood there.
    const isGone = stored ? stored.enabled === false : settings.mcpServers.some(isSame)
    if (!isGone) return mcpCallTool(server, tool, args)
    return { ok: false, output: '', error: `MCP server "${server.name}" is not connected.` }
  }
