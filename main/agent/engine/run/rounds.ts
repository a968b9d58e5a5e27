import { oneLine } from '../../../../shared/base/text.ts'
import { GOAL_MARKER } from '../../../../shared/run/goalMarker.ts'
import { isTyped } from '../../../../shared/run/rows.ts'
import { redactSecrets } from '../../../services/safety/redact.ts'
import { CONTINUE_MSG, goalReminderSuffix } from '../../prompts/engineTexts.ts'
import type { ProviderMessage } from '../../providers/types.ts'
import { agentLoop } from '../loop/agentLoop.ts'
import type { LoopResult } from '../loop/types.ts'
import { startRunJournal } from '../records/journal.ts'
import { maxContinueRounds } from '../runLimits.ts'
import { getSessionGoal } from '../session/goals.ts'
import { passContext } from './passContext.ts'
import type { Prepared } from './prepare.ts'
import { isAborted, type Run } from './run.ts'

/** Characters of a request that its journal keeps. */
const MAX_REQUEST = 400

/** Works until the model is through: a pass that has used up its turns is followed by another. */
export async function runRounds(run: Run, prepared: Prepared): Promise<{ pass: LoopResult; rounds: number }> {
  const limit = roundLimit(run)
  run.loopStartedAt = Date.now()
  run.journal = startRunJournal(run.params.sessionId, requestOf(run), run.workspace)

  let rounds = 0
  let pass = await runPass(run, prepared)
  while (rounds < limit && goesOn(run, pass)) {
    rounds++
    run.journal?.event({ type: 'continue', round: rounds })
    run.sink.notice('continue', {
      en: `\n\n[auto-continue · round ${rounds} — working through the remaining plan]\n`,
      ar: `يتابع الوكيل ما بقي من الخطة (الجولة ${rounds}).`,
    })
    pass = await runPass(run, { ...prepared, messages: [...pass.messages, continueMessage(run)] })
  }
  return { pass, rounds }
}

/** One pass of the user's conversation. Whoever wants another appends a message to those of the last. */
export async function runPass(run: Run, prepared: Prepared): Promise<LoopResult> {
  const pass = await agentLoop(run, { ...prepared, ctx: passContext(run) })
  run.lastText = pass.finalText.slice(0, 16_000)
  return pass
}

/** What the user has asked for, as the journal keeps it; else the kind of run. */
function requestOf({ params, typed }: Run): string {
  const sent = params.task === 'chat' ? (params.messages.findLast(isTyped)?.content ?? '') : ''
  return oneLine(redactSecrets(typed.get(sent) ?? sent), MAX_REQUEST) || params.task
}

function goesOn(run: Run, { maxedOut, aborted, finalText }: LoopResult): boolean {
  if (!maxedOut || aborted || isAborted(run) || run.params.task !== 'chat' || run.mode === 'plan')
    return false
  return !hasGoal(run) || !finalText.includes(GOAL_MARKER)
}

function continueMessage({ params }: Run): ProviderMessage {
  const { goal } = getSessionGoal(params.sessionId)
  return { role: 'user', text: CONTINUE_MSG + (goal === null ? '' : goalReminderSuffix(goal)) }
}

/** How many passes may follow the first. Only the user sets a limit; a low one is raised for runs that need more. */
function roundLimit(run: Run): number {
  if (!run.tuning.continueAuto) return 1
  const cap = maxContinueRounds() || run.tuning.maxContinueRounds
  if (cap === 0) return Number.POSITIVE_INFINITY
  const base = Math.min(200, cap)
  if (run.params.task === 'chat' && hasGoal(run)) return Math.max(base, 30)
  return run.mode === 'fullAccess' ? Math.max(base, 60) : base
}

const hasGoal = ({ params }: Run): boolean => getSessionGoal(params.sessionId).goal !== null
