import { isRecord } from '../../../shared/base/isRecord.ts'
import type { EventOf, TaskReport } from '../../../shared/run/events.ts'
import { isPrompt } from '../../../shared/run/rows.ts'
import type { ChatMessage } from '../../../shared/session.ts'
import { translatorFor } from '../../i18n/translator.ts'
import { clipDetail, formatRunError } from '../../lib/errors.ts'
import { nonNegativeNumber } from '../../lib/usage.ts'
import type { AppState } from '../state.ts'
import { errorSummaryOf, type RunRecord } from './record.ts'
import { isForeign, showRunReportToast } from './reportToast.ts'

type PageReport = NonNullable<AppState['lastTaskReport']>
type ContinueReason = NonNullable<AppState['continueHint']>['reason']

/**
 * Places the report of a run, and what a later run could go on with. With `final` it is the run's last word, and the
 * user is told.
 */
export function settleTaskReport(
  run: RunRecord,
  rows: readonly ChatMessage[],
  report: PageReport,
  how: { final: boolean; continueReason?: ContinueReason | undefined; isArabic: boolean },
): Pick<AppState, 'lastTaskReport'> & Partial<Pick<AppState, 'continueHint'>> {
  run.reported = true
  if (how.final) {
    run.final = true
    showRunReportToast(run, report, how.isArabic)
  }
  const task = how.continueReason && lastUserTask(rows)
  return {
    lastTaskReport: report,
    ...(how.continueReason && task && { continueHint: { task, reason: how.continueReason } }),
  }
}

/** What the user asked for last, commands and notes to a running agent aside. */
export function lastUserTask(rows: readonly ChatMessage[]): string {
  const isTask = (row: ChatMessage) => isPrompt(row) && /^[^/\s]/.test(row.content.trim())
  return rows.findLast(isTask)?.content.trim().replace(RESUMPTION, '') ?? ''
}

/** What goes in front of a task that is taken up again. It may be taken up once more. */
const RESUMPTION = /^\[(?:RESUMED|CONTINUE|استئناف|متابعة)[^\n]*\n\n/

/** The report that the engine sent, in the form and the language of the page. */
export function buildTaskReport(
  event: EventOf<'task_report'>,
  isArabic: boolean,
  errorCode: string | undefined,
): PageReport {
  const { type: _, outcome: sent, summary: text, howToRun, nextSteps, durationMs, ...rest } = event
  const outcome = sent === 'completed' || sent === 'aborted' ? sent : 'error'
  const summary =
    outcome === 'completed' ? clipDetail(text) : formatRunError(text, isArabic, errorCode ?? event.code)
  const steps = textsOf(nextSteps)
  return {
    ...rest,
    outcome,
    summary,
    files: textsOf(event.files),
    commands: (event.commands ?? [])
      .filter(isRecord)
      .map(({ cmd, ok }) => ({ cmd: cmd ?? '', ok: ok === true })),
    nextSteps: outcome === 'error' && steps.some((step) => isForeign(step, isArabic)) ? [summary] : steps,
    ...(howToRun && { howToRun: howToRun.slice(0, 500) }),
    durationMs: nonNegativeNumber(durationMs),
    at: Date.now(),
  }
}

/** For a run that ended without a report of its own. */
export function fallbackTaskReport(
  run: RunRecord,
  outcome: TaskReport['outcome'],
  isArabic: boolean,
  known: { summary?: string; stopReason?: string } = {},
): PageReport {
  const t = translatorFor(isArabic)
  const summary =
    known.summary ||
    (outcome === 'error' && run.errorSummary) ||
    t({ completed: 'chat.report.done', aborted: 'chat.report.aborted', error: 'chat.report.error' }[outcome])
  const nextSteps = { completed: [], aborted: [t('chat.continue.error')], error: [summary] }[outcome]
  const stopReason = known.stopReason || run.stopReason
  const now = Date.now()
  return {
    outcome,
    summary,
    files: [...run.files],
    commands: run.commands.map((command) => ({ ...command })),
    nextSteps,
    partial: outcome !== 'completed',
    ...(stopReason && { stopReason }),
    durationMs: run.startedAt ? Math.max(0, now - run.startedAt) : 0,
    at: now,
  }
}

/** Stands until the engine's own report of the failed run has come. */
export function errorReport(event: EventOf<'error'>, isArabic: boolean): PageReport {
  return {
    outcome: 'error',
    summary: errorSummaryOf(event, isArabic),
    files: [],
    commands: [],
    nextSteps: [],
    stopReason: event.code ?? 'error',
    partial: true,
    durationMs: 0,
    at: Date.now(),
  }
}

const textsOf = (list: unknown): string[] =>
  Array.isArray(list) ? list.filter((one) => typeof one === 'string') : []
