import { originalTaskText } from '../context/originalTask.ts'
import { renderPins } from '../context/pins.ts'
import type { Run } from '../run/run.ts'
import { getSessionGoal } from '../session/goals.ts'
import { getSessionTaskMode } from '../session/modes.ts'
import { getApprovedPlan } from '../session/plans.ts'
import type { Loop } from './loopState.ts'

/** What a folded conversation begins with: all that no summary may lose, and the summary. */
export const firstMessage = (run: Run, loop: Loop): string =>
  PARTS.map((part) => part(run, loop))
    .filter(Boolean)
    .join('\n\n')

/** In their order. A silent pass has a task of its own, from which those of the session would lead it astray. */
const PARTS: readonly ((run: Run, loop: Loop) => string)[] = [
  (run, { options }) => (options.silent ? renderPins(run.params.sessionId) : pinnedContext(run)),
  originalTask,
  (run, { options }) => (options.silent ? '' : run.gates.continuity.preamble()),
  (_, { summary }) =>
    `[Conversation auto-compacted: older context summarized below in a structured form. The most recent messages follow verbatim — resume the task from here.]\n\n${summary}`,
]

/** What the session has settled; empty when that is nothing. */
function pinnedContext({ params: { sessionId } }: Run): string {
  const { goal } = getSessionGoal(sessionId)
  const steps = getApprovedPlan(sessionId)?.steps.map((step, index) => `${index + 1}. ${step}`)
  const taskMode = getSessionTaskMode(sessionId)
  return [
    goal && `[ACTIVE GOAL — must not be lost] ${goal}`,
    steps && ['[APPROVED PLAN — still authoritative]', ...steps].join('\n'),
    taskMode !== 'build' && `[TASK MODE] ${taskMode}`,
    renderPins(sessionId),
  ]
    .filter(Boolean)
    .join('\n\n')
}

function originalTask({ params, gates }: Run, { options }: Loop): string {
  const task = originalTaskText(options.silent ? [] : params.messages, options.messages)
  if (!options.silent) gates.continuity.setOriginalTask(task)
  return task && `[ORIGINAL TASK — still authoritative]\n${task}`
}
