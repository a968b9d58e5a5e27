import type { TaskReport } from '../../../shared/run/events.ts'
import { translatorFor } from '../../i18n/translator.ts'
import { hasLatinRun } from '../../lib/errors.ts'
import { formatStepTime } from '../../lib/format/durations.ts'
import { clipWords, plainText } from '../../lib/format/plainText.ts'
import { showToast } from '../../lib/toasts.ts'
import type { RunRecord } from './record.ts'

const HEADS = {
  completed: 'chat.report.done',
  aborted: 'chat.report.aborted',
  error: 'chat.report.error',
} as const
const SEVERITIES = { completed: 'success', aborted: 'warn', error: 'error' } as const

/** Tells the user once how the run has ended. */
export function showRunReportToast(run: RunRecord, report: TaskReport, isArabic: boolean): void {
  if (run.toasted) return
  run.toasted = true
  const head = beforeDash(translatorFor(isArabic)(HEADS[report.outcome]))
  showToast({
    title: `${[head, summaryOf(report, isArabic)].filter(Boolean).join(': ')} · ${figuresOf(report, isArabic)}`,
    severity: SEVERITIES[report.outcome],
    duration: report.outcome === 'error' ? 7000 : 6000,
  })
}

/** A line in the user's language; empty where the report holds none and its head says it all. */
function summaryOf({ summary, outcome }: TaskReport, isArabic: boolean): string {
  const t = translatorFor(isArabic)
  const isRawJson = /^\s*[{[]|"(?:message|error|code)"\s*:/.test(summary)
  // The answer itself stands in the conversation: its first paragraph says enough.
  const text = plainText(summary.trim().split(/\n\s*\n/)[0] ?? '')
  if (Object.values(HEADS).some((key) => t(key) === text)) return ''
  if (text && !isRawJson && !isForeign(text, isArabic)) return clipWords(text, 200)
  return outcome === 'error' ? t('err.display.reason.generic') : ''
}

function figuresOf({ files, commands, durationMs }: TaskReport, isArabic: boolean): string {
  const failed = commands.filter(({ ok }) => ok === false).length
  const time = formatStepTime(durationMs)
  return isArabic
    ? `${files.length} ملفات · ${commands.length} أوامر${failed ? ` (${failed} فاشلة)` : ''} · ${time}`
    : `${files.length} files · ${commands.length} commands${failed ? ` (${failed} failed)` : ''} · ${time}`
}

/** Written for readers of the other language. */
export function isForeign(text: string, isArabic: boolean): boolean {
  const hasArabic = /\p{Script=Arabic}/u.test(text)
  return isArabic ? !hasArabic && hasLatinRun(text) : hasArabic
}

const beforeDash = (text: string): string => (text.split(/[—–]/)[0] ?? '').trim()
