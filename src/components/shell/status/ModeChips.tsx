/*
 * Draws two chips, one for the task and one for the permission mode, and a click on either moves
 * it to the next value. The values come from the store, the order from the shared lists, and the
 * new value goes back through a store action.
 */
import { PERMISSION_MODES, TASK_MODES } from '../../../../shared/run/vocabulary.ts'
import { useT } from '../../../hooks/useT.ts'
import { nextInCycle } from '../../../lib/cycle.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { PERMISSION_MODE_ICONS } from '../modes.ts'
import { StatusChip } from './StatusChip.tsx'

/** What the agent is to do, and how much it may. */
export function ModeChips() {
  const t = useT()
  const task = useAppStore((s) => s.taskMode)
  const permission = useAppStore((s) => s.settings.permissionMode)
  const setMode = useAppStore((s) => s.setMode)
  const setTaskMode = useAppStore((s) => s.setTaskMode)
  // A stored mode missing from the table would give no icon; the chip is then drawn without one,
  // and its label has the mode's own name to fall back on.
  const Icon = PERMISSION_MODE_ICONS[permission]
  return (
    <>
      <StatusChip
        className="sb-stamp"
        title={t(`comp.mode.${task}.desc`)}
        onClick={() => setTaskMode(nextInCycle(TASK_MODES, task))}
      >
        {t(`comp.mode.${task}`)}
      </StatusChip>
      <StatusChip
        icon={Icon && <Icon size={13} aria-hidden />}
        title={t(`tb.mode.${permission}.desc`)}
        onClick={() => setMode(nextInCycle(PERMISSION_MODES, permission))}
      >
        {t(`tb.mode.${permission}`, permission)}
      </StatusChip>
    </>
  )
}
