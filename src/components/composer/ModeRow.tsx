/*
 * Draws the row with the task modes and the worktree chip, followed by tags for a pending steer
 * and for queued messages.
 */
import { useNumerals, useT } from '../../hooks/useT.ts'
import { useAppStore } from '../../store/appStore.ts'
import { TaskModes } from './TaskModes.tsx'
import { WorktreeChip } from './worktree/WorktreeChip.tsx'

/** How and where the agent works, and at the far end what waits for it. */
export function ModeRow() {
  const t = useT()
  const digits = useNumerals()
  const steerPending = useAppStore((s) => s.steerPending)
  // Outside a run the count is taken as 0, whatever the store still holds, so the tag goes away
  // when the run ends.
  const queued = useAppStore((s) => (s.running ? s.queuedCount : 0))
  return (
    <div className="composer-modes">
      <TaskModes />
      <WorktreeChip />
      <span className="composer-waiting">
        {steerPending && <span className="tag">{t('chat.steerPending')}</span>}
        {queued > 0 && (
          <span className="tag" title={t('chat.queuedHint')}>
            QUEUED {digits(queued)}
          </span>
        )}
      </span>
    </div>
  )
}
