/*
 * Draws one band of the transcript: a plain section for a message of the user, otherwise a
 * PhaseBand with label, times and rows. The memo around Band compares what its rows use one by
 * one, since the maps and sets it receives are rebuilt whenever the messages change.
 */
import { memo } from 'react'
import type { ChatMessage } from '../../../../shared/session.ts'
import { useT } from '../../../hooks/useT.ts'
import type { RunPhase } from '../../../lib/run/phases.ts'
import { AgentTeamCard } from '../team/AgentTeamCard.tsx'
import { MessageRow } from '../transcript/MessageRow.tsx'
import type { BandRows } from '../transcript/rowsOnShow.ts'
import { PhaseBand } from './PhaseBand.tsx'

const LABELS: Record<RunPhase, string> = {
  think: 'chat.phaseThink',
  work: 'chat.phaseWork',
  build: 'chat.phaseBuild',
  run: 'chat.phaseRun',
  prove: 'chat.phaseProve',
}

interface TranscriptBandProps {
  band: BandRows
  /** The run is in it now. */
  live: boolean
  /**
   * Results by the id of the call they answer.
   */
  results: ReadonlyMap<string, ChatMessage>
  starts: ReadonlySet<string>
  retryable: string | undefined
  onRetry: () => void
}

/** Of hundreds of bands, a streamed word changes the last one alone. */
export const TranscriptBand = memo(Band, (before, now) => {
  // Rows are compared by identity, so a message must be replaced, not changed in place, to be
  // redrawn. Whatever else Band comes to draw from its props needs a test here. `onRetry` has
  // none, so a band may go on holding an earlier function.
  const [old, rows] = [before.band.rows, now.band.rows]
  return (
    before.live === now.live &&
    before.band.endAt === now.band.endAt &&
    old.length === rows.length &&
    rows.every(
      (row, at) =>
        row === old[at] &&
        before.results.get(row.toolCallId ?? '') === now.results.get(row.toolCallId ?? '') &&
        before.starts.has(row.id) === now.starts.has(row.id) &&
        (before.retryable === row.id) === (now.retryable === row.id),
    )
  )
})

const isTask = (row: ChatMessage) => row.kind === 'tool_call' && row.toolName === 'task'

function Band({ band, live, results, starts, retryable, onRetry }: TranscriptBandProps) {
  const t = useT()
  const { phase, user, rows, startAt, endAt } = band
  // Delegated work is one card, where the first of it was delegated.
  const tasks = rows.filter(isTask)
  // For the rows task, edit, task the card stands first and holds both tasks, and the second task
  // draws nothing. The count in the band's head still says 3.
  const items = rows.map((row) => {
    // Must come before the next test, which is also true for the first task and would drop the
    // card.
    if (row === tasks[0]) return <AgentTeamCard key={row.id} tasks={tasks} resultById={results} />
    if (isTask(row)) return null
    return (
      <MessageRow
        key={row.id}
        msg={row}
        result={results.get(row.toolCallId ?? '')}
        canRetry={row.id === retryable}
        onRetry={onRetry}
        turnStart={starts.has(row.id)}
      />
    )
  })
  if (user) return <section className="user-band">{items}</section>
  return (
    <PhaseBand
      phase={phase}
      live={live}
      label={t(LABELS[phase])}
      count={rows.length}
      startAt={startAt}
      endAt={endAt}
    >
      {items}
    </PhaseBand>
  )
}
