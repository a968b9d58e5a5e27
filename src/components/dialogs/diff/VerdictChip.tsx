import { useT } from '../../../i18n/hooks.ts'
import { runVerdict, VERDICT_TEXTS } from '../../../lib/diff/verdict.ts'
import { useAppStore } from '../../../store/appStore.ts'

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
