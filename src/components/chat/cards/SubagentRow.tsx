/*
 * Shows the progress of a subagent, read from the JSON of its message, as an icon, a ring, a bar
 * and a figure. The counts come first: a finished row gets its check mark whether or not the
 * message is at work, and only an unfinished one turns or stands still by that.
 */
import { Check, LoaderCircle, Square } from 'lucide-react'
import { parseRecord } from '../../../../shared/base/parseRecord.ts'
import type { ChatMessage } from '../../../../shared/session.ts'
import { useIsAtWork } from '../hooks/useIsAtWork.ts'
import { ProgressRing } from '../parts/ProgressRing.tsx'

/** How far a subagent has come. */
export function SubagentRow({ msg }: { msg: ChatMessage }) {
  const isAtWork = useIsAtWork(msg)
  const card = parseRecord(msg.content) ?? {}
  const label = typeof card.label === 'string' ? card.label : 'subagent'
  const done = typeof card.done === 'number' ? card.done : 0
  const total = typeof card.total === 'number' ? card.total : 0
  // Without a total nothing is done: 0 of 0 would otherwise pass the comparison.
  const isDone = total > 0 && done >= total
  // 3 of 8 gives 38. More done than there is in total stays at 100, and a total of 0 is not
  // divided by.
  const percent = total > 0 ? Math.min(100, Math.round((done / total) * 100)) : 0
  return (
    <div role="status" className={isDone ? 'subagent-row is-done' : 'subagent-row'}>
      {isDone ? (
        <Check size={13} aria-hidden />
      ) : isAtWork ? (
        <LoaderCircle size={13} aria-hidden className="turning" />
      ) : (
        <Square size={11} aria-hidden />
      )}
      <ProgressRing done={done} total={total} />
      <span className="subagent-label" dir="auto" title={label}>
        {label}
      </span>
      <span className="bar" aria-hidden>
        <span style={{ inlineSize: `${Math.max(3, percent)}%` }} />
      </span>
      <span className="bar-figure" dir="ltr">
        {done}/{total}
      </span>
    </div>
  )
}
