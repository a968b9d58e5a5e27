/*
 * Draws the terminal page of the settings. The rows write their fields on their own, but the page
 * also reads the guard mode, the shell and the font size, because the notes and the sample line
 * beside the rows have to follow the current choice. Two tables turn a chosen value into the
 * translation key of its note.
 */
import { fields as f } from '../../../../shared/settings/fields.ts'
import { useField } from '../../../hooks/useField.ts'
import { useT } from '../../../hooks/useT.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { SettingNote } from '../../ui/settings.tsx'
import { ChoiceRow, SettingCard, SliderRow } from '../kit/rows.tsx'
import { Sample } from '../kit/Sample.tsx'
import { SettingsSection } from '../kit/SettingsSection.tsx'

/**
 * The keys have to match the values of the guard field, as the page looks a note up by the current
 * value without a fallback.
 */
const GUARD_NOTES = {
  on: 'settings.terminal.guard.on.hint',
  'warn-only': 'settings.terminal.guard.warn.hint',
  off: 'settings.terminal.guard.off.hint',
}

/**
 * The four shells from 'powershell' to 'wsl' share one note. A shell added to the field needs an
 * entry here too.
 */
const SHELL_NOTES = {
  default: 'settings.terminal.shell.defaultNote',
  bash: 'settings.terminal.shell.bashNote',
  powershell: 'settings.terminal.shell.winNote',
  pwsh: 'settings.terminal.shell.winNote',
  cmd: 'settings.terminal.shell.winNote',
  wsl: 'settings.terminal.shell.winNote',
}

export function TerminalSettings() {
  const t = useT()
  const [guard] = useField(f.terminalGuard)
  const [shell] = useField(f.shell)
  // Read from the store so that the sample line is redrawn at the new size when the setting
  // changes.
  const fontSize = useAppStore((s) => s.settings.terminalFontSize)
  return (
    <SettingsSection id="terminal">
      <SettingCard>
        <ChoiceRow
          of={f.terminalGuard}
          k="settings.terminal.guard.label"
          hint="settings.terminal.guard.hint"
          labels={{ on: 'security.mode.on', 'warn-only': 'security.mode.warnOnly', off: 'security.mode.off' }}
          careful={['off']}
        />
        <SettingNote>{t(GUARD_NOTES[guard])}</SettingNote>
      </SettingCard>
      <SettingCard>
        <SliderRow of={f.terminalFontSize} k="settings.termFontSize" unit="px" />
        <Sample size={fontSize}>
          <em>$ npm run dev -- --port 5173</em>
        </Sample>
      </SettingCard>
      <SettingCard>
        <ChoiceRow of={f.shell} k="settings.terminal.shell" />
        <SettingNote>
          {t(SHELL_NOTES[shell])} {t('settings.terminal.shell.newTermNote')}
        </SettingNote>
      </SettingCard>
      <SettingCard>
        <SliderRow of={f.scrollback} k="settings.terminal.scrollback" />
      </SettingCard>
    </SettingsSection>
  )
}
