/*
 * Shows the findings of the last review kept in the store, together with a spinner while a review
 * runs. Since a model wrote them, they pass through mapReviewFindings first, which turns loose
 * data into rows that can be drawn. The result has three cases: null when there is no review, an
 * empty list when nothing was found, and otherwise the findings. Closing clears the review in the
 * store.
 */
import { X } from 'lucide-react'
import { isRecord } from '../../../shared/base/isRecord.ts'
import { useT } from '../../hooks/useT.ts'
import { useAppStore } from '../../store/appStore.ts'
import { IconButton } from '../ui/Button.tsx'
import { SectionTitle } from '../ui/marks.tsx'
import { Spinner } from '../ui/Spinner.tsx'

/**
 * A model may write a list of any length; what comes after the twentieth finding is not drawn.
 */
const SHOWN = 20

/** What a model has found in the changes, until the user puts it away. */
export function ReviewFindings({ isRunning }: { isRunning: boolean }) {
  const t = useT()
  const findings = mapReviewFindings(useAppStore((s) => s.lastReview)?.findings)
  const clearReview = useAppStore((s) => s.clearReview)
  // A running review shows the section even before there are findings, and earlier ones stay in
  // view beside the spinner.
  if (!isRunning && !findings) return null
  return (
    <section aria-label={t('git.review.title')} className="git-section">
      <SectionTitle no="00" title={t('git.review.title')}>
        {isRunning && <Spinner />}
        {findings && findings.length > 0 && (
          <IconButton aria-label={t('common.close')} title={t('common.close')} onClick={clearReview}>
            <X size={14} aria-hidden />
          </IconButton>
        )}
      </SectionTitle>
      {findings?.length === 0 && !isRunning && <p className="git-clean">{t('git.review.clean')}</p>}
      <ul>
        {findings?.slice(0, SHOWN).map(({ severity, file, note }, at) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a review that is done never changes
          <li key={at} className="git-finding">
            <span className="tag" data-severity={severity} dir="ltr">
              {severity}
            </span>
            {file && (
              <code dir="ltr" title={file}>
                {file}
              </code>
            )}
            <p dir="auto">{note}</p>
          </li>
        ))}
      </ul>
    </section>
  )
}

/**
 * Translates the model's words into the levels used for display. A word that is not here, such as
 * "blocker", becomes "info".
 */
const SEVERITIES = { critical: 'high', major: 'medium', minor: 'low' } as const

/**
 * File and note are empty when the model gave something other than text. An empty file leaves its
 * element out of the row.
 */
interface Finding {
  severity: 'high' | 'medium' | 'low' | 'info'
  file: string
  note: string
}

/** A model has written them: what is no list is no review. */
export function mapReviewFindings(findings: unknown): Finding[] | null {
  // Null and an empty list must stay apart, as the empty one is reported as a clean review.
  // Entries that are no records are dropped: from { severity: 'major', file: 3, note: 'x' } and
  // 'oops', one finding remains, medium, with no file and the note "x".
  if (!Array.isArray(findings)) return null
  const text = (value: unknown) => (typeof value === 'string' ? value : '')
  return findings.filter(isRecord).map(({ severity, file, note }) => ({
    severity: SEVERITIES[severity as keyof typeof SEVERITIES] ?? 'info',
    file: text(file),
    note: text(note),
  }))
}
