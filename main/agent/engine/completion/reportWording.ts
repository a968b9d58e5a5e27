import type { TaskReport } from '../../../../shared/run/events.ts'
import type { FailureCode } from '../../../../shared/run/failures.ts'
import type { TaskMode } from '../../../../shared/run/vocabulary.ts'
import type { LoopResult } from '../loop/types.ts'

/** What a report says beside the run's own tallies. */
export interface ReportRequest {
  outcome: TaskReport['outcome']
  code?: FailureCode
  /** Goes before the summary. */
  note?: string
  finalText?: string
  stopReason?: LoopResult['stopReason']
  maxedOut?: boolean
  /** An output or time budget ran out. */
  partial?: boolean
}

/** The note, then the answer itself or a sentence in its place. */
export function summaryOf({ note, finalText = '' }: ReportRequest, files: number, commands: number): string {
  const ran = commands > 0 ? `, ${commands} command(s) executed` : ''
  const silent =
    files > 0
      ? `Work stopped mid-task — ${files} file(s) changed${ran}.`
      : 'Nothing was changed on disk in this run.'
  const told = finalText.trim().slice(0, 800) || silent
  return note ? `${note} ${told}` : told
}

interface Situation {
  taskMode: TaskMode
  /** Empty when no command is known. */
  howToRun: string
  hasFiles: boolean
}

/** What the user can do now. There is always something. */
export function nextStepsOf(
  { outcome, maxedOut, stopReason }: ReportRequest,
  { taskMode, howToRun, hasFiles }: Situation,
): string[] {
  if (outcome === 'aborted')
    return [
      'The run was stopped — everything already built is kept on disk.',
      'Send a follow-up message to resume exactly where it left off.',
    ]
  if (outcome === 'error')
    return [
      'Partial output is preserved; nothing was lost.',
      'Check the error above (network / provider / API key), then send a follow-up to continue the task.',
      ...(howToRun ? [`Once resumed, verify with \`${howToRun}\`.`] : []),
    ]
  const steps = [
    maxedOut &&
      'An explicitly configured step-budget cap was reached; all work completed so far is preserved on disk.',
    howToRun !== '' && `Verify the work yourself: run \`${howToRun}\` in the workspace.`,
    hasFiles && 'Review the changed files listed above; ask for any adjustment.',
    stopReason === 'time_cap' &&
      'An explicitly configured wall-clock cap was reached; all work completed so far is preserved on disk.',
  ].filter((step) => typeof step === 'string')
  if (steps.length === 0) steps.push('Send a follow-up message for changes or a deeper pass.')
  return [...steps, ...(MODE_STEPS[taskMode] ?? [])]
}

const MODE_STEPS: { readonly [M in TaskMode]?: readonly string[] } = {
  plan: ['PLAN mode: switch to BUILD (mode strip or /build) to implement the plan.'],
  debug: ['DEBUG mode: re-run with the failing symptom for a hypothesis → test → fix loop.'],
  review: ['REVIEW mode: address the findings above, then re-run for a follow-up pass.'],
}
