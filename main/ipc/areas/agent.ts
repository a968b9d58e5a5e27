/*
 * Maps the page's calls about sessions, subagents and journals onto the engine's functions.
 * Arguments are not trusted to have their declared types: texts go through textOf and numbers
 * through Number before the engine sees them. Nothing is kept here, so what a call changes lives
 * in the modules behind it. Some calls wrap the result in a record with ok, others hand it back
 * bare.
 */
import type { AGENT } from '../../../shared/bridge/agent.ts'
import type { QUIET } from '../../../shared/bridge/quiet.ts'
import type { UNLISTED } from '../../../shared/bridge/unlisted.ts'
import { recapOf } from '../../agent/engine/completion/recap.ts'
import { listJournals, readJournalForPage } from '../../agent/engine/records/journalReaders.ts'
import { clearSessionGoal, getSessionGoal, setSessionGoal } from '../../agent/engine/session/goals.ts'
import { setSessionTaskMode } from '../../agent/engine/session/modes.ts'
import { enqueueUserMessage, steer, withdrawUserMessage } from '../../agent/engine/session/queue.ts'
import { clearSubagents, getSubagent, listSubagents } from '../../agent/engine/subagents/ledger.ts'
import { retrySubagent } from '../../agent/engine/subagents/retry.ts'
import { listSlashCommands } from '../../services/slash.ts'
import type { Forwards } from '../forwards.ts'
import { textOf } from '../hub.ts'

/** What a session keeps between its runs, and what they have left behind. */
export const agent: Forwards<typeof AGENT & typeof QUIET & typeof UNLISTED> = {
  agentSteer: (sessionId, text) => ({ ok: true, n: steer(textOf(sessionId), textOf(text)) }),
  // The mode goes on as it came; the answer carries what setSessionTaskMode returned, which is
  // what the page should show.
  agentTaskMode: (sessionId, mode) => ({ ok: true, taskMode: setSessionTaskMode(textOf(sessionId), mode) }),
  // The same queue as queueSend below, but with the result as n in a record; the two shapes are
  // not interchangeable for their callers.
  agentQueueSend: (sessionId, text) => ({ ok: true, n: enqueueUserMessage(textOf(sessionId), textOf(text)) }),
  slashCommands: (workspace) => listSlashCommands(textOf(workspace)),
  queueSend: (sessionId, text) => enqueueUserMessage(textOf(sessionId), textOf(text)),
  queueRemove: (sessionId, text) => withdrawUserMessage(textOf(sessionId), textOf(text)),
  goalSet(sessionId, goal) {
    // The result is not looked at: ok means only that the call did not throw.
    setSessionGoal(textOf(sessionId), textOf(goal))
    return { ok: true }
  },
  goalClear(sessionId) {
    clearSessionGoal(textOf(sessionId))
    return { ok: true }
  },
  goalGet: (sessionId) => getSessionGoal(textOf(sessionId)),
  subagentsList: (workspace) => listSubagents(textOf(workspace)),
  subagentsGet: (id) => getSubagent(textOf(id)),
  subagentsRetry: (id) => retrySubagent(textOf(id)),
  subagentsClear: () => clearSubagents(),
  agentRecap: (sessionId) => recapOf(textOf(sessionId)),
  // Zero, a missing value and what is no number all become undefined, as if no limit had been
  // given: '20' gives 20, 'abc' gives NaN and so undefined. A negative number passes through.
  journalList: (limit) => listJournals(Number(limit) || undefined),
  journalRead: (file, maxLines) => readJournalForPage(textOf(file), Number(maxLines) || undefined),
}
