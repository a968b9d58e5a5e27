/*
 * Lays out the editor's settings as rows bound to their fields, so reading and writing happen in
 * the row components and this page keeps no state of its own.
 */
import { fields as f } from '../../../../shared/settings/fields.ts'
import { useField } from '../../../hooks/useField.ts'
import { ChoiceRow, SettingCard, SliderRow, SwitchRow } from '../kit/rows.tsx'
import { SettingsSection } from '../kit/SettingsSection.tsx'
import { REMARKS } from '../remarks.ts'
import { ShownSize } from '../ShownSize.tsx'

export function EditorSettings() {
  // Read here as well as in the slider's row, because `ShownSize` takes the plain value and has to
  // be drawn again when the size changes.
  const [size] = useField(f.codeSize)
  return (
    <SettingsSection id="editor">
      <SettingCard>
        <SwitchRow
          of={f.inlineSuggestions}
          k="settings.inlineSuggestions"
          remark={REMARKS.inlineSuggestions}
        />
      </SettingCard>
      <SettingCard title="settings.editor.chrome">
        <ChoiceRow of={f.wordWrap} k="settings.editor.wordWrap" />
        <ChoiceRow of={f.tabSize} k="settings.editor.tabSize" />
        <SliderRow of={f.codeSize} k="settings.editor.fontSize" unit="px" />
        <ShownSize of={size} />
        <SwitchRow of={f.minimap} k="settings.editor.minimap" />
        <SwitchRow of={f.indentGuides} k="settings.editor.indentGuides" />
      </SettingCard>
    </SettingsSection>
  )
}
