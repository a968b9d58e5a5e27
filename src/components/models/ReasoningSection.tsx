/*
 * Offers the reasoning levels of the model in use and saves the one picked. The empty string
 * stands for Auto in the control and becomes null on its way to the store.
 */
import { NO_EFFORT_SENT, nearestLevel } from '../../../shared/models/effort.ts'
import { useEffortLevels } from '../../hooks/useEffortLevels.ts'
import { useT, useText } from '../../hooks/useT.ts'
import { uiStrings } from '../../i18n/dictionary.ts'
import { useAppStore } from '../../store/appStore.ts'
import { SegmentedControl } from '../ui/SegmentedControl.tsx'

/** How hard the model in use thinks. Not every model can be told. */
export function ReasoningSection() {
  const t = useT()
  const text = useText()
  const { provider, model, reasoning } = useAppStore((s) => s.settings.model)
  const { levels, note, source, param } = useEffortLevels(provider, model)
  // This return has to stay below the hooks, which must run in the same order at each render.
  if (levels.length === 0) return null
  // The saved level may not be one this model has, so the nearest is shown as picked; with none,
  // Auto is.
  const level = nearestLevel(levels, reasoning)
  const names = levels.map(({ name }) => name)
  return (
    <section className="model-reasoning">
      <h3 title={t('mp.reasoningHint')}>{t('mp.reasoning')}</h3>
      <SegmentedControl
        ariaLabel={t('mp.reasoning')}
        value={level?.name ?? ''}
        options={[
          { value: '', label: text({ en: 'Auto', ar: 'تلقائي' }) },
          ...levels.map((one) => {
            // A level without an entry in the dictionary is labelled with its own text.
            const key = `mp.reasoning.${one.name}`
            return { value: one.name, label: text(uiStrings.has(key) ? key : one) }
          }),
        ]}
        onChange={(name) => useAppStore.getState().setReasoning(name || null)}
      />
      <div className="hint">
        {level ? note && text(note) : text(NO_EFFORT_SENT)}
        <code dir="ltr">{[source, param, names.join(' / ')].join(' · ')}</code>
      </div>
    </section>
  )
}
