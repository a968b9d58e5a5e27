import { useT } from '../../../hooks/useT.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { runVerdict, VERDICT_TEXTS } from '../verdict.ts'

/** What the gates of the run say, beside the change that they speak of. */
export function VerdictChip() {
  const t = useT()
  const verdict = useAppStore((s) => runVerdict(s.proof.gates))
  const isAsked = useAppStore((s) => s.diffView?.approvalRequestId !== undefined)
  // A change that is still to be allowed has no verdict yet, and need not say so.
  if (isAsked && verdict === 'unknown') return <span />
  return (
    <span className="diff-verdict" data-verdict={verdict} title={t('trust.label')}>
      {t(VERDICT_TEXTS[verdict])}
    </span>
  )
}
