/*
 * Draws the row of buttons that start and stop the static and the development server, chips for
 * addresses to visit, and the page controls. What it shows comes from the status in `preview`; the
 * starts and stops go through the store or the bridge, and the row changes once a newer status
 * arrives. Port and agent chips use `go` of `preview`, so the page's faults are forgotten before
 * it moves. Only whether the server's log is unfolded is kept here.
 */
import { useState } from 'react'
import type { DevStatus } from '../../../../shared/workspace/preview.ts'
import { useT } from '../../../hooks/useT.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { bridgeCall } from '../../../store/bridge.ts'
import { Button } from '../../ui/Button.tsx'
import { classes } from '../../ui/classes.ts'
import { agentServers, commandOf, isStarting } from '../state.ts'
import type { Preview } from '../usePreview.ts'
import { PageControls } from './PageControls.tsx'

/** The servers behind the page, on and off, and how the page is shown. */
export function ActionBar({ preview }: { preview: Preview }) {
  const t = useT()
  // Only actions are taken here, so a plain read without a subscription is enough; the changing
  // status arrives through `preview`.
  const { startStaticPreview, startDevPreview, stopDevPreview, refreshPreviewStatus } = useAppStore.getState()
  const [isLogOpen, setLogOpen] = useState(false)
  const { status, go, device, setDevice } = preview
  const dev = status?.dev
  // This stop calls the bridge directly, so the status is fetched again afterwards. Without that
  // the button would still offer to stop until the next poll.
  const stopStatic = async () => {
    await bridgeCall('previewStaticStop')
    await refreshPreviewStatus()
  }
  // While the development server is starting, the light on each port chip is a warning. An agent's
  // address loses its scheme in the label only; the click passes it whole. An unfolded log with no
  // lines draws nothing.
  return (
    <>
      <div className="preview-actions">
        {status?.static.running ? (
          <Button variant="danger" title={t('preview.stop')} onClick={() => void stopStatic()}>
            {t('preview.stop')}
          </Button>
        ) : (
          <Button title={t('preview.staticHint')} onClick={() => void startStaticPreview()}>
            {t('preview.serveStatic')}
          </Button>
        )}
        {dev?.running ? (
          <Button className="is-warn" title={t('preview.stopDev')} onClick={() => void stopDevPreview()}>
            {t('preview.stopDev')}
          </Button>
        ) : (
          <Button title={t('preview.devHint')} onClick={() => void startDevPreview()}>
            {t('preview.runDev')}
          </Button>
        )}
        {status?.ports.map((port) => (
          <button
            key={port}
            type="button"
            className="preview-chip"
            title={t('preview.openPort')}
            onClick={() => go(`http://127.0.0.1:${port}`)}
          >
            <span className={classes('dot', isStarting(dev) ? 'dot-warn' : 'dot-ok')} />
            <bdi dir="ltr">:{port}</bdi>
          </button>
        ))}
        {dev &&
          agentServers(dev).map((address) => (
            <button
              key={address}
              type="button"
              className="preview-chip"
              title={t('preview.agentServer')}
              onClick={() => go(address)}
            >
              {t('preview.agent')}: <bdi dir="ltr">{address.replace(/^https?:\/\//, '')}</bdi>
            </button>
          ))}
        <PageControls device={device} setDevice={setDevice} />
        {(dev?.running || dev?.state === 'error') && (
          <DevPill dev={dev} isOpen={isLogOpen} toggle={() => setLogOpen(!isLogOpen)} />
        )}
      </div>
      {isLogOpen && dev !== undefined && dev.lines.length > 0 && (
        <pre className="preview-log" dir="ltr">
          {dev.lines.join('\n')}
        </pre>
      )}
    </>
  )
}

/** The development server, with its last words behind it. They are wanted most when it has failed. */
function DevPill({ dev, isOpen, toggle }: { dev: DevStatus; isOpen: boolean; toggle: () => void }) {
  const t = useT()
  // The pill is drawn for a server that runs or has failed, so not running means the bad light
  // here. Running without an address reads as starting, followed by the command, such as `npm run
  // dev`; once there is an address, it takes the command's place.
  return (
    <button
      type="button"
      className="preview-chip"
      title={t('preview.devLog')}
      aria-expanded={isOpen}
      onClick={toggle}
    >
      <span className={classes('dot', !dev.running ? 'dot-bad' : dev.url ? 'dot-ok' : 'dot-warn')} />
      {dev.running && !dev.url && `${t('preview.starting')} — `}
      <bdi dir="ltr">{(dev.running && dev.url) || commandOf(dev)}</bdi>
    </button>
  )
}
