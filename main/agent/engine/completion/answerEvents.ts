/*
 * Settles what is left when a run ends: whether its goal is met, which plan it leaves behind, and
 * which closing events the page gets. The functions share the run's flags, evidence and sink and
 * do not call one another, so their order is the caller's. It matters: savePlan adds plan.md to
 * the touched files, and sendFinalEvents lists it in a receipt only if it comes later.
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { messageOf } from '../../../../shared/base/messageOf.ts'
import { GOAL_MARKER } from '../../../../shared/run/goalMarker.ts'
import { type RunUsage, roundCost } from '../../../../shared/run/usage.ts'
import { errorCode } from '../../../services/files/errorCode.ts'
import { logLine } from '../../../services/log/log.ts'
import type { LoopResult } from '../loop/types.ts'
import type { Run } from '../run/run.ts'
import { clearSessionGoal, getSessionGoal } from '../session/goals.ts'
import { synthesizePlanFallback } from './planDraft.ts'
import { lastCommands } from './taskReport.ts'

/** Takes the model at its word that the session's goal is met. */
export function meetGoal({ params, sink, flags }: Run, finalText: string): void {
  // Read before the goal is cleared, since the event below still has to carry it.
  const { goal } = getSessionGoal(params.sessionId)
  if (params.task !== 'chat' || goal === null || !finalText.includes(GOAL_MARKER)) return
  clearSessionGoal(params.sessionId)
  flags.goalMet = true
  sink.emit({ type: 'goal_done', goal })
}

/** The plan of a run that was to make one and submitted none; empty for every other run. */
export function planDraft(run: Run, answer: string): string {
  if (run.flags.planSubmitted || (run.mode !== 'plan' && run.taskMode !== 'plan')) return ''
  // Plan mode alone gets no made-up plan: with an empty answer it yields an empty string, which
  // sendPlan drops. Only a "plan" task falls back to a synthesized one.
  return answer.trim() || (run.taskMode === 'plan' ? synthesizePlanFallback(run) : '')
}

export function sendPlan({ params, sink }: Run, plan: string): void {
  if (plan) sink.emit({ type: 'plan_ready', plan: plan.slice(0, 16_000), sessionId: params.sessionId })
}

/** Leaves the plan of a "plan" run in the workspace. A file of that name is the user's, or the model has written it. */
export function savePlan(run: Run, answer: string): void {
  const { params, taskMode, evidence, flags } = run
  // Without a submitted plan, an answer or a single tool use there is nothing to build a plan
  // from, so no file and no notice.
  const hasPlan = flags.planSubmitted || answer !== '' || evidence.toolUsage.size > 0
  if (params.task !== 'chat' || taskMode !== 'plan' || !hasPlan) return
  try {
    const plan = (answer || synthesizePlanFallback(run)).slice(0, 50_000)
    // The flag wx makes the write fail with EEXIST when the file is there, in one step with the
    // write itself. That failure is expected and stays out of the log.
    writeFileSync(join(run.workspace, 'plan.md'), plan, { flag: 'wx' })
    evidence.touchedFiles.add('plan.md')
  } catch (error) {
    // The plan stands in the conversation as well.
    if (errorCode(error) !== 'EEXIST') logLine('warn', 'agent', `no plan.md: ${messageOf(error)}`)
  }
  // Sent after a failed write too, because the catch above lets the function go on.
  run.sink.notice('plan', PLAN_NOTICE)
}

const PLAN_NOTICE = {
  en: '\n[plan ready — switch to BUILD mode (/build or the mode strip) to implement it]\n',
  ar: 'الخطة جاهزة — انتقل إلى وضع البناء لتنفيذها.',
}

/** What the page shows under the answer. */
export function sendFinalEvents(run: Run, pass: LoopResult, rounds: number): void {
  const { sink, evidence, flags } = run
  if (pass.maxedOut) {
    // Gives " after 1 continuation round" for 1, " after 2 continuation rounds" for 2, and nothing
    // for 0.
    const after = rounds > 0 ? ` after ${rounds} continuation round${rounds === 1 ? '' : 's'}` : ''
    sink.notice('stop', {
      en: `\n\n[Stopped: reached an explicitly configured tool-step limit${after}. Work already done is preserved on disk.]`,
      ar: 'بلغ الوكيل حد الخطوات الذي حددته. العمل المنجز محفوظ على القرص.',
    })
  }
  // A run that wrote nothing and ran no command gets no receipt.
  if (flags.wrote || evidence.commandsRun.length > 0)
    sink.emit({
      type: 'run_receipt',
      files: [...evidence.touchedFiles].slice(0, 50),
      commands: lastCommands(run),
      rounds,
      verifyFailed: flags.verifyFailed,
      durationMs: Date.now() - run.loopStartedAt,
    })
  sink.emit({
    type: 'message_end',
    usage: usageOf(run, pass),
    stopReason: pass.stopReason,
    thinkMs: thinkingTime(run),
  })
}

/**
 * Puts two scales side by side: the plain fields belong to the last turn, those that begin with
 * "run" to the whole run.
 */
function usageOf({ usage }: Run, { lastTurn }: LoopResult): RunUsage {
  const { inputTokens, outputTokens, costUsd, cacheReadTokens = 0, cacheCreationTokens = 0 } = lastTurn
  return {
    inputTokens,
    outputTokens,
    costUsd,
    cacheReadTokens,
    cacheCreationTokens,
    ...(lastTurn.estimated && { estimated: true }),
    ...(lastTurn.priceAssumed && { priceAssumed: true }),
    runInput: usage?.inputTokens ?? 0,
    runOutput: usage?.outputTokens ?? 0,
    runCost: roundCost(usage?.costUsd ?? 0),
    runCacheRead: usage?.cacheRead ?? 0,
    runCacheCreation: usage?.cacheCreation ?? 0,
    attempts: usage?.attempts ?? [],
  }
}

/** From the first thought to the first word after it. */
function thinkingTime({ thinking: { started, ended } }: Run): number {
  if (started === 0) return 0
  // An end that is not later than the start means that no word has followed yet, so the time runs
  // until now.
  return (ended > started ? ended : Date.now()) - started
}
