/*
 * Shows the last review from the store: a header with its summary and a stamp, and below it the
 * findings, if there are any. The dock keeps no state of its own. Its button calls clearReview,
 * and once lastReview is empty the dock draws nothing.
 */
import { CircleCheck, X } from 'lucide-react'
import { useNumerals, useT } from '../../../hooks/useT.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { IconButton } from '../../ui/Button.tsx'
import { Stamp } from '../../ui/marks.tsx'
import { FindingLine } from '../cards/FindingLine.tsx'

/** What the last review has found, until the user puts it away. */
export function ReviewDock() {
  const t = useT()
  const digits = useNumerals()
  const review = useAppStore((s) => s.lastReview)
  const clearReview = useAppStore((s) => s.clearReview)
  // Has to stay below the hooks: React needs the same hooks in the same order on each render, with
  // a review or without.
  if (!review) return null
  const { findings, summary } = review
  // Decided by the number of findings alone, not by the summary. With none, the header still
  // shows, stamped as clean, and the list is left out.
  const isClean = findings.length === 0
  return (
    <section className="frame review-dock" data-clean={isClean} aria-label={t('chat.reviewTitle')}>
      <header className="review-head">
        <CircleCheck size={13} aria-hidden />
        <span className="tag">{t('chat.reviewTitle')}</span>
        <span className="fold-brief" dir="auto" title={summary}>
          {summary}
        </span>
        <Stamp tone={isClean ? 'ok' : 'acc'}>
          {isClean ? t('chat.reviewClean') : t('chat.review.findings', null, { n: digits(findings.length) })}
        </Stamp>
        <IconButton
          aria-label={t('chat.reviewDismiss')}
          title={t('chat.reviewDismiss')}
          onClick={clearReview}
        >
          <X size={13} aria-hidden />
        </IconButton>
      </header>
      {!isClean && (
        <ul className="review-list">
          {findings.map((finding, at) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a review that is done never changes
            <FindingLine key={at} finding={{ ...finding }} />
          ))}
        </ul>
      )}
    </section>
  )
}
