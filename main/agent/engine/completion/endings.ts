import { stripGoalMarker } from '../../../../shared/run/goalMarker.ts'
import { localize } from '../../../../shared/run/vocabulary.ts'
import { logLine } from '../../../services/log/log.ts'
import { notifyAbsent } from '../../../services/notifications.ts'
import { clearRunGates } from '../../gates/runGates.ts'
import { briefErr } from '../errors.ts'
import { startEndHooks } from '../hooks/lifecycle.ts'
import type { LoopResult } from '../loop/types.ts'
import { leaveSession } from '../run/leaveSession.ts'
import { isAborted, type Run } from '../run/run.ts'
import { tellFailure } from '../run/tellFailure.ts'
import { emitGoalProgress } from '../session/goals.ts'
import { meetGoal, planDraft, savePlan, sendFinalEvents, sendPlan } from './answerEvents.ts'
import { startLearners, stayForgotten } from './learners/index.ts'
import type { ReportRequest } from './reportWording.ts'
import { emitTaskReport, sendTurnEnd } from './sendReport.ts'
import { endRequest } from './taskReport.ts'

/*
 * Whatever becomes of a run, it ends with one report and then one `turn_end`. Each of these functions leads there; the
 * last of them makes sure of it.
 */

/** Ends a run whose passes are through. Nothing here waits: whatever comes later must find the sink closed. */
export function completeRun(run: Run, pass: LoopResult, rounds: number): void {
  finishTrace(run, pass)
  clearRunGates(run.gates)
  const { finalText, stopReason } = pass
  if (pass.aborted || isAborted(run)) {
    endAborted(run, { finalText, stopReason })
    return
  }

  meetGoal(run, finalText)
  const answer = stripGoalMarker(finalText).trim()
  sendPlan(run, planDraft(run, answer))
  savePlan(run, answer)
  sendFinalEvents(run, pass, rounds)
  callAfterLongRun(run)
  emitGoalProgress(run.params.sessionId, (event) => run.sink.emit(event))
  emitTaskReport(run, endRequest(run, pass, answer))
  startEndHooks(run, stopReason)
  sendTurnEnd(run)
  startLearners('run', run, pass)
}

/** Whoever has waited this long is likely to have gone elsewhere. */
function callAfterLongRun({ params, loopStartedAt }: Run): void {
  const minutes = (Date.now() - loopStartedAt) / 60_000
  if (params.task !== 'chat' || minutes <= 8) return
  void notifyAbsent('Varova', `Task finished after ${Math.round(minutes)} min.`)
}

/** Ends a run before its first turn. */
export function endEarly(run: Run, request: ReportRequest): void {
  const ok = request.outcome === 'completed'
  const failure = ok ? '' : (request.note ?? '').slice(0, 200)
  run.trace.finish({ ok, failure, turns: 0, tools: 0 })
  clearRunGates(run.gates)
  emitTaskReport(run, request)
  sendTurnEnd(run)
}

/** Ends a run that an exception broke off. One that is stopped while the model answers ends here too. */
export function failRun(run: Run, failure: unknown): void {
  try {
    const tools = run.counters.toolCalls
    run.trace.finish({ ok: false, failure: briefErr(failure), turns: 0, tools })
    clearRunGates(run.gates)
    if (run.params.task === 'chat' && run.taskMode === 'plan') sendPlan(run, planDraft(run, run.lastText))
    if (isAborted(run)) endAborted(run, { note: abortNote(run) })
    else endFailed(run, failure)
  } catch (error) {
    logLine('error', 'agent', `the end of a failed run failed: ${briefErr(error)}`)
  }
}

/** Comes last on every way out of a run, and does what the others could not. */
export function cleanUpRun(run: Run): void {
  leaveSession(run)
  const missed = run.end.outcome === null
  if (missed && isAborted(run)) emitTaskReport(run, { outcome: 'aborted', note: abortNote(run) })
  else if (missed) {
    const note = run.sink.errorText ?? localize(NOT_COMPLETED, run.settings.language)
    emitTaskReport(run, { outcome: 'error', note })
  }
  sendTurnEnd(run)
  const summary = missed ? 'terminal report emitted by the finally safety net' : undefined
  run.journal?.finish(run.end.outcome ?? 'error', summary)
  stayForgotten(run)
}

const ABORTED = { en: 'Run aborted.', ar: 'تم إيقاف التشغيل.' }
const NOT_COMPLETED = {
  en: 'Run could not be completed. Retry, or switch the provider/model in Settings → AI providers.',
  ar: 'تعذّر إكمال التشغيل. أعد المحاولة، أو بدّل المزوّد/النموذج من الإعدادات ← مزودو الذكاء الاصطناعي.',
}

const abortNote = ({ settings }: Run) => localize(ABORTED, settings.language)

function endAborted(run: Run, request: Omit<ReportRequest, 'outcome'>): void {
  run.sink.emit({ type: 'aborted' })
  emitTaskReport(run, { outcome: 'aborted', ...request })
  sendTurnEnd(run)
}

function endFailed(run: Run, failure: unknown): void {
  tellFailure(run, failure)
  emitTaskReport(run, { outcome: 'error', note: run.sink.errorText ?? '' })
  sendTurnEnd(run)
}

const FAILED: ReadonlySet<LoopResult['stopReason']> = new Set(['error', 'refusal', 'context_full'])

function finishTrace(run: Run, { aborted, stopReason }: LoopResult): void {
  const tools = run.counters.toolCalls
  if (aborted || isAborted(run) || FAILED.has(stopReason))
    run.trace.finish({ ok: false, failure: stopReason, turns: 0, tools })
  else run.trace.finish({ ok: true, turns: Math.max(1, Math.round(tools / 2)), tools })
}
