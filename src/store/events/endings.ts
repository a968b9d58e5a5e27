import { withoutRunApprovals } from '../conversation/approvals.ts'
import { autoOpenPreview } from '../run/preview.ts'
import { buildTaskReport, errorReport, fallbackTaskReport, settleTaskReport } from '../run/report.ts'
import { showRunReportToast } from '../run/reportToast.ts'
import type { AppState } from '../state.ts'
import type { Effect } from './effect.ts'
import { appendReply } from './rows.ts'

/** The page without a run. */
export const IDLE = {
  running: false,
  runStartedAt: null,
  steerPending: false,
  planAnswered: false,
} satisfies Partial<AppState>

/** The failure stands in the conversation. The engine's own report follows; this one is for the case that it doesn't. */
export const onError: Effect<'error'> = ({ rows, run, isArabic }, event) => ({
  rows: appendReply(rows, {
    model: 'error',
    content: event.message,
    ...(event.code && { code: event.code }),
  }),
  state: {
    ...IDLE,
    liveStreamChars: 0,
    ...settleTaskReport(run, rows, errorReport(event, isArabic), {
      final: false,
      continueReason: 'error',
      isArabic,
    }),
  },
})

export const onAborted: Effect<'aborted'> = ({ rows, run, isArabic, store }) => ({
  state: {
    ...IDLE,
    ...withoutRunApprovals(store),
    liveStreamChars: 0,
    ...settleTaskReport(run, rows, fallbackTaskReport(run, 'aborted', isArabic), {
      final: true,
      continueReason: 'error',
      isArabic,
    }),
  },
  after: autoOpenPreview,
})

/** What a model stops with that has said all it wanted to say. */
const FINISHED = new Set(['completed', 'end_turn', 'tool_use'])

export const onTaskReport: Effect<'task_report'> = ({ rows, run, isArabic, store }, event) => {
  const report = buildTaskReport(event, isArabic, run.errorCode)
  const stoppedEarly = report.partial || !FINISHED.has(report.stopReason ?? 'completed')
  const continueReason = report.outcome !== 'completed' ? 'error' : stoppedEarly ? 'truncated' : undefined
  return {
    state: {
      ...IDLE,
      // Whether it has reached the model is known at the end of the turn.
      steerPending: store.steerPending,
      planAnswered: store.planAnswered,
      ...settleTaskReport(run, rows, report, { final: true, continueReason, isArabic }),
    },
    after: autoOpenPreview,
  }
}

export const onTurnEnd: Effect<'turn_end'> = ({ rows, run, isArabic, store }) => {
  const state: Partial<AppState> = { ...IDLE, ...withoutRunApprovals(store) }
  if (!run.final && run.reported && store.lastTaskReport) {
    run.final = true
    showRunReportToast(run, store.lastTaskReport, isArabic)
  } else if (!run.final) {
    const report = fallbackTaskReport(run, run.outcome, isArabic)
    const continueReason = run.outcome === 'completed' ? undefined : 'error'
    Object.assign(state, settleTaskReport(run, rows, report, { final: true, continueReason, isArabic }))
  }
  return {
    state,
    after(now) {
      autoOpenPreview(now)
      if (run.mayHaveWritten || run.activity.files + run.activity.commands > 0) void now.filesChanged()
      // Sent while the last answer was being written. The user was told that its turn comes now.
      const hasMore = store.queuedCount > 0 || store.steerPending || store.planAnswered
      const hasFailed = run.aborted || (run.errored && !FINISHED.has(run.stopReason))
      if (hasMore && !hasFailed) void now.runAgent('chat')
    },
  }
}
