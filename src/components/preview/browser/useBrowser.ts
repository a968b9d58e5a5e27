import { useEffect } from 'react'
import { isRecord } from '../../../../shared/base/isRecord.ts'
import type { Loaded } from '../../../hooks/useLoad.ts'
import { usePoll } from '../../../hooks/usePoll.ts'
import { bridgeSubscribe } from '../../../store/bridge.ts'

const BROWSER_DOCK_POLL_MS = 5000

/** Asks about the agent's browser now, now and then, and whenever it has done something in this conversation. */
export function useBrowser<T>(sessionId: string, load: () => Promise<T>): Loaded<T> {
  const loaded = usePoll(load, BROWSER_DOCK_POLL_MS)
  const { reload } = loaded
  useEffect(
    () =>
      bridgeSubscribe('onBrowserEvent', (event) => {
        const about = isRecord(event) ? event.sessionId : undefined
        if (!about || about === sessionId) reload()
      }),
    [sessionId, reload],
  )
  return loaded
}
