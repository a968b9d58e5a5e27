/*
 * Turns the JSON text of a review into a card with a summary, a count and a list. The members are
 * checked one by one, so a content that yields no record gives the same card as a review without
 * findings. What a single finding holds is left for FindingLine to check.
 */
import { ShieldCheck } from 'lucide-react'
import { isRecord } from '../../../../shared/base/isRecord.ts'
import { parseRecord } from '../../../../shared/base/parseRecord.ts'
import { useNumerals, useT } from '../../../hooks/useT.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { Stamp } from '../../ui/marks.tsx'
import { FindingLine } from './FindingLine.tsx'

/** What a review of the changes has found. */
export function ReviewFindingsCard({ content }: { content: string }) {
  const t = useT()
  const digits = useNumerals()
  const isArabic = useAppStore((s) => s.settings.language) === 'ar'
  const card = parseRecord(content) ?? {}
  const summary = typeof card.summary === 'string' ? card.summary : ''
  // Entries that are no records are dropped before anything is counted, so the figure in the stamp
  // agrees with the rows below.
  const findings = Array.isArray(card.findings) ? card.findings.filter(isRecord) : []
  // Goes to t together with n. No findings at all have a text of their own and do not use this
  // one.
  const count = isArabic
    ? '{n:ملاحظة واحدة|ملاحظتان|# ملاحظات|# ملاحظة|# ملاحظة}'
    : '{n:# FINDING|# FINDINGS}'
  return (
    <section className="frame">
      <header className="review-head">
        <ShieldCheck size={13} aria-hidden />
        <span className="tag">{t('chat.reviewTitle')}</span>
        <span className="fold-brief" dir="auto" title={summary}>
          {summary}
        </span>
        <Stamp tone={findings.length === 0 ? 'ok' : 'default'}>
          {findings.length === 0
            ? t('mv.findings.none')
            : t('mv.findings.count', count, { n: digits(findings.length) })}
        </Stamp>
      </header>
      {findings.length > 0 && (
        <ul className="review-list">
          {findings.map((finding, at) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a written review never changes
            <FindingLine key={at} finding={finding} />
          ))}
        </ul>
      )}
    </section>
  )
}
