/*
 * Shows the browser of one session: its state, address, tabs, last picture and, on demand, its
 * network log. State and tabs are fetched through useBrowser and pass the readers of browserState
 * before they are drawn. Closing the browser and acting on tabs go over the bridge and are
 * followed by a reload, so the dock shows what it is told and does not guess the outcome.
 */
import { ExternalLink, Globe, Network, RefreshCw } from 'lucide-react'
import { useState } from 'react'
import { useT, useText } from '../../../hooks/useT.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { bridgeCall } from '../../../store/bridge.ts'
import { Button, IconButton } from '../../ui/Button.tsx'
import { classes } from '../../ui/classes.ts'
import { EmptyState } from '../../ui/EmptyState.tsx'
import { Stamp } from '../../ui/marks.tsx'
import { type BrowserState, readState, readTabs } from './browserState.ts'
import { NetworkLog } from './NetworkLog.tsx'
import { Tabs } from './Tabs.tsx'
import { useBrowser } from './useBrowser.ts'

/** The browser that the agent drives for this conversation. The user watches. */
export function BrowserDock() {
  const sessionId = useAppStore((s) => s.session?.id ?? 'default')
  // The key makes React build a new Dock when the session changes. Without it the open log and the
  // closing flag of one session would carry over to the next.
  return <Dock key={sessionId} sessionId={sessionId} />
}

/**
 * Drawn until the first answer is in: not running, with empty texts and no picture.
 */
const STOPPED = readState(null)
const CLOSE = { en: 'Close browser', ar: 'إغلاق المتصفح' }

function Dock({ sessionId }: { sessionId: string }) {
  const t = useT()
  const text = useText()
  const [isLogShown, setLogShown] = useState(false)
  const [isClosing, setClosing] = useState(false)
  // Both questions are asked at once and awaited together, so the state and the tabs on screen
  // come from the same round. If either call rejects, the whole load does.
  const { data, reload } = useBrowser(sessionId, async () => {
    const [state, tabs] = await Promise.all([
      bridgeCall('browserState', sessionId),
      bridgeCall('browserTabs', sessionId),
    ])
    return { state: readState(state), tabs: readTabs(tabs) }
  })
  const { state, tabs } = data ?? { state: STOPPED, tabs: [] }
  const { isRunning, url, title } = state

  async function close(): Promise<void> {
    // Disables the close button while the call is under way, so a second click cannot send it
    // again.
    setClosing(true)
    await bridgeCall('browserClose', sessionId)
    setClosing(false)
    // Comes after the answer, because asking sooner could still find the browser running.
    reload()
  }
  // The tabId is left out where no existing tab is meant, as with 'new'. The reload waits for the
  // call, so the list is not asked for before the action has been answered.
  async function act(action: string, tabId?: string): Promise<void> {
    await bridgeCall('browserTabAction', sessionId, action, tabId)
    reload()
  }
  return (
    <section className="dock" role="tabpanel" id="preview-panel" aria-label={t('bdock.title')}>
      <header>
        <span className={classes('dot', isRunning && 'dot-ok')} />
        <h2>{t('bdock.title')}</h2>
        <Stamp tone={isRunning ? 'acc' : 'default'} title={t(isRunning ? 'bdock.running' : 'bdock.idle')}>
          {t(isRunning ? 'bdock.state.running' : 'bdock.state.idle')}
        </Stamp>
        <code className="dock-session" dir="ltr" title={sessionId}>
          {sessionId}
        </code>
        <IconButton aria-label={t('bdock.refresh')} title={t('bdock.refresh')} onClick={reload}>
          <RefreshCw size={14} aria-hidden />
        </IconButton>
        <IconButton
          aria-label={t('bdock.network')}
          title={t('bdock.network')}
          aria-pressed={isLogShown}
          active={isLogShown}
          onClick={() => setLogShown(!isLogShown)}
        >
          <Network size={14} aria-hidden />
        </IconButton>
        {isRunning && /^https?:\/\//i.test(url) && (
          <IconButton
            aria-label={t('bdock.openExternal')}
            title={t('bdock.openExternal')}
            onClick={() => void bridgeCall('openExternal', url)}
          >
            <ExternalLink size={14} aria-hidden />
          </IconButton>
        )}
        {isRunning && (
          <Button
            variant="danger"
            title={t('bdock.close')}
            disabled={isClosing}
            aria-busy={isClosing}
            onClick={() => void close()}
          >
            {text(CLOSE)}
          </Button>
        )}
      </header>
      <div className="dock-address">
        <Globe size={14} className={classes(isRunning && 'is-on')} aria-hidden />
        <code dir="ltr" title={url}>
          {url || '—'}
        </code>
        {isRunning && title && (
          <span dir="auto" title={title}>
            {title}
          </span>
        )}
      </div>
      {tabs.length > 0 && <Tabs tabs={tabs} act={act} />}
      {isLogShown && <NetworkLog sessionId={sessionId} />}
      <Picture state={state} />
      <footer>{t('bdock.readOnly', undefined, { url: url || 'https://example.com' })}</footer>
    </section>
  )
}

/** The last one stays in view after the browser has gone. */
function Picture({ state: { isRunning, lastShot } }: { state: BrowserState }) {
  const t = useT()
  if (lastShot) {
    return (
      <div className="dock-picture">
        <img src={lastShot} alt={t('bdock.shotAlt')} draggable={false} />
      </div>
    )
  }
  // Reached only with an empty lastShot. A running browser then gets the 'noShot' texts, a stopped
  // one the 'idle' texts.
  return (
    <div className="dock-picture">
      <EmptyState
        icon={<Globe size={26} aria-hidden />}
        title={t(isRunning ? 'bdock.noShot.title' : 'bdock.idle.title')}
        sub={t(isRunning ? 'bdock.noShot.hint' : 'bdock.idle.hint')}
      />
    </div>
  )
}
