/*
 * Offers every permission mode as an icon segment and hands the pick to the store, which also
 * supplies the selected value; nothing is kept here.
 */
import { PERMISSION_MODES } from '../../../../shared/run/vocabulary.ts'
import { useT } from '../../../hooks/useT.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { SegmentedControl } from '../../ui/SegmentedControl.tsx'
import { PERMISSION_MODE_ICONS } from '../modes.ts'

/** How much the agent may do without asking. */
export function ModeSwitch() {
  const t = useT()
  const current = useAppStore((s) => s.settings.permissionMode)
  const setMode = useAppStore((s) => s.setMode)
  const segments = PERMISSION_MODES.map((mode) => {
    const Icon = PERMISSION_MODE_ICONS[mode]
    // The keys are built from the mode, so a new mode needs a name, a `.desc` text and an icon.
    const name = t(`tb.mode.${mode}`)
    const title = `${name} — ${t(`tb.mode.${mode}.desc`)}`
    return { value: mode, label: <Icon size={14} aria-hidden />, name, title }
  })
  return (
    <SegmentedControl
      ariaLabel={t('settings.permissions')}
      value={current}
      options={segments}
      onChange={setMode}
    />
  )
}
