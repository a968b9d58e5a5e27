/*
 * Chooses what covers the page from three facts in `page`, in a fixed order: a failure hides the
 * loading note, and loading hides the note of a blank page. The buttons only call back into
 * `page`, so an overlay goes away when that state changes, not by any state kept here. Both notes
 * of trouble list the same likely causes.
 */
import { TriangleAlert, X } from 'lucide-react'
import { useState } from 'react'
import { useT } from '../../../hooks/useT.ts'
import { Button, IconButton } from '../../ui/Button.tsx'
import type { Page } from './usePage.ts'

/** What lies over the page while it loads, when it has failed, and when there is nothing on it. */
export function LoadOverlays({ page }: { page: Page }) {
  const t = useT()
  // Compared with null and not by truth, as in `previewPhase`: a failure with an empty text is
  // still a failure.
  if (page.failure !== null) return <Failure page={page} failure={page.failure} />
  if (page.isLoading) {
    return (
      <div className="preview-loading" role="status">
        <span>{t('preview.loading')}</span>
      </div>
    )
  }
  // Reached only when the page has neither failed nor is loading, so a page that is still empty
  // while it loads isn't reported as blank.
  if (!page.isBlank) return null
  return (
    <div className="preview-blank" role="status">
      <TriangleAlert size={15} aria-hidden />
      <div>
        <strong>{t('preview.blank.title')}</strong>
        <Causes />
      </div>
      <IconButton aria-label={t('common.close')} title={t('common.close')} onClick={page.forgetFaults}>
        <X size={13} aria-hidden />
      </IconButton>
    </div>
  )
}

function Failure({ page, failure }: { page: Page; failure: string }) {
  const t = useT()
  // The details start folded, and are folded again when the overlay comes back after it was gone.
  const [isOpen, setOpen] = useState(false)
  return (
    <div className="preview-failed" role="alert">
      <div>
        <h3>{t('preview.failed')}</h3>
        <p>{t('preview.failed.hint')}</p>
        <Causes />
        <div className="preview-buttons">
          <Button variant="primary" onClick={page.reload}>
            {t('preview.reload')}
          </Button>
          <Button onClick={page.forgetFaults}>{t('preview.back')}</Button>
          <Button variant="ghost" aria-expanded={isOpen} onClick={() => setOpen(!isOpen)}>
            {t(isOpen ? 'preview.hideErrorDetails' : 'preview.showErrorDetails')}
          </Button>
        </div>
        {isOpen && (
          <pre className="preview-log" dir="ltr">
            {failure}
          </pre>
        )}
      </div>
    </div>
  )
}

/**
 * Text keys, which also serve as React keys and so must differ from one another.
 */
const CAUSES = ['preview.diag.build', 'preview.diag.starting', 'preview.diag.server']

function Causes() {
  const t = useT()
  return (
    <ul>
      {CAUSES.map((cause) => (
        <li key={cause}>{t(cause)}</li>
      ))}
    </ul>
  )
}
