import type { MCPServerConfig, McpHealthSnapshot, McpServerStatus } from '../../../../shared/mcp.ts'

/** What is known of one server, and from where. */
export interface ServerSources {
  server: MCPServerConfig
  /** Its own answer, from the last time that it was asked. */
  status?: McpServerStatus | undefined
  health?: McpHealthSnapshot | undefined
  /** The user, or the scan of its tools, holds it back. */
  isHeldBack: boolean
}

export type ServerState = McpServerStatus['state'] | 'connecting'

/** What a card says of its server. A count that nobody has told yet is null. */
export interface ServerFacts {
  isEnabled: boolean
  state: ServerState
  /** Why it can't be used. */
  error: string | undefined
  isQuarantined: boolean
  isReachable: boolean
  /** It was connected, and has stopped answering. */
  isLost: boolean
  tools: number | null
  resources: number | null
  prompts: number | null
  latencyMs: number | undefined
  checkedAt: number
  /** The text for its health. */
  healthKey: string
}

export function serverFacts({ server, status, health, isHeldBack }: ServerSources): ServerFacts {
  const isEnabled = server.enabled === true
  const state = isEnabled ? stateOf(status, health) : 'disabled'
  const isUp = health?.status === 'up'
  // One that is switched off or has failed was not asked for what it offers.
  const counts = status?.state === 'connected' ? status : undefined
  return {
    isEnabled,
    state,
    error: state === 'error' ? (status?.error ?? health?.lastError) : undefined,
    isQuarantined: isHeldBack || health?.status === 'quarantined',
    isReachable: state === 'connected' || isUp,
    isLost: state === 'connected' && health?.status === 'down',
    // A server that somebody else has connected is up before its tools are counted.
    tools: (isUp && health.toolCount) || (counts?.toolCount ?? null),
    resources: counts?.resourceCount ?? null,
    prompts: counts?.promptCount ?? null,
    latencyMs: status?.latencyMs ?? health?.latencyMs,
    checkedAt: Math.max(health?.lastCheckedAt ?? 0, status?.lastCheckedAt ?? 0),
    healthKey: `mcp.hstatus.${health?.status ?? healthOf(status)}`,
  }
}

const BY_HEALTH: Record<McpHealthSnapshot['status'], ServerState> = {
  up: 'connected',
  down: 'error',
  starting: 'connecting',
  quarantined: 'disconnected',
  disabled: 'disconnected',
}

/** The servers' own answers come when the last of them has spoken. Until then, the health of each says how it is. */
function stateOf(status?: McpServerStatus, health?: McpHealthSnapshot): ServerState {
  if (status?.state === 'connected' || status?.state === 'error') return status.state
  return (health && BY_HEALTH[health.status]) ?? 'disconnected'
}

const BY_STATE = { connected: 'up', error: 'down', disabled: 'disabled', disconnected: 'starting' }

const healthOf = (status?: McpServerStatus): string =>
  status?.lastCheckedAt ? BY_STATE[status.state] : 'never'

export interface Totals {
  servers: number
  connected: number
  tools: number
}

export const totalsOf = (servers: readonly ServerFacts[]): Totals => ({
  servers: servers.length,
  connected: servers.filter(({ isReachable }) => isReachable).length,
  tools: servers.reduce((sum, { tools }) => sum + (tools ?? 0), 0),
})
