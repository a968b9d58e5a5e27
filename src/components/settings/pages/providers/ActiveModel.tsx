import { effortLevelsFor, normalizeEffortLevel } from '../../../../../shared/models/effort.ts'
import { PROVIDER_PRESETS } from '../../../../../shared/models/providers.ts'
import { useT } from '../../../../hooks/useT.ts'
import { useAppStore } from '../../../../store/appStore.ts'
import { Stamp } from '../../../ui/marks.tsx'

/** Who answers now, and how. */
export function ActiveModel() {
  const t = useT()
  const { provider, model, reasoning, maxTokens, temperature } = useAppStore((s) => s.settings.model)
  const level = normalizeEffortLevel(effortLevelsFor(provider, model), reasoning)
  return (
    <section className="aurora-panel active-model" aria-live="polite">
      <Stamp tone="acc">{t('settings.models.active')}</Stamp>
      <strong>{PROVIDER_PRESETS[provider]?.label ?? provider}</strong>
      <code dir="ltr">{model}</code>
      <span className="active-model-how">
        <Stamp>{`${t('settings.models.reasoning')}: ${level}`}</Stamp>
        {typeof maxTokens === 'number' && <Stamp>{`max ${maxTokens}`}</Stamp>}
        {typeof temperature === 'number' && <Stamp>{`temp ${temperature}`}</Stamp>}
      </span>
    </section>
  )
}
