/*
 * Lists the network requests of a session's page. It asks through a useBrowser of its own, apart
 * from the dock's, so the asking begins when the log is mounted. A status that starts with 2 is
 * marked as good, and a duration of 0 is printed as 0ms while null prints nothing.
 */
import { useT } from '../../../hooks/useT.ts'
import { bridgeCall } from '../../../store/bridge.ts'
import { classes } from '../../ui/classes.ts'
import { readNetwork } from './browserState.ts'
import { useBrowser } from './useBrowser.ts'

/** What the agent's page has asked of the network. */
export function NetworkLog({ sessionId }: { sessionId: string }) {
  const t = useT()
  const { data } = useBrowser(sessionId, async () =>
    readNetwork(await bridgeCall('browserNetwork', sessionId)),
  )
  // Before the first answer this gives an empty address and no requests, so a dash and the empty
  // text are drawn.
  const { url, requests } = data ?? readNetwork(null)
  return (
    <div className="dock-log">
      <div dir="ltr">{url || '—'}</div>
      {requests.length === 0 && <p>{t('bdock.net.empty')}</p>}
      {requests.map(({ method, status, ms, url: address, errorText }, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the same request may have been made twice
        <div key={index} dir="ltr" title={[address, errorText].filter(Boolean).join('\n')}>
          <b>{method}</b> <span className={classes(status.startsWith('2') && 'is-ok')}>{status}</span>{' '}
          {ms !== null && `${ms}ms`} {address}
        </div>
      ))}
    </div>
  )
}
