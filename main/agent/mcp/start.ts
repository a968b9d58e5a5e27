import { setTimeout as sleep } from 'node:timers/promises'
import { withTimeout } from '../../../shared/base/async.ts'
import type { AgentEvent } from '../../../shared/run/events.ts'
import { setAgentEventSink } from './agentEvents.ts'
import { emitHealthFor, poolMonitor, setHealth, startHealthMonitor, stopMcpHealthMonitor } from './health.ts'
import { closeAllMcpClients, holdStarts, setPoolMonitor } from './pool.ts'
import { onQuarantine } from './state/gateState.ts'
import { refreshSoon } from './tools/refresh.ts'
import { onListChanged } from './traffic.ts'

const SETTLE_MS = 2000
const STOP_MS = 2500

/**
 * Looks after the servers from now on. None is started before the first page has settled: ten package runners would keep
 * the user from seeing it.
 */
export function startMcp(pageLoaded: Promise<unknown>, tellPage: (event: AgentEvent) => void): void {
  holdStarts(pageLoaded.then(() => sleep(SETTLE_MS, undefined, { ref: false })))
  setAgentEventSink(tellPage)
  setPoolMonitor(poolMonitor)
  onQuarantine(emitHealthFor)
  onListChanged((serverId) =>
    refreshSoon(serverId, (toolCount) => setHealth(serverId, { toolCount, lastCheckedAt: Date.now() })),
  )
  startHealthMonitor()
}

/** Ends every server, by force if need be, and starts none any more. */
export async function stopMcp(): Promise<void> {
  holdStarts(new Promise(() => {}))
  stopMcpHealthMonitor()
  await withTimeout(closeAllMcpClients(), STOP_MS, 'a server did not end in time')
}
