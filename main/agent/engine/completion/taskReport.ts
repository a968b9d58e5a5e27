import type { CommandResult, EventOf, TaskReport } from '../../../../shared/run/events.ts'
import { roundCost } from '../../../../shared/run/usage.ts'
import type { LoopResult } from '../loop/types.ts'
import type { Run } from '../run/run.ts'
import { nextStepsOf, type ReportRequest, summaryOf } from './reportWording.ts'

type Tallies = Pick<Run, 'evidence' | 'flags' | 'taskMode' | 'tuning' | 'usage' | 'startedAt'>

/** Says plainly how a run went. */
export function buildTaskReport(run: Tallies, request: ReportRequest): TaskReport {
  const { outcome, stopReason } = request
  const { evidence, taskMode, usage } = run
  const files = reportedFiles(run)
  const commands = lastCommands(run)
  const howToRun = run.tuning.verifyCommand.trim()
  const toolsUsed = mostUsedTools(run, 12).map(({ name, ok, fail }) => ({ name, count: ok + fail, ok, fail }))
  const notDone = evidence.todos.flatMap(({ text, done }) => (done ? [] : [text])).slice(0, 12)
  const hasWorked = run.flags.wrote || evidence.commandsRun.length > 0
  return {
    outcome,
    ...(request.code && { code: request.code }),
    summary: summaryOf(request, files.length, commands.length),
    files,
    commands,
    ...(howToRun && { howToRun }),
    nextSteps: nextStepsOf(request, { taskMode, howToRun, hasFiles: files.length > 0 }),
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

/** What to say of a run that came to its end by itself. One failed call is enough for "error". */
export function endRequest(
  { sink, counters }: Pick<Run, 'sink' | 'counters'>,
  { stopReason, maxedOut }: Pick<LoopResult, 'stopReason' | 'maxedOut'>,
  finalText: string,
): ReportRequest {
  const { toolFailures } = counters
  const partial = maxedOut || ['max_tokens', 'paused', 'time_cap'].includes(stopReason)
  const failed = sink.errorText !== null || stopReason === 'error' || toolFailures > 0
  const outcome = failed ? 'error' : 'completed'
  const request = { outcome, stopReason, finalText, maxedOut, partial } as const
  if (sink.errorText !== null) return { ...request, note: sink.errorText }
  const failures = `${toolFailures} tool call(s) failed — see the commands below. Nothing was silently completed.`
  return {
    ...request,
    ...(toolFailures > 0 && { code: 'tool_failed', note: failures }),
    ...(partial && { note: BUDGET_NOTE }),
  }
}

const BUDGET_NOTE =
  'An explicitly configured output/time budget was reached — the answer may be truncated; saved work is preserved.'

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
