import { type EffortLevel, effortLevelsFor, normalizeEffortLevel } from '../../../../../shared/effort.ts'
import { isProviderId, PROVIDER_IDS, PROVIDER_PRESETS } from '../../../../../shared/providers.ts'
import { uiStrings } from '../../../../i18n/dictionary.ts'
import { useT, useText } from '../../../../i18n/hooks.ts'
import { useAppStore } from '../../../../store/appStore.ts'
import { SelectInput, TextInput } from '../../../ui/inputs.tsx'
import { NumberField } from '../../kit/NumberField.tsx'
import { Row, SettingCard } from '../../kit/rows.tsx'
import { selectModel } from './useProvider.ts'

/** The active model's parameters. What is left empty is up to the provider. */
export function ModelConfig() {
  const t = useT()
  const choice = useAppStore((s) => s.settings.model)
  const { provider, model, maxTokens, temperature } = choice
  return (
    <SettingCard title="settings.models.config">
      <Row k="settings.models.provider">
        {(label) => (
          <SelectInput
            aria-label={label}
            value={provider}
            onChange={({ target }) => isProviderId(target.value) && selectModel(target.value, model)}
          >
            {PROVIDER_IDS.map((id) => (
              <option key={id} value={id}>
                {PROVIDER_PRESETS[id].label}
              </option>
            ))}
          </SelectInput>
        )}
      </Row>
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
      <Row k="settings.models.reasoning">
        {(label) => (
          <SelectInput
            aria-label={label}
            value={normalizeEffortLevel(profile, reasoning)}
            onChange={(event) => choose(event.target.value)}
          >
            {profile.levels.map((level) => (
              <option key={level.name} value={level.name}>
                {nameOf(level)}
              </option>
            ))}
          </SelectInput>
        )}
      </Row>
      <p className="effort-note">
        {text(profile.note)}
        {!reasoning && (
          <span>
            {text({
              en: 'Provider default — no effort field sent yet',
              ar: 'افتراضي المزوّد — لم يُرسل حقل جهد بعد',
            })}
          </span>
        )}
      </p>
    </>
  )
}

/** Without a value, the member goes. */
function changeLimit(name: 'maxTokens' | 'temperature', value: number | undefined): void {
  const { settings, updateSettings } = useAppStore.getState()
  const { [name]: _, ...others } = settings.model
  updateSettings({ model: value === undefined ? others : { ...others, [name]: value } })
}
