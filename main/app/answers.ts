import { agentHandlers } from '../entries/desktop/handlers.ts'
import { registerIpc } from '../ipc/index.ts'
import { windowHandlers } from './window/channels.ts'

export { stopCode } from '../agent/code/stop.ts'
export { conversationsSaved, endAgentWork, endPageWork } from '../entries/desktop/handlers.ts'
export { stopAll } from '../services/processes/background.ts'
export { disposeAll } from '../services/terminals/terminals.ts'
export { scheduleAutoCheck } from '../services/updates/updates.ts'

/** From now on whatever the page asks for is answered. */
export function answerPage(): void {
  registerIpc({ ...windowHandlers, ...agentHandlers })
}
