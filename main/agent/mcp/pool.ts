import { messageOf } from '../../../shared/base/messageOf.ts'
import type { MCPServerConfig } from '../../../shared/mcp.ts'
import { resolveServerCwd, resolveSpawnTarget } from './client/child.ts'
import {
  describe,
  isRemote,
  isRetryableTransportError,
  type McpClient,
  McpTransportError,
  startupTimeoutMs,
} from './client/contract.ts'
import { mcpFriendlyError } from './client/errorText.ts'
import { McpHttpClient } from './client/http.ts'
import { McpSseClient } from './client/sse.ts'
import { McpStdioClient } from './client/stdio.ts'

/** Servers that are in use stay, however many there are. */
const MAX_IDLE = 8
const IDLE_MS = 5 * 60_000
/** Beyond the time for one request, for whatever a client does around it. */
const GUARD_MS = 2000

/** One server's connection. It leaves the pool once, and never comes back. */
export interface PoolEntry {
  readonly server: MCPServerConfig
  readonly client: McpClient
  /** What the client was made from. */
  readonly sig: string
  /** Resolves to the client once it can be used. */
  readonly started: Promise<McpClient>
  isUp: boolean
  inFlight: number
  lastUsed: number
  idleTimer?: NodeJS.Timeout | undefined
}

const pool = new Map<string, PoolEntry>()

/** Whoever keeps an eye on the servers. */
export interface PoolMonitor {
  /** A server has just started. */
  up(serverId: string): void
  /** Nobody has needed a server for a while: it was closed. */
  idle(serverId: string): void
  /** A server did not start, or has gone by itself. Told once for each client. */
  failed(server: MCPServerConfig, reason: string): void
}

/** Servers that did not start, or have gone, and what they were made from then. */
const down = new Map<string, string>()

/** Whether a server has failed and not been up since. */
export const isKnownDown = (server: MCPServerConfig): boolean => down.get(server.id) === configSig(server)

let monitor: PoolMonitor = { up() {}, idle() {}, failed() {} }

export const setPoolMonitor = (next: PoolMonitor): void => {
  monitor = next
}

let mayStart: Promise<unknown> = Promise.resolve()

/** Servers that are asked for before this settles are started after it. */
export const holdStarts = (until: Promise<unknown>): void => {
  mayStart = until.catch(() => {})
}

/** Two configurations of one fingerprint share a client. It names real folders, so a server follows the open one. */
export function configSig(server: MCPServerConfig): string {
  const { transport = 'stdio', env = null, url = null, headers = null, timeoutMs = null } = server
  const launch = isRemote(server) ? null : [resolveSpawnTarget(server), resolveServerCwd(server)]
  return JSON.stringify([transport, launch, env, url, headers, timeoutMs])
}

/** A new client, not started. Throws when the configuration does not say how to reach the server. */
export function createClient(server: MCPServerConfig): McpClient {
  const { transport = 'stdio', url = '', command = '' } = server
  if (!isRemote(server)) {
    if (command.trim()) return new McpStdioClient(server)
    throw new Error(`MCP server ${describe(server)} has no command configured for the stdio transport.`)
  }
  if (!url.trim())
    throw new Error(`MCP server ${describe(server)} has no url configured for the ${transport} transport.`)
  if (!/^https?:\/\//i.test(url.trim()))
    throw new Error(`MCP server ${describe(server)}: url must start with http:// or https://.`)
  return transport === 'sse' ? new McpSseClient(server) : new McpHttpClient(server)
}

/** The server's client, started when there is none. Everybody who asks meanwhile waits for the same start. */
export async function getPersistentClient(server: MCPServerConfig): Promise<McpClient> {
  return entryFor(server).started
}

function entryFor(server: MCPServerConfig): PoolEntry {
  const known = pool.get(server.id)
  if (known?.sig === configSig(server) && (!known.isUp || known.client.alive())) return known
  void disposePersistentClient(server.id)
  return startPooledClient(server)
}

function startPooledClient(server: MCPServerConfig): PoolEntry {
  const client = createClient(server)
  const started = mayStart.then(() => {
    if (isPooled(entry)) return startGuarded(server, client)
    throw new Error(`MCP client for ${describe(server)} was closed.`)
  })
  const entry: PoolEntry = {
    server,
    client,
    sig: configSig(server),
    started,
    isUp: false,
    inFlight: 0,
    lastUsed: Date.now(),
  }
  pool.set(server.id, entry)
  started.then(
    () => {
      entry.isUp = true
      down.delete(server.id)
      if (!isPooled(entry)) return
      touch(entry)
      monitor.up(server.id)
    },
    (failure) => lose(entry, failure),
  )
  client.onClosed = (reason) => {
    // Before that the failed start says it.
    if (entry.isUp) lose(entry, reason)
  }
  closeLeastUsed(server.id)
  return entry
}

/** Fails with words for the user, and never for a second attempt: a broken server is not started in a loop. */
async function startGuarded(server: MCPServerConfig, client: McpClient): Promise<McpClient> {
  let timer: NodeJS.Timeout | undefined
  const late = new Promise<never>((_, reject) => {
    const tooLate = new Error(`MCP handshake timed out for ${describe(server)}`)
    timer = setTimeout(reject, startupTimeoutMs(server) + GUARD_MS, tooLate).unref()
  })
  try {
    await Promise.race([client.start(), late])
    return client
  } catch (failure) {
    const status = failure instanceof McpTransportError ? failure.status : undefined
    // Whatever the server has answered: here it is the connection that has failed.
    const text = mcpFriendlyError(server, messageOf(failure))
    throw new McpTransportError(text, { retryable: false, ...(status !== undefined && { status }) })
  } finally {
    clearTimeout(timer)
  }
}

const isPooled = (entry: PoolEntry): boolean => pool.get(entry.server.id) === entry

/** The connection has ended, and not by our will. */
function lose(entry: PoolEntry, reason: Error): void {
  if (!isPooled(entry)) return
  void disposePersistentClient(entry.server.id)
  down.set(entry.server.id, entry.sig)
  monitor.failed(entry.server, reason.message)
}

/** A use has ended: from now on the server is idle. */
function touch(entry: PoolEntry): void {
  entry.lastUsed = Date.now()
  clearTimeout(entry.idleTimer)
  if (entry.inFlight > 0) return
  entry.idleTimer = setTimeout(() => {
    void disposePersistentClient(entry.server.id)
    monitor.idle(entry.server.id)
  }, IDLE_MS).unref()
}

function closeLeastUsed(spared: string): void {
  const idle = [...pool.values()]
    .filter(({ server, isUp, inFlight }) => server.id !== spared && isUp && inFlight === 0)
    .sort((a, b) => a.lastUsed - b.lastUsed)
  for (const { server } of idle.slice(0, Math.max(0, pool.size - MAX_IDLE)))
    void disposePersistentClient(server.id)
}

/**
 * Does something with a server's client. When the server had to be started for it and the connection breaks, it is tried
 * once more on a fresh one, unless that could do the work twice.
 */
export async function withClient<T>(
  server: MCPServerConfig,
  work: (client: McpClient) => Promise<T>,
): Promise<T> {
  const wasWarm = pooledEntry(server.id) !== undefined
  try {
    return await withClientOnce(server, work)
  } catch (failure) {
    if (wasWarm || !isRetryableTransportError(failure)) throw failure
    return withClientOnce(server, work)
  }
}

async function withClientOnce<T>(
  server: MCPServerConfig,
  work: (client: McpClient) => Promise<T>,
): Promise<T> {
  const entry = entryFor(server)
  entry.inFlight += 1
  clearTimeout(entry.idleTimer)
  try {
    return await work(await entry.started)
  } catch (failure) {
    // An answer, good or bad, proves that the server lives.
    if (failure instanceof McpTransportError && isPooled(entry)) void disposePersistentClient(server.id)
    throw failure
  } finally {
    entry.inFlight -= 1
    if (isPooled(entry)) touch(entry)
  }
}

/** A server's connection when it is up, without waiting. */
export function pooledEntry(serverId: string): PoolEntry | undefined {
  const entry = pool.get(serverId)
  return entry?.isUp && entry.client.alive() ? entry : undefined
}

/** Closes a server's connection, and resolves once nothing is left of it. Nobody is told of a failure. */
export async function disposePersistentClient(serverId: string): Promise<void> {
  const entry = pool.get(serverId)
  if (!entry) return
  pool.delete(serverId)
  clearTimeout(entry.idleTimer)
  await entry.client.kill().catch(() => {})
}

export async function closeAllMcpClients(): Promise<void> {
  await Promise.all([...pool.keys()].map(disposePersistentClient))
}
