import { fields as f } from '../../../../shared/settings/fields.ts'
import { SettingCard, SwitchRow } from '../kit/rows.tsx'
import { SettingsSection } from '../kit/SettingsSection.tsx'

export const NotificationsSettings = () => (
  <SettingsSection id="notifications">
    <SettingCard>
      <SwitchRow of={f.doneNotifications} k="settings.doneNotifications" />
      <SwitchRow of={f.closeToTray} k="settings.closeToTray" />
    </SettingCard>
  </SettingsSection>
)
