import { messageOf } from '../../../shared/base/messageOf.ts'
import { PUSHES } from '../../../shared/bridge/pushes.ts'
import type { MCPServerConfig, McpHealthSnapshot } from '../../../shared/mcp.ts'
import { platform } from '../../platform/index.ts'
import { getSettings } from '../../services/settings/store.ts'
import { McpAnswerError, probeTimeoutMs } from './client/contract.ts'
import { sseRetryDelayMs } from './client/sse.ts'
import {
  configSig,
  disposePersistentClient,
  getPersistentClient,
  type PoolEntry,
  type PoolMonitor,
  pooledEntry,
} from './pool.ts'
import { mcpProbeServer } from './resources.ts'
import { checkAutoQuarantine, isQuarantined } from './state/gateState.ts'
import { forgetTools, knownTools, listAllTools } from './tools/discovery.ts'

/*
 * How the servers do, and bringing back those that have crashed.
 */

const EVERY_MS = 60_000
const PING_MS = 5000
/** One restart for each, counted from the last time that the server was well for a while. */
const BACKOFF_MS = [5000, 15_000, 45_000]
/** One that shakes hands and crashes was never well. */
const STEADY_MS = 60_000

interface Health {
  status: McpHealthSnapshot['status']
  upSince: number
  /** Restarts that the server has used up. Those that are shown are over as soon as it is up. */
  spent: number
  /** What it was made from when it failed. */
  failedAs?: string
  latencyMs?: number | undefined
  toolCount: number
  lastError?: string | undefined
  lastCheckedAt?: number | undefined
  restarts: number
  nextRetryAt?: number | undefined
  stderrTail?: string | undefined
  retryTimer?: NodeJS.Timeout | undefined
}

const NEW: Health = { status: 'starting', upSince: 0, spent: 0, toolCount: 0, restarts: 0 }
const healthMap = new Map<string, Health>()
const healthOf = (serverId: string): Health => healthMap.get(serverId) ?? NEW

/** Servers that the settings have had. Others, such as those of plugins, are none of the monitor's. */
const configured = new Set<string>()

const storedServers = (): readonly MCPServerConfig[] => getSettings().mcpServers
const storedById = (serverId: string) => storedServers().find(({ id }) => id === serverId)

export function setHealth(serverId: string, fields: Partial<Health>): void {
  if (storedById(serverId)) configured.add(serverId)
  healthMap.set(serverId, { ...healthOf(serverId), ...fields })
  emitHealthFor(serverId)
}

export function emitHealthFor(serverId: string): void {
  try {
    platform().send(PUSHES.onMcpHealth, healthSnapshotOf(serverId))
  } catch {
    // The window is closing.
  }
}

function healthSnapshotOf(serverId: string): McpHealthSnapshot {
  const { retryTimer, upSince, spent, failedAs, ...health } = healthOf(serverId)
  const known = Object.entries(health).filter(([, value]) => value !== undefined)
  const name = storedById(serverId)?.name || serverId
  return { id: serverId, name, ...(Object.fromEntries(known) as Omit<McpHealthSnapshot, 'id' | 'name'>) }
}

/** Those of the settings first, in their order. */
export const healthAll = (): McpHealthSnapshot[] =>
  [...new Set([...storedServers().map(({ id }) => id), ...healthMap.keys()])].map(healthSnapshotOf)

/** A server is well: whatever was planned to bring it back is off. */
function recovered(serverId: string, fields: Partial<Health> = {}): void {
  cancelRestart(serverId)
  const stderrTail = pooledEntry(serverId)?.client.stderrTail?.()
  const { status, upSince } = healthOf(serverId)
  setHealth(serverId, {
    status: 'up',
    upSince: status === 'up' ? upSince : Date.now(),
    lastError: undefined,
    lastCheckedAt: Date.now(),
    restarts: 0,
    ...(stderrTail !== undefined && { stderrTail }),
    ...fields,
  })
}

function cancelRestart(serverId: string): void {
  const health = healthMap.get(serverId)
  if (!health) return
  clearTimeout(health.retryTimer)
  healthMap.set(serverId, { ...health, retryTimer: undefined, nextRetryAt: undefined })
}

function healthFail(server: MCPServerConfig, lastError: string): void {
  const news = { lastError, lastCheckedAt: Date.now(), failedAs: configSig(server) }
  // Somebody was quicker than the restart, such as a run. That uses up none.
  if (isRestartDue(server.id)) setHealth(server.id, news)
  else {
    cancelRestart(server.id)
    setHealth(server.id, { ...news, ...afterFailure(server) })
  }
}

const isRestartDue = (serverId: string): boolean => (healthOf(serverId).nextRetryAt ?? 0) > Date.now()

/** A server is started again a few times. Of the plain remote ones none was started by us. */
function afterFailure(server: MCPServerConfig): Partial<Health> {
  const { id, transport } = server
  const { status, upSince, spent: before } = healthOf(id)
  const spent = status === 'up' && Date.now() - upSince >= STEADY_MS ? 0 : before
  const step = transport === 'http' ? undefined : BACKOFF_MS[spent]
  if (step === undefined) return { status: 'down' }
  const asked = transport === 'sse' ? sseRetryDelayMs(id) : undefined
  const delay = asked === undefined ? step : Math.min(Math.max(asked, 1000), 60_000)
  const retry = () => {
    cancelRestart(id)
    const current = storedById(id) ?? server
    if (current.enabled === true && !isQuarantined(id)) void restart(current)
  }
  return {
    status: 'starting',
    spent: spent + 1,
    restarts: spent + 1,
    nextRetryAt: Date.now() + delay,
    retryTimer: setTimeout(retry, delay).unref(),
  }
}

/** How often the pool has told of a server's failure. What it has told of is no second failure. */
const told = new Map<string, number>()

/** Does something that shows whether a server is well. */
async function attempt(server: MCPServerConfig, work: () => Promise<Partial<Health>>): Promise<void> {
  const before = told.get(server.id)
  try {
    const fields = await work()
    // It may have answered, and crashed while it was asked for the rest.
    const hasGone = told.get(server.id) !== before && !pooledEntry(server.id)
    if (!hasGone) recovered(server.id, fields)
  } catch (failure) {
    // It may have been deleted meanwhile, or switched off.
    const isWanted = storedById(server.id)?.enabled === true
    if (isWanted && told.get(server.id) === before) healthFail(server, messageOf(failure))
  }
}

async function restart(server: MCPServerConfig): Promise<void> {
  await disposePersistentClient(server.id)
  await attempt(server, async () => {
    const client = await getPersistentClient(server)
    const tools = await listAllTools(client, probeTimeoutMs(server))
    checkAutoQuarantine(server, tools)
    return { toolCount: tools.length }
  })
}

/** The full check, which starts a server that is not running. */
async function healthProbe(server: MCPServerConfig): Promise<void> {
  if (server.enabled !== true || isQuarantined(server.id)) return
  const startedAt = Date.now()
  await attempt(server, async () => {
    const probe = await mcpProbeServer(server)
    if (!probe.ok) throw new Error(probe.error || 'probe failed')
    return { latencyMs: Date.now() - startedAt, toolCount: probe.tools.length }
  })
}

/** The cheap check of a server that is running. */
async function healthPing(server: MCPServerConfig, entry: PoolEntry): Promise<void> {
  const { id } = server
  const startedAt = Date.now()
  try {
    await entry.client.call('ping', {}, PING_MS)
  } catch (failure) {
    // One that doesn't know the word has answered too.
    if (!(failure instanceof McpAnswerError)) {
      // Some servers hear nothing while they work on a call. One that has gone the pool has told of.
      if (pooledEntry(id) !== entry || entry.inFlight > 0) return
      await disposePersistentClient(id)
      return healthFail(server, messageOf(failure))
    }
  }
  if (pooledEntry(id) !== entry) return
  const { toolCount, restarts } = healthOf(id)
  // Somebody else has just connected it, and nobody has counted its tools yet.
  if (toolCount === 0 && !knownTools(id)) return healthProbe(server)
  recovered(id, {
    latencyMs: Date.now() - startedAt,
    toolCount: knownTools(id)?.length ?? toolCount,
    restarts,
  })
}

/** Looks after every server of the settings once. */
export async function healthTick(): Promise<void> {
  const servers = storedServers()
  for (const id of configured) if (!servers.some((server) => server.id === id)) forget(id)
  await Promise.allSettled(servers.map(checkServer))
}

async function checkServer(server: MCPServerConfig): Promise<void> {
  const { id } = server
  const { status, failedAs } = healthOf(id)
  const rest = server.enabled !== true ? 'disabled' : isQuarantined(id) ? 'quarantined' : null
  if (rest) {
    if (status === rest) return
    cancelRestart(id)
    await disposePersistentClient(id)
    const isOff = rest === 'disabled'
    return setHealth(id, { status: rest, spent: 0, ...(isOff && { restarts: 0, lastError: undefined }) })
  }
  // The restart that is planned has the next try, unless the user has just mended the server.
  if (isRestartDue(id) && failedAs === configSig(server)) return
  const live = pooledEntry(id)
  await (live?.sig === configSig(server) ? healthPing(server, live) : healthProbe(server))
}

function forget(serverId: string): void {
  cancelRestart(serverId)
  healthMap.delete(serverId)
  configured.delete(serverId)
  forgetTools(serverId)
  void disposePersistentClient(serverId)
}

/** Checks one server at once, or all of them. */
export async function checkHealth(serverId = ''): Promise<McpHealthSnapshot | McpHealthSnapshot[]> {
  if (!serverId) {
    await healthTick()
    return healthAll()
  }
  const server = storedById(serverId)
  if (server?.enabled === true) await healthProbe(server)
  else if (server) await checkServer(server)
  return healthSnapshotOf(serverId)
}

/** What the pool sees of its servers. */
export const poolMonitor: PoolMonitor = {
  up: recovered,
  idle: (serverId) =>
    setHealth(serverId, { status: 'starting', spent: 0, nextRetryAt: undefined, lastError: undefined }),
  failed(server, reason) {
    told.set(server.id, (told.get(server.id) ?? 0) + 1)
    healthFail(storedById(server.id) ?? server, reason)
  },
}

let ticks: NodeJS.Timeout | undefined

export function startHealthMonitor(): void {
  if (ticks) return
  ticks = setInterval(healthTick, EVERY_MS).unref()
  void healthTick()
}

/** Nothing is started again from now on. */
export function stopMcpHealthMonitor(): void {
  clearInterval(ticks)
  ticks = undefined
  for (const serverId of healthMap.keys()) cancelRestart(serverId)
}
