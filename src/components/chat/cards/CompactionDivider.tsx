import { parseRecord } from '../../../../shared/base/parseRecord.ts'
import { useNumerals, useT } from '../../../hooks/useT.ts'
import { useAppStore } from '../../../store/appStore.ts'

/** Where the engine has summed up what stands above. */
export function CompactionDivider({ content }: { content: string }) {
  const t = useT()
  const digits = useNumerals()
  const isArabic = useAppStore((s) => s.settings.language) === 'ar'
  const card = parseRecord(content) ?? {}
  const percent = (value: unknown) => (typeof value === 'number' ? digits(Math.round(value)) : '—')
  const text = isArabic ? 'ضغط السياق {before}٪ ← {after}٪' : 'CTX compaction {before}% → {after}%'
  return (
    <div className="compaction" dir="ltr">
      {t('mv.compaction', text, { before: percent(card.before), after: percent(card.after) })}
    </div>
  )
}
