/*
 * Puts together the preview panel: the toolbar, the agent's browser or the project's page, the
 * news bar and the console. A single usePreview call supplies the state, and the children receive
 * it whole or in part, so they work on the same page and log. The first import takes no names and
 * is there for its side effect alone.
 */
import './texts.ts'
import { Check, X } from 'lucide-react'
import { useT } from '../../hooks/useT.ts'
import { Button, IconButton } from '../ui/Button.tsx'
import { BrowserDock } from './browser/BrowserDock.tsx'
import { EmptyState } from './EmptyState.tsx'
import { ActionBar } from './toolbar/ActionBar.tsx'
import { Toolbar } from './toolbar/Toolbar.tsx'
import { type Preview, usePreview } from './usePreview.ts'
import { ConsolePane } from './viewport/ConsolePane.tsx'
import { Viewport } from './viewport/Viewport.tsx'

/** The user's project as it runs, and what the agent has open in a browser of its own. */
export function PreviewPanel() {
  const t = useT()
  const preview = usePreview()
  // The id 'preview-panel' belongs to the view on show. BrowserDock carries it in the browser
  // view, so the hidden body gives it up then and the document does not hold it twice. An empty
  // url brings up EmptyState in place of the viewport.
  const { root, view, url, page, device, log, isConsoleOpen, setConsoleOpen } = preview
  return (
    <section className="preview" aria-label={t('preview.title')} tabIndex={-1} ref={root}>
      <Toolbar preview={preview} />
      {view === 'browser' && <BrowserDock />}
      {/* Hidden, not taken away: the page would lose its state. */}
      <div
        className="preview-body"
        hidden={view !== 'preview'}
        role="tabpanel"
        id={view === 'preview' ? 'preview-panel' : undefined}
        aria-labelledby="preview-preview"
      >
        <ActionBar preview={preview} />
        <News news={preview.news} start={preview.start} />
        {url ? <Viewport url={url} page={page} device={device} /> : <EmptyState preview={preview} />}
        {isConsoleOpen && <ConsolePane log={log} onClose={() => setConsoleOpen(false)} />}
      </div>
    </section>
  )
}

/** The agent has built something. */
function News({ news, start }: Pick<Preview, 'news' | 'start'>) {
  const t = useT()
  if (!news) return null
  // Without an offer the bar only tells the news and can be dismissed. With one, this component
  // starts it on a click and not by itself.
  const { offer, dismiss } = news
  return (
    <div className="preview-news" role="status">
      <Check size={14} aria-hidden />
      <span>{t('preview.built')}</span>
      {offer && (
        <Button variant="primary" onClick={() => start(offer)}>
          {t('preview.start')}
          <code dir="ltr">{offer.label}</code>
        </Button>
      )}
      <IconButton aria-label={t('common.close')} title={t('common.close')} onClick={dismiss}>
        <X size={13} aria-hidden />
      </IconButton>
    </div>
  )
}
