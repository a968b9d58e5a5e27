import { counted } from '../../../shared/base/counted.ts'
import type { TaskReport } from '../../../shared/run/events.ts'
import type { Bilingual } from '../../i18n/dictionary.ts'
import { isolated, pickLang, translatorFor } from '../../i18n/translator.ts'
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
  const summary = summaryOf(report, isArabic)
  const head = beforeDash(translatorFor(isArabic)(HEADS[report.outcome]))
  showToast({
    // A file's name at the end of the sentence would draw the figures into its own direction.
    title: `${[head, summary && (isArabic ? isolated(summary) : summary)].filter(Boolean).join(': ')} · ${figuresOf(report, isArabic)}`,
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
  const say = (texts: Bilingual, count: number) => counted(pickLang(isArabic ? 'ar' : 'en', texts), count)
  const failed = commands.filter(({ ok }) => ok === false).length
  const ran = say(COMMANDS, commands.length) + (failed ? ` (${say(FAILED, failed)})` : '')
  return [
    files.length > 0 && say(FILES, files.length),
    commands.length > 0 && ran,
    formatStepTime(durationMs),
  ]
    .filter(Boolean)
    .join(' · ')
}

const FILES = { en: '# file|# files', ar: 'ملف واحد|ملفان|# ملفات|# ملفاً|# ملف' }
const COMMANDS = { en: '# command|# commands', ar: 'أمر واحد|أمران|# أوامر|# أمراً|# أمر' }
const FAILED = { en: '# failed|# failed', ar: 'فشل واحد|فشل اثنان|فشلت #|فشل #|فشل #' }

/** Written for readers of the other language. */
export function isForeign(text: string, isArabic: boolean): boolean {
  const hasArabic = /\p{Script=Arabic}/u.test(text)
  return isArabic ? !hasArabic && hasLatinRun(text) : hasArabic
}

const beforeDash = (text: string): string => (text.split(/[—–]/)[0] ?? '').trim()
