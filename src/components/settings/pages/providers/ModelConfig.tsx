import {
  type EffortLevel,
  effortLevelsFor,
  normalizeEffortLevel,
} from '../../../../../shared/models/effort.ts'
import { PROVIDER_IDS, PROVIDER_PRESETS } from '../../../../../shared/models/providers.ts'
import { useT, useText } from '../../../../hooks/useT.ts'
import { uiStrings } from '../../../../i18n/dictionary.ts'
import { useAppStore } from '../../../../store/appStore.ts'
import { TextInput } from '../../../ui/inputs.tsx'
import { SettingNote } from '../../../ui/settings.tsx'
import { NumberField } from '../../kit/NumberField.tsx'
import { Row, SelectRow, SettingCard } from '../../kit/rows.tsx'
import { selectModel } from './useProvider.ts'

/** The active model's parameters. What is left empty is up to the provider. */
export function ModelConfig() {
  const t = useT()
  const choice = useAppStore((s) => s.settings.model)
  const { provider, model, maxTokens, temperature } = choice
  return (
    <SettingCard title="settings.models.config">
      <SelectRow
        k="settings.models.provider"
        value={provider}
        options={PROVIDER_IDS.map((id) => ({ value: id, label: PROVIDER_PRESETS[id].label }))}
        onChange={(chosen) => selectModel(chosen, model)}
      />
      <Row k="settings.models.model">
        {(label) => (
          <TextInput
            dir="ltr"
            className="set-text mono"
            aria-label={label}
            placeholder="claude-sonnet-5.5"
            spellCheck={false}
            value={model}
            onChange={(event) => selectModel(provider, event.target.value.trim())}
          />
        )}
      </Row>
      <ReasoningRow />
      <Row k="settings.models.maxTokens">
        {(label) => (
          <NumberField
            value={maxTokens}
            {...{ label, min: 256, max: 64_000, step: 256 }}
            placeholder={t('settings.models.auto')}
            onChange={(value) => changeLimit('maxTokens', value)}
          />
        )}
      </Row>
      <Row k="settings.models.temperature">
        {(label) => (
          <NumberField
            value={temperature}
            {...{ label, min: 0, max: 1, step: 0.1 }}
            placeholder={t('settings.models.auto')}
            onChange={(value) => changeLimit('temperature', value)}
          />
        )}
      </Row>
    </SettingCard>
  )
}

/** The levels are those of the model. */
function ReasoningRow() {
  const text = useText()
  const { provider, model, reasoning } = useAppStore((s) => s.settings.model)
  const profile = effortLevelsFor(provider, model)
  const nameOf = (level: EffortLevel) => {
    const key = `settings.models.reasoning.${level.name}`
    return text(uiStrings.has(key) ? key : level)
  }
  const choose = (level: string) => {
    const { settings, updateSettings } = useAppStore.getState()
    updateSettings({ model: { ...settings.model, reasoning: level } })
  }
  return (
    <>
      <SelectRow
        k="settings.models.reasoning"
        value={normalizeEffortLevel(profile, reasoning)}
        options={profile.levels.map((level) => ({ value: level.name, label: nameOf(level) }))}
        onChange={choose}
      />
      <SettingNote>
        {text(profile.note)}
        {!reasoning && (
          <p>
            {text({
              en: 'Provider default — no effort field sent yet',
              ar: 'افتراضي المزوّد — لم يُرسل حقل جهد بعد',
            })}
          </p>
        )}
      </SettingNote>
    </>
  )
}

/** Without a value, the member goes. */
function changeLimit(name: 'maxTokens' | 'temperature', value: number | undefined): void {
  const { settings, updateSettings } = useAppStore.getState()
  const { [name]: _, ...others } = settings.model
  updateSettings({ model: value === undefined ? others : { ...others, [name]: value } })
}
