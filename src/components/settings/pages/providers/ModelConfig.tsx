/*
 * Edits the provider, model, reasoning level and two numeric limits of the active model. The
 * fields read `settings.model` from the store and write back on each change, so there is no draft
 * and no save step. A new provider or model goes through `selectModel`, the level through
 * `setReasoning`, and the two numbers through `change`.
 */
import { type EffortLevel, NO_EFFORT_SENT, nearestLevel } from '../../../../../shared/models/effort.ts'
import { chosenOf } from '../../../../../shared/models/offered.ts'
import { PROVIDER_IDS, PROVIDER_PRESETS, type ProviderId } from '../../../../../shared/models/providers.ts'
import { useEffortLevels } from '../../../../hooks/useEffortLevels.ts'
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
  // `maxTokens` and `temperature` are undefined when not set, and their fields then show the
  // placeholder for automatic.
  const { provider, model, maxTokens, temperature } = choice
  return (
    <SettingCard title="settings.models.config">
      <SelectRow
        k="settings.models.provider"
        value={provider}
        options={PROVIDER_IDS.map((id) => ({ value: id, label: PROVIDER_PRESETS[id].label }))}
        onChange={selectProvider}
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
            onChange={(value) => change('maxTokens', value)}
          />
        )}
      </Row>
      <Row k="settings.models.temperature">
        {(label) => (
          <NumberField
            value={temperature}
            {...{ label, min: 0, max: 1, step: 0.1 }}
            placeholder={t('settings.models.auto')}
            onChange={(value) => change('temperature', value)}
          />
        )}
      </Row>
    </SettingCard>
  )
}

/** The model of another provider means nothing to this one. Where none of its own is known, the field waits for it. */
function selectProvider(provider: ProviderId): void {
  // A provider that was never set up may have no entry; the empty object then leaves `lastModels`
  // undefined.
  const { lastModels } = useAppStore.getState().settings.providers[provider] ?? {}
  selectModel(provider, chosenOf(provider, lastModels) ?? '')
}

/** The levels are those of the model. One chosen for another model stands for the nearest that this one has. */
function ReasoningRow() {
  const text = useText()
  const { provider, model, reasoning } = useAppStore((s) => s.settings.model)
  const { levels, note } = useEffortLevels(provider, model)
  // Has to stay below the hooks, which must run in the same order on each render. The note goes
  // together with the row.
  if (levels.length === 0) return null
  const nameOf = (level: EffortLevel) => {
    // A level named `high` is looked up as `settings.models.reasoning.high`. If the dictionary
    // lacks that key, the level itself is passed to `text`, as it carries its own wording.
    const key = `settings.models.reasoning.${level.name}`
    return text(uiStrings.has(key) ? key : level)
  }
  // This only affects what is shown: the stored choice stays until the user picks another. No
  // level selects the empty option, and picking that option stores null.
  const level = nearestLevel(levels, reasoning)
  return (
    <>
      <SelectRow
        k="settings.models.reasoning"
        value={level?.name ?? ''}
        options={[
          { value: '', label: text('settings.models.auto') },
          ...levels.map((one) => ({ value: one.name, label: nameOf(one) })),
        ]}
        onChange={(name) => useAppStore.getState().setReasoning(name || null)}
      />
      <SettingNote>
        {note && text(note)}
        {!level && <p>{text(NO_EFFORT_SENT)}</p>}
      </SettingNote>
    </>
  )
}

/** Without a value, the member goes. */
function change(name: 'maxTokens' | 'temperature', value: number | undefined): void {
  const { settings, updateSettings } = useAppStore.getState()
  // Takes the named member out of a copy, leaving the store's object untouched. Clearing the
  // temperature of { provider, model, temperature: 0.2 } leaves { provider, model }.
  const { [name]: _, ...others } = settings.model
  // Compared with undefined and not tested for truth, so a temperature of 0 is kept.
  updateSettings({ model: value === undefined ? others : { ...others, [name]: value } })
}
