/*
 * Gathers the general preferences: language, theme, density, zoom, numerals, mode, checkpoints and
 * recent folders. Most rows are bound to a settings field or are components that look after
 * themselves. The one action handled here arms the introduction again and leaves the settings.
 */
import { Compass } from 'lucide-react'
import { fields as f } from '../../../../shared/settings/fields.ts'
import { useT } from '../../../hooks/useT.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { ActionRow, ChoiceRow, SettingCard, SliderRow, SwitchRow } from '../kit/rows.tsx'
import { SettingsSection } from '../kit/SettingsSection.tsx'
import { LanguageRow } from '../LanguageRow.tsx'
import { ModeCards } from '../ModeCards.tsx'
import { RecentPaths } from '../RecentPaths.tsx'
import { ThemeCards } from '../ThemeCards.tsx'

export function GeneralSettings() {
  const t = useT()
  // The tour is not started directly. Clearing `onboardingDone` marks it as not yet seen, the
  // notice says that it is armed, and closing the settings brings the user back to the program.
  // The store is read at the click, so this page does not subscribe to it.
  const showTour = () => {
    const { updateSettings, notify, setSettings } = useAppStore.getState()
    updateSettings({ onboardingDone: false })
    notify(t('settings.general.onboarding.armed'))
    setSettings(false)
  }
  return (
    <SettingsSection id="general">
      <SettingCard>
        <LanguageRow />
      </SettingCard>
      <SettingCard title="settings.theme">
        <ThemeCards picture="swatches" />
      </SettingCard>
      <SettingCard title={`${t('set.ui.density')} · ${t('set.ui.zoom')}`}>
        <SliderRow of={f.interfaceZoom} k="set.ui.zoom" unit="×" onRelease />
        <ChoiceRow of={f.density} k="set.ui.density" hint="settings.appearance.compact.hint" />
        <ChoiceRow
          of={f.numerals}
          k="set.ui.numerals"
          hint={`${t('set.ui.numerals.arabic')} / ${t('set.ui.numerals.western')}`}
        />
      </SettingCard>
      <SettingCard title="settings.mode">
        <ModeCards />
        <SwitchRow of={f.checkpoints} k="settings.checkpoints" />
      </SettingCard>
      <SettingCard>
        <ActionRow
          k="settings.general.onboarding"
          icon={<Compass size={14} aria-hidden />}
          action="settings.general.onboarding.run"
          onClick={showTour}
        />
      </SettingCard>
      <SettingCard title="settings.general.recent">
        <RecentPaths />
      </SettingCard>
    </SettingsSection>
  )
}
