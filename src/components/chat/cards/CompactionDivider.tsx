import { parseRecord } from '../../../../shared/base/parseRecord.ts'
import { useNumerals, useT } from '../../../hooks/useT.ts'
import { useAppStore } from '../../../store/appStore.ts'

/** Where the engine has summed up what stands above. */
export function CompactionDivider({ content }: { content: string }) {
  const t = useT()
  const digits = useNumerals()
  const isArabic = useAppStore((s) => s.settings.language) === 'ar'
  // Whoever asks for it gets a line at once, when there are no figures yet.
  const { before, after } = parseRecord(content) ?? {}
  const hasFigures = typeof before === 'number' && typeof after === 'number'
  const name = isArabic ? 'ضغط السياق' : 'CTX compaction'
  const figures = isArabic ? ' {before}٪ ← {after}٪' : ' {before}% → {after}%'
  const percent = (value: unknown) => digits(Math.round(Number(value)))
  return (
    <div className="compaction" dir="ltr">
      {hasFigures
        ? t('mv.compaction', name + figures, { before: percent(before), after: percent(after) })
        : name}
    </div>
  )
}
