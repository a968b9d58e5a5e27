import type { CommandResult, EventOf, TaskReport } from '../../../../shared/run/events.ts'
import { roundCost } from '../../../../shared/run/usage.ts'
import { localize } from '../../../../shared/run/vocabulary.ts'
import type { LoopResult } from '../loop/types.ts'
import type { Run } from '../run/run.ts'
import { BUDGET_NOTE, failedNote, nextStepsOf, type ReportRequest, summaryOf } from './reportWording.ts'

type Tallies = Pick<
  Run,
  | 'counters'
  | 'evidence'
  | 'flags'
  | 'gates'
  | 'settings'
  | 'taskMode'
  | 'testCommand'
  | 'tuning'
  | 'usage'
  | 'startedAt'
>

/** Says plainly how a run went. */
export function buildTaskReport(run: Tallies, request: ReportRequest): TaskReport {
  const { outcome, stopReason } = request
  const { evidence, taskMode, usage } = run
  const files = reportedFiles(run)
  const commands = lastCommands(run)
  const howToRun = run.tuning.verifyCommand.trim() || run.testCommand || ''
  const toolsUsed = mostUsedTools(run, 12).map(({ name, ok, fail }) => ({ name, count: ok + fail, ok, fail }))
  const notDone = evidence.todos.flatMap(({ text, done }) => (done ? [] : [text])).slice(0, 12)
  const hasWorked = run.flags.wrote || evidence.commandsRun.length > 0
  const situation = {
    language: run.settings.language,
    taskMode,
    howToRun,
    files: files.length,
    commands: commands.length,
    failures: failuresLeft(run, howToRun),
  }
  return {
    outcome,
    ...(request.code && { code: request.code }),
    summary: summaryOf(request, situation),
    files,
    commands,
    ...(howToRun && { howToRun }),
    nextSteps: nextStepsOf(request, situation),
    ...(toolsUsed.length > 0 && { toolsUsed }),
    ...(notDone.length > 0 && { notDone }),
    ...(taskMode !== 'build' && { taskMode }),
    ...(usage && {
      usage: {
        inputTokens: usage.inputTokens,
        outputTokens: usage.outputTokens,
        costUsd: roundCost(usage.costUsd),
      },
    }),
    partial: request.partial === true || (outcome !== 'completed' && hasWorked),
    ...(stopReason && { stopReason }),
    durationMs: Date.now() - run.startedAt,
  }
}

/** A test that fails first and passes later is what a proof asks for. */
function failuresLeft({ counters, gates }: Tallies, projectTests: string): number {
  const suite = projectTests || gates.defaultTestCommand()
  const mended = counters.redTests.filter((command) => gates.testRecord.hasPassedSince(command, suite))
  return counters.toolFailures - mended.length
}

/** The report of a run that could not begin. */
export function minimalReport(summary: string, nextStep: string): EventOf<'task_report'> {
  return {
    type: 'task_report',
    outcome: 'error',
    summary,
    files: [],
    commands: [],
    nextSteps: [nextStep],
    durationMs: 0,
  }
}

/**
 * What to say of a run that came to its end by itself. Calls that failed on the way are its own affair, unless there is
 * nothing else to show.
 */
export function endRequest(
  { sink, counters, settings }: Pick<Run, 'sink' | 'counters' | 'settings'>,
  { stopReason, maxedOut }: Pick<LoopResult, 'stopReason' | 'maxedOut'>,
  finalText: string,
): ReportRequest {
  const { language } = settings
  const partial = maxedOut || ['max_tokens', 'context_full', 'paused', 'time_cap'].includes(stopReason)
  const endsInFailure = finalText === '' && counters.toolFailures > 0 && counters.lastToolCallOk === false
  const failed = sink.errorText !== null || stopReason === 'error' || endsInFailure
  const outcome = failed ? 'error' : 'completed'
  const request = { outcome, stopReason, finalText, maxedOut, partial } as const
  if (sink.errorText !== null) return { ...request, note: sink.errorText }
  if (endsInFailure)
    return { ...request, code: 'tool_failed', note: localize(failedNote(counters.toolFailures), language) }
  return partial ? { ...request, note: localize(BUDGET_NOTE, language) } : request
}

/** The files that the run has changed, as every system's page can read them. */
export const reportedFiles = ({ evidence }: Pick<Run, 'evidence'>): string[] =>
  [...evidence.touchedFiles].slice(0, 50).map(withSlashes)

/** The last commands of the run, the oldest first. */
export const lastCommands = ({ evidence }: Pick<Run, 'evidence'>): CommandResult[] =>
  evidence.commandsRun.slice(-20)

/** Tools with as many calls stay in the order of their first use. */
export function mostUsedTools({ evidence }: Pick<Run, 'evidence'>, count: number) {
  return [...evidence.toolUsage]
    .map(([name, { ok, fail }]) => ({ name, ok, fail }))
    .sort((a, b) => b.ok + b.fail - (a.ok + a.fail))
    .slice(0, count)
}

export const withSlashes = (path: string): string => path.replaceAll('\\', '/')
