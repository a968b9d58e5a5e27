/*
 * Draws one line of a run's journal as a list item with its clock time, a coloured dot, a label
 * and, if there is one, a detail. What these say is decided by `eventLook`; the row itself only
 * marks the event that starts a run.
 */
import type { JournalLine } from '../../../../../shared/journal.ts'
import { useNumerals, useT } from '../../../../hooks/useT.ts'
import { formatClockTime } from '../../../../lib/format/timeOfDay.ts'
import { classes } from '../../../ui/classes.ts'
import { eventLook } from './stamp.ts'

/** One thing that a run has done. */
export function JournalEventRow({ event }: { event: JournalLine }) {
  const t = useT()
  const digits = useNumerals()
  const { tone, label, detail } = eventLook(event, t)
  return (
    <li className={classes('journal-event', event.type === 'run' && 'is-start')}>
      <time>{digits(formatClockTime(event.at))}</time>
      <i className={classes('dot', tone && `dot-${tone}`)} />
      <bdi>{label}</bdi>
      {detail && (
        <bdi className="journal-detail" title={detail}>
          {detail}
        </bdi>
      )}
    </li>
  )
}
