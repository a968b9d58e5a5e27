import { getSettings } from '../../../services/settings/store.ts'
import { isQuarantined } from '../state/gateState.ts'
import { relistTools } from './discovery.ts'

const REST_MS = 250
const timers = new Map<string, NodeJS.Timeout>()

/** Lists a server's tools anew, once its notices have ceased. Tells how many there are. */
export function refreshSoon(serverId: string, listed: (toolCount: number) => void): void {
  clearTimeout(timers.get(serverId))
  const refresh = async () => {
    timers.delete(serverId)
    const server = getSettings().mcpServers.find(({ id }) => id === serverId)
    if (!server?.enabled || isQuarantined(serverId)) return
    listed((await relistTools(server)).length)
  }
  // A failure is no news: the next use lists again.
  timers.set(serverId, setTimeout(() => refresh().catch(() => {}), REST_MS).unref())
}
