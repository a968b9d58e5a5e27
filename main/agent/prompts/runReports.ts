import { counted } from '../../../shared/base/counted.ts'
import { type Bilingual, localize } from '../../../shared/run/vocabulary.ts'
import type { ClaimAudit } from '../gates/claims.ts'

/** An answer says of itself that the work is done. No word boundary stands beside an Arabic letter. */
export const CLAIMS_DONE_RE =
  /\b(?:done|complete|finished|all tests? (?:pass|green))\b|تم|اكتمل|أنهيت|كل الاختبارات/i

export interface SelfCritiqueInput {
  finalText: string
  language: string
  writesThisRun: boolean
  commandsRun: number
  verificationRan: boolean
  /** How the last verification went; null when nobody knows. */
  verificationPassed: boolean | null
  unverifiedClaims: readonly string[]
  claimsTotal: number
}

export interface SelfCritique {
  completed: boolean
  /** For the user; empty when there was neither work nor a claim. */
  footer: string
}

const MAX_CLAIMS = 8

/** What a run has verified and what it only says. */
export function selfCritique(input: SelfCritiqueInput): SelfCritique {
  const { writesThisRun, commandsRun, verificationRan, verificationPassed } = input
  const unverified = input.unverifiedClaims.filter(Boolean).slice(0, MAX_CLAIMS)
  const hasWorked = writesThisRun || commandsRun > 0
  const claimsDone = CLAIMS_DONE_RE.test(input.finalText)
  const isProven = verificationRan ? verificationPassed !== false : !writesThisRun
  const completed = claimsDone && hasWorked && unverified.length === 0 && isProven
  const isQuiet = !hasWorked && !verificationRan && !claimsDone && input.claimsTotal === 0
  if (isQuiet) return { completed, footer: '' }

  const words = WORDS[input.language === 'ar' ? 'ar' : 'en']
  const evidence = evidenceOf(input).map((each) => localize(each, input.language))
  const footer = [
    `${words.verified}: ${evidence.join(words.between) || words.noEvidence}`,
    `${words.unverified}: ${unverified.join(' | ') || words.nothing}`,
    `${words.status}: ${completed ? words.complete : words.partial}`,
  ].join(' | ')
  return { completed, footer }
}

function evidenceOf({ commandsRun, verificationRan, verificationPassed }: SelfCritiqueInput): Bilingual[] {
  const evidence: Bilingual[] = []
  if (commandsRun > 0)
    evidence.push({
      en: `${commandsRun} command(s) executed`,
      ar: counted('نُفِّذ أمر واحد|نُفِّذ أمران|نُفِّذت # أوامر|نُفِّذ # أمراً|نُفِّذ # أمر', commandsRun),
    })
  if (verificationRan) evidence.push(VERIFICATION[`${verificationPassed}`])
  return evidence
}

const VERIFICATION = {
  true: { en: 'verification passed', ar: 'نجح التحقّق' },
  false: { en: 'verification FAILED', ar: 'فشل التحقّق' },
  null: { en: 'verification ran (status unknown)', ar: 'جرى التحقّق (النتيجة غير معروفة)' },
}

const WORDS = {
  en: {
    verified: 'Verified',
    unverified: 'Unverified',
    status: 'Status',
    between: '; ',
    noEvidence: 'no tool evidence recorded',
    nothing: 'none',
    complete: 'complete',
    partial: 'partial',
  },
  ar: {
    verified: 'المُتحقَّق',
    unverified: 'غير مُتحقَّق',
    status: 'الحالة',
    between: '؛ ',
    noEvidence: 'لا يوجد دليل أداة مسجّل',
    nothing: 'لا شيء',
    complete: 'مكتمل',
    partial: 'جزئي',
  },
}

export const unverifiedFromAudit = ({ claims }: Pick<ClaimAudit, 'claims'>): string[] =>
  claims.filter(({ supported }) => !supported).map(({ claim }) => claim)

const TELLING = /pass|fail|error|test|suite|green|\bok\b|[✓✗✔]/i

/** The last lines of a command's output that say how it went; if there are none, its last lines. */
export function summarizeOutputTail(tail: string, maxLines = 2, maxChars = 160): string[] {
  const lines = tail
    .split('\n')
    .map((each) => each.trim())
    .filter(Boolean)
  const telling = lines.filter((each) => TELLING.test(each))
  return (telling.length > 0 ? telling : lines)
    .slice(-maxLines)
    .map((each) => (each.length > maxChars ? `${each.slice(0, maxChars - 1)}…` : each))
}

export interface RunAndShowResult {
  /** Null when nothing is known that could be run. */
  command: string | null
  exitCode?: number
  outputTail?: string
  durationMs?: number
  aborted?: boolean
  /** Why the command was not run. */
  skippedReason?: Bilingual
}

/** One real command with its result, as a terminal would show it, or the plain reason why there is none. */
export function runAndShowSummary(result: RunAndShowResult, language: string): string {
  const say = (en: string, ar: string) => localize({ en, ar }, language)
  const title = say('RUN & SHOW', 'تشغيل وعرض')
  const { command, exitCode } = result
  if (!command)
    return `${title} — ${say('no runner detected; nothing was run (reported honestly).', 'لا يُعرف أمر يشغّل هذا المشروع، فلم يُشغَّل شيء.')}`

  const outcome = () => {
    const { skippedReason } = result
    if (skippedReason) return [`■ ${localize(skippedReason, language)}`]
    if (result.aborted) return [say('■ aborted by user — no result.', '■ أوقفه المستخدم — لا توجد نتيجة.')]
    if (exitCode === undefined)
      return [
        say('? runner did not report an exit code (reported honestly).', '? لم يُبلِّغ المشغّل عن رمز خروج.'),
      ]
    const passed = exitCode === 0
    const status = passed ? say('PASSED', 'نجح') : say('FAILED', 'فشل')
    const took = result.durationMs ? ` · ${(result.durationMs / 1000).toFixed(1)}s` : ''
    const shown = summarizeOutputTail(result.outputTail ?? '').map((each) => `  ${each}`)
    return [`${passed ? '✓' : '✗'} ${say('exit', 'رمز الخروج')} ${exitCode} — ${status}${took}`, ...shown]
  }
  return [title, `$ ${command}`, ...outcome()].join('\n')
}
