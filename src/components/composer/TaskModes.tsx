/*
 * Lets the user pick the task mode, which lives in the store. Each entry of TASK_MODES becomes a
 * segment with an icon, a check mark and a name, and a choice goes straight to setTaskMode.
 */
import { Bug, Check, Hammer, type LucideIcon, Map as MapIcon, ScanEye } from 'lucide-react'
import { TASK_MODES, type TaskMode } from '../../../shared/run/vocabulary.ts'
import { useT } from '../../hooks/useT.ts'
import { useAppStore } from '../../store/appStore.ts'
import { SegmentedControl } from '../ui/SegmentedControl.tsx'

/**
 * The Record type makes the compiler ask for an icon as soon as TaskMode gains a member. The icon
 * Map is imported as MapIcon so that it does not hide the built-in Map.
 */
const ICONS: Record<TaskMode, LucideIcon> = { build: Hammer, plan: MapIcon, debug: Bug, review: ScanEye }

/** How the agent goes about the next task. In a narrow column the icons stand for the words. */
export function TaskModes() {
  const t = useT()
  const current = useAppStore((s) => s.taskMode)
  const setTaskMode = useAppStore((s) => s.setTaskMode)
  const segments = TASK_MODES.map((mode) => {
    const Icon = ICONS[mode]
    // The mode is part of the key, so a new mode needs a text here and another under the same key
    // with ".desc".
    const name = t(`comp.mode.${mode}`)
    return {
      value: mode,
      name,
      title: t(`comp.mode.${mode}.desc`),
      label: (
        <span className="task-mode">
          <Icon size={14} aria-hidden />
          <Check size={11} strokeWidth={2.6} aria-hidden />
          <span>{name}</span>
        </span>
      ),
    }
  })
  return (
    <SegmentedControl
      ariaLabel={t('comp.taskMode')}
      value={current}
      options={segments}
      onChange={setTaskMode}
    />
  )
}
