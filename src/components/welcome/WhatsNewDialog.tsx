/*
 * Shows the capability notes with the running version in a modal that both of its buttons dismiss
 * through one handler. That handler writes the version into the settings; the dialog keeps no open
 * flag, so its parent has to unmount it. Focus and keys are handled around the panel element while
 * it is mounted.
 */
import './texts.ts'
import { Sparkles, X } from 'lucide-react'
import { useRef } from 'react'
import { APP_VERSION } from '../../../shared/base/version.ts'
import { useT, useText } from '../../hooks/useT.ts'
import { useKeyLayer } from '../../lib/keyLayers.ts'
import { useAppStore } from '../../store/appStore.ts'
import { Button, IconButton } from '../ui/Button.tsx'
import { moveFocusWithin } from '../ui/focus.ts'
import { useFocusLoan } from '../ui/Modal.tsx'
import { WELCOME_CAPABILITIES } from './capabilities.ts'

/** The notes of this version. They go when the user has said so, and by no key or click beside them. */
export function WhatsNewDialog() {
  const t = useT()
  const text = useText()
  // Serves the focus loan and the Tab handling alike, so it must stay on the element that encloses
  // both buttons.
  const panel = useRef<HTMLDivElement>(null)
  useFocusLoan(panel)
  useKeyLayer(true, (event) => {
    // It is not for a dialog below this one either.
    if (event.key === 'Escape') return 'leave'
    // The ref is null until the panel is mounted; until then Tab gets no answer, just like the
    // other keys.
    if (event.key !== 'Tab' || !panel.current) return undefined
    // Tab is taken when moveFocusWithin reports that it dealt with the move, and left otherwise.
    return moveFocusWithin(panel.current, event) ? 'take' : 'leave'
  })
  // Stores the version and not a mere flag, so the saved value differs again once APP_VERSION
  // changes.
  const acknowledge = () => useAppStore.getState().updateSettings({ lastSeenVersion: APP_VERSION })
  return (
    <div className="scrim whats-new" data-modal-open="true">
      <div
        ref={panel}
        role="dialog"
        aria-modal="true"
        aria-label={t('whatsnew.title')}
        tabIndex={-1}
        className="modal"
      >
        <header className="modal-head">
          <h2 className="modal-title">
            <Sparkles size={15} aria-hidden />
            <span>
              <bdi>{t('whatsnew.title')}</bdi> · <bdi dir="ltr">v{APP_VERSION}</bdi>
            </span>
          </h2>
          <IconButton aria-label={t('whatsnew.close')} title={t('whatsnew.close')} onClick={acknowledge}>
            <X size={16} aria-hidden />
          </IconButton>
        </header>
        <ol className="modal-body">
          {WELCOME_CAPABILITIES.map((note, at) => (
            <li key={note.en}>
              <span className="sec-no">0{at + 1}</span>
              <p>{text(note)}</p>
            </li>
          ))}
        </ol>
        <footer className="modal-foot">
          <Button variant="primary" onClick={acknowledge}>
            {t('whatsnew.got')}
          </Button>
        </footer>
      </div>
    </div>
  )
}
