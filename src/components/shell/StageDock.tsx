/*
 * Draws the head with number and title around a view, then the view's page, then a button back to
 * the workspace. The close button leads to 'home' instead, so the two ways out end in different
 * places.
 */
import { ArrowLeft, X } from 'lucide-react'
import { useViewOpener, type View } from '../../hooks/surfaces.ts'
import { useT, useText } from '../../hooks/useT.ts'
import { useAppStore } from '../../store/appStore.ts'
import { IconButton } from '../ui/Button.tsx'

/** The frame around a view: what it is, the way out, and the way back to the workspace. */
export function StageDock({ view: { view, no, label, page: Page } }: { view: View }) {
  const t = useT()
  const text = useText()
  const openView = useAppStore((s) => s.openView)
  // Can be undefined, in which case the button at the bottom is left out. It is left out in the
  // workspace as well, where it would lead nowhere new.
  const toWorkspace = useViewOpener()('workspace')
  return (
    <section className="stage" aria-label={text(label)}>
      <header className="stage-head">
        <span className="sec-no" aria-hidden>
          {no}
        </span>
        <h1>{text(label)}</h1>
        <IconButton
          aria-label={t('shortcuts.close')}
          title={t('shortcuts.close')}
          onClick={() => openView('home')}
        >
          <X size={15} aria-hidden />
        </IconButton>
      </header>
      <div className="stage-body">
        <Page />
      </div>
      {view !== 'workspace' && toWorkspace && (
        <button type="button" className="stage-back" onClick={toWorkspace}>
          <ArrowLeft size={13} className="points" aria-hidden />
          {t('rail.workspace')}
        </button>
      )}
    </section>
  )
}
