import { leaveSession } from '../run/leaveSession.ts'
import type { Run } from '../run/run.ts'
import { enqueueSystemNote } from '../session/queue.ts'
import { backgroundSubagentCount, detach } from './atWork.ts'
import { type Assignment, runSubagent } from './inline.ts'

const MAX_AT_WORK = 64

const LIMIT_REACHED = `BACKGROUND_LIMIT: ${MAX_AT_WORK} background agents are already running in this session (a runaway-protection ceiling, not a normal limit). Wait for one to finish, or start a new session.`

/** Starts a subagent whose answer comes as a message, to this run or to the session's next. */
export function runSubagentBackground(run: Run, assignment: Assignment): void {
  const { sessionId } = run.params
  if (backgroundSubagentCount(sessionId) >= MAX_AT_WORK) {
    deliver(run, assignment, LIMIT_REACHED)
    return
  }
  run.gates.holders++
  detach(sessionId, async (signal) => {
    try {
      deliver(run, assignment, await runSubagent(run, assignment, { signal }))
    } finally {
      run.gates.holders--
      if (run.end.turnEnded) leaveSession(run)
    }
  })
}

const SUMMARY_CHARS = 400

function deliver({ params, io }: Run, { description: label }: Assignment, answer: string): void {
  enqueueSystemNote(params.sessionId, `background_done — ${label}: ${answer}`)
  try {
    // Past the run's own sink, which closes with the run.
    io.send({ type: 'background_done', label, summary: answer.slice(-SUMMARY_CHARS) })
  } catch {
    // Whoever started the run no longer listens. The model has its note.
  }
}
