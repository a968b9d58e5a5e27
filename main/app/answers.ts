/*
 * Gathers the handlers of the window, the agent, the API server, remote access and the schedule,
 * and registers them in one call as the answers to the page. It also passes on start and stop
 * functions from other modules, so that they can be imported from one place.
 */
import { startMcp } from '../agent/mcp/start.ts'
import { apiServerHandlers } from '../entries/api/server.ts'
import { agentHandlers } from '../entries/desktop/handlers.ts'
import { sendToPage } from '../entries/desktop/pageEvents.ts'
import { remoteHandlers } from '../entries/remote/server.ts'
import { scheduleHandlers } from '../entries/schedule/service.ts'
import { registerIpc } from '../ipc/index.ts'
import { windowHandlers } from './window/channels.ts'

export { stopCode } from '../agent/code/stop.ts'
export { stopMcp } from '../agent/mcp/start.ts'
export { initApiServer, stopApiServer } from '../entries/api/server.ts'
export { conversationsSaved, endAgentWork, endPageWork } from '../entries/desktop/handlers.ts'
export { initRemoteServer, stopRemoteServer } from '../entries/remote/server.ts'
export { initScheduleService, shutdownScheduleService } from '../entries/schedule/service.ts'
export { devStop } from '../services/preview/dev/server.ts'
export { stopAll } from '../services/processes/background.ts'
export { disposeAll } from '../services/terminals/terminals.ts'
export { scheduleAutoCheck } from '../services/updates/updates.ts'

/** From now on whatever the page asks for is answered. */
export function answerPage(): void {
  // With spreads a later table silently replaces an entry of the same key in an earlier one, so a
  // key must stand in one table only.
  registerIpc({
    ...windowHandlers,
    ...agentHandlers,
    ...apiServerHandlers,
    ...remoteHandlers,
    ...scheduleHandlers,
  })
}

/** Servers of others are looked after, and ask the user through the page. */
export const startServers = (pageLoaded: Promise<unknown>): void => startMcp(pageLoaded, sendToPage)
