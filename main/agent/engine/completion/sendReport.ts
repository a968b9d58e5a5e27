import type { AgentEvent } from '../../../../shared/run/events.ts'
import { localize } from '../../../../shared/run/vocabulary.ts'
import type { Run } from '../run/run.ts'
import { previewHint } from './previewHint.ts'
import type { ReportRequest } from './reportWording.ts'
import { buildTaskReport, lastCommands, reportedFiles } from './taskReport.ts'

/** Sends the run's one report, and shows what there is to see. Only the first call of a run does anything. */
export function emitTaskReport(run: Run, request: ReportRequest): void {
  if (run.end.outcome) return
  // Before anything can fail: the journal closes with it.
  run.end.outcome = request.outcome
  const report = buildTaskReport(run, request)
  deliver(run, { type: 'task_report', ...report }, () => ({
    type: 'task_report',
    outcome: request.outcome,
    summary: (run.sink.errorText ?? localize(UNWRITTEN, run.settings.language)).slice(0, 400),
    files: reportedFiles(run),
    commands: lastCommands(run),
    nextSteps: [localize(LOOK_ABOVE, run.settings.language)],
    durationMs: report.durationMs,
  }))

  const { touchedFiles } = run.evidence
  const hint = touchedFiles.size > 0 ? previewHint(touchedFiles, run.workspace) : null
  if (hint) {
    run.sink.emit({ type: 'preview_open', ws: run.workspace, previewHint: hint })
    run.journal?.event({ type: 'preview_open', hint: hint.kind, ws: run.workspace })
  }
  const { outcome, stopReason, files, commands, howToRun, summary, durationMs } = report
  run.journal?.event({
    type: 'task_report',
    outcome,
    ...(stopReason && { stopReason }),
    files: files.length,
    commands: commands.length,
    ...(howToRun && { howToRun }),
    summary: summary.slice(0, 200),
    durationMs,
  })
}

const UNWRITTEN = {
  en: 'Run ended before a completion report could be written.',
  ar: 'انتهى التشغيل قبل كتابة تقريره.',
}
const LOOK_ABOVE = {
  en: 'Review the conversation above, then retry or send a follow-up to continue.',
  ar: 'راجع المحادثة أعلاه، ثم أعد المحاولة أو أرسل رسالة متابعة للإكمال.',
}

/** Sends the run's one `turn_end` and closes its sink, whether it was delivered or not. */
export function sendTurnEnd(run: Run): void {
  if (run.end.turnEnded) return
  run.end.turnEnded = true
  deliver(run, { type: 'turn_end' }, () => ({ type: 'turn_end' }))
  run.sink.close()
}

/** What the caller refused is tried once more, past the run's own sink and in a form that carries less. */
function deliver({ sink, io }: Run, event: AgentEvent, plain: () => AgentEvent): void {
  if (sink.emit(event)) return
  try {
    io.send(plain())
  } catch {
    // Nobody listens any more.
  }
}
