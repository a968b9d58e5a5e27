/*
 * Draws up to three counters from the store: subagents, tasks and waiting messages. Each is left
 * out while it has nothing to count, so an idle bar shows none. Only the subagents' counter can be
 * clicked.
 */
import { useViewOpener } from '../../../hooks/surfaces.ts'
import { useNumerals, useT } from '../../../hooks/useT.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { StatusChip } from './StatusChip.tsx'

/** How far subagents and tasks are, and how many messages wait. */
export function ProgressStamps() {
  const t = useT()
  const digits = useNumerals()
  // Object.values stays outside the selector because it makes a new array each time, which the
  // store's hook would take for a change at every read.
  const subagents = Object.values(useAppStore((s) => s.subagentProgress))
  const todos = useAppStore((s) => s.todos)
  const queued = useAppStore((s) => s.queuedCount)
  const openSubagents = useViewOpener()('subagents')
  // A subagent whose total is still 0 is not finished but does count in the sum: 0 of 0 beside 3
  // of 3 reads "1/2".
  const finished = subagents.filter(({ done, total }) => total > 0 && done >= total).length
  // Two of three completed give "2/3" and a bar of 67%. The bar is drawn only when there are
  // tasks, so the division never meets zero.
  const completed = todos.filter((todo) => todo.status === 'completed').length
  return (
    <>
      {subagents.length > 0 && (
        <StatusChip className="sb-stamp" title={t('rail.subagents')} onClick={openSubagents}>
          SUBAGENTS <bdi dir="ltr">{`${finished}/${subagents.length}`}</bdi>
        </StatusChip>
      )}
      {todos.length > 0 && (
        <StatusChip className="sb-stamp" title={t('sb.tasks.tip', null, { d: completed, t: todos.length })}>
          TASKS <bdi dir="ltr">{digits(`${completed}/${todos.length}`)}</bdi>
          <i className="sb-bar">
            <i style={{ width: `${Math.round((completed / todos.length) * 100)}%` }} />
          </i>
        </StatusChip>
      )}
      {queued > 0 && (
        <StatusChip className="sb-stamp" tone="acc" title={t('chat.queuedHint')}>
          QUEUE {queued}
        </StatusChip>
      )}
    </>
  )
}
