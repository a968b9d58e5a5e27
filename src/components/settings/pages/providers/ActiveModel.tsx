/*
 * Shows the provider and model in use, with stamps for the parameters that are set. It follows the
 * store, so a change made elsewhere in the settings appears here at once.
 */
import { nearestLevel } from '../../../../../shared/models/effort.ts'
import { PROVIDER_PRESETS } from '../../../../../shared/models/providers.ts'
import { useEffortLevels } from '../../../../hooks/useEffortLevels.ts'
import { useT, useText } from '../../../../hooks/useT.ts'
import { useAppStore } from '../../../../store/appStore.ts'
import { Stamp } from '../../../ui/marks.tsx'

/** Who answers now, and how. */
export function ActiveModel() {
  const t = useT()
  const text = useText()
  // The two numbers may be missing. They are tested by type further down, so a temperature of 0
  // still gets its stamp.
  const { provider, model, reasoning, maxTokens, temperature } = useAppStore((s) => s.settings.model)
  const { levels } = useEffortLevels(provider, model)
  // Without a nearest level this reads as automatic; a model without levels shows no stamp at all.
  const level = text(nearestLevel(levels, reasoning) ?? 'settings.models.auto')
  return (
    <section className="aurora-panel active-model" aria-live="polite">
      <Stamp tone="acc">{t('settings.models.active')}</Stamp>
      <strong>{PROVIDER_PRESETS[provider]?.label ?? provider}</strong>
      <code dir="ltr">{model}</code>
      <span className="active-model-how">
        {levels.length > 0 && <Stamp>{`${t('settings.models.reasoning')}: ${level}`}</Stamp>}
        {typeof maxTokens === 'number' && <Stamp>{`max ${maxTokens}`}</Stamp>}
        {typeof temperature === 'number' && <Stamp>{`temp ${temperature}`}</Stamp>}
      </span>
    </section>
  )
}
