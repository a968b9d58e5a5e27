/*
 * Draws the card that stands where a failed reply would be. The kind and the dictionary keys of
 * the reason and next step come from errorTextsOf, while the code chip and the detail are read out
 * of the row's own content. Retry appears only when the caller passes a handler, and the detail
 * stays folded until the user opens it.
 */
import { ArrowRight, CircleAlert, RotateCcw } from 'lucide-react'
import { useId, useState } from 'react'
import type { ChatMessage } from '../../../../shared/session.ts'
import { useT } from '../../../hooks/useT.ts'
import { errorCodeChip } from '../../../lib/errors.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { Button } from '../../ui/Button.tsx'
import { Stamp } from '../../ui/marks.tsx'
import { errorDetailText, errorTextsOf } from './errorDisplay.ts'

/** In place of a reply that failed: what happened, why, and what to do now. */
export function ErrorNotice({ row, onRetry }: { row: ChatMessage; onRetry?: (() => void) | undefined }) {
  const { content } = row
  const t = useT()
  const isArabic = useAppStore((s) => s.settings.language) === 'ar'
  const [isOpen, setOpen] = useState(false)
  // Ties the details button to its paragraph, and stays unique when several cards stand on one
  // page.
  const detailId = useId()
  // `reason` and `next` are keys for `t`, not finished sentences. Without `next` the line with the
  // arrow is left out.
  const { kind, reason, next } = errorTextsOf(row)
  const code = errorCodeChip(content)
  // Empty when the error says nothing in the user's language, as with `{"message":"{}"}`. Then
  // neither the details button nor the paragraph is drawn.
  const detail = errorDetailText(content, isArabic)
  return (
    <div
      className="frame error-notice"
      role="status"
      dir="auto"
      data-testid="app-error-notice"
      data-kind={kind}
    >
      <header className="error-head">
        <CircleAlert size={16} aria-hidden />
        <span className="tag">{t('err.display.eyebrow')}</span>
        <strong className="error-title">{t(`err.display.title.${kind}`)}</strong>
        {code && (
          <Stamp tone="bad" dir="ltr" title={code}>
            <code>{code}</code>
          </Stamp>
        )}
      </header>
      <p className="error-reason">{t(reason)}</p>
      {next && (
        <p className="error-next">
          <ArrowRight size={12} aria-hidden className="points" />
          {t(next)}
        </p>
      )}
      {(onRetry || detail) && (
        <div className="error-actions">
          {onRetry && (
            <Button title={t('err.display.retry')} onClick={onRetry}>
              <RotateCcw size={12} aria-hidden />
              {t('err.display.retry')}
            </Button>
          )}
          {detail && (
            <Button
              variant="ghost"
              aria-expanded={isOpen}
              aria-controls={detailId}
              onClick={() => setOpen(!isOpen)}
            >
              {t(isOpen ? 'err.display.detailsHide' : 'err.display.details')}
            </Button>
          )}
        </div>
      )}
      {detail && isOpen && (
        <p id={detailId} className="error-detail" dir="auto">
          {detail}
        </p>
      )}
    </div>
  )
}
