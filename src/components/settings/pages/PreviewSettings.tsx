/*
 * Draws the settings page for the preview. The rows get a field descriptor and a translation key
 * but no value or change handler, so the page never handles a single setting itself. Its own logic
 * is the reset, which writes the default group to the store and then shows a notice in the current
 * language.
 */
import { fields as f, PREVIEW_DEFAULTS } from '../../../../shared/settings/fields.ts'
import { useT } from '../../../hooks/useT.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { SettingNote } from '../../ui/settings.tsx'
import { SettingCard, SliderRow, SwitchRow, TextRow } from '../kit/rows.tsx'
import { SettingsSection } from '../kit/SettingsSection.tsx'

export function PreviewSettings() {
  const t = useT()
  // Taken from the store without subscribing: changes to the settings don't redraw this component
  // through this line.
  const { updateSettings, notify } = useAppStore.getState()
  const reset = () => {
    // The patch names the preview group alone, so the other groups are not part of this reset.
    updateSettings({ preview: PREVIEW_DEFAULTS })
    notify(t('settings.saved'))
  }
  return (
    <SettingsSection id="preview" onReset={reset}>
      <SettingCard title="settings.preview.behaviour">
        <SwitchRow of={f.autoDetect} k="settings.preview.autoDetect" />
        <SwitchRow of={f.autoRefresh} k="settings.preview.autoRefresh" />
        <SwitchRow of={f.deviceFrame} k="settings.preview.deviceFrame" />
        <SwitchRow of={f.previewConsole} k="settings.preview.console" />
      </SettingCard>
      <SettingCard title="settings.preview.runtime">
        <TextRow
          of={f.customCommand}
          k="settings.preview.customCommand"
          placeholder="go run ./cmd/server"
          mono
        />
        <SettingNote>{t('settings.preview.runtimesHint')}</SettingNote>
      </SettingCard>
      <SettingCard>
        <SliderRow of={f.previewZoom} k="settings.preview.zoom" unit="%" />
      </SettingCard>
    </SettingsSection>
  )
}
