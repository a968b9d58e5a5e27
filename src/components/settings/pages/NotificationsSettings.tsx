/*
 * Switches for the notice at the end of a run and for closing to the tray, with a warning where
 * there is no tray.
 */
import { fields as f } from '../../../../shared/settings/fields.ts'
import { useLoad } from '../../../hooks/useLoad.ts'
import { ask } from '../../../store/bridge.ts'
import { SettingCard, SwitchRow } from '../kit/rows.tsx'
import { SettingsSection } from '../kit/SettingsSection.tsx'

const NO_TRAY = {
  en: 'This desktop shows no tray icons: closing ends VAVEDI.',
  ar: 'سطح المكتب هذا بلا شريط أيقونات: الإغلاق ينهي zurar.',
}

export function NotificationsSettings() {
  // The remark needs a plain `false`. While the answer is on its way, or if it fails, nothing is
  // claimed about the tray.
  const { data: program } = useLoad(() => ask('appMetrics'), [])
  return (
    <SettingsSection id="notifications">
      <SettingCard>
        <SwitchRow of={f.doneNotifications} k="settings.doneNotifications" />
        <SwitchRow
          of={f.closeToTray}
          k="settings.closeToTray"
          remark={program?.tray === false ? NO_TRAY : undefined}
        />
      </SettingCard>
    </SettingsSection>
  )
}
