import { useT } from '../../../hooks/useT.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { runVerdict, VERDICT_TEXTS } from '../verdict.ts'

/** What the gates of the run say, beside the change that they speak of. */
export function VerdictChip() {
  const t = useT()
  const verdict = useAppStore((s) => runVerdict(s.proof.gates))
  return (
    <span className="diff-verdict" data-verdict={verdict} title={t('trust.label')}>
      {t(VERDICT_TEXTS[verdict])}
    </span>
  )
}
