import {
  REPEATED_FAILURE_NUDGE,
  SYSTEM_NOTE_PREFIX,
  TOOL_LOOP_BREAKER_NUDGE,
} from '../../prompts/engineTexts.ts'
import type { Run } from '../run/run.ts'
import type { CallOutcome, PreparedCall } from './prepare.ts'

/** A call that has failed this often is not run again until something has changed. */
const MAX_FAILURES = 2

/** What has failed in one pass of the loop, and how often since it last went well. */
export interface FailureBreaker {
  /** By the exact arguments. */
  readonly exact: Map<string, number>
  /** By what the arguments mean, with the last answer. */
  readonly alike: Map<string, { failures: number; output: string; refused?: true }>
  /** What the user has been told of. */
  readonly announced: Set<string>
}

export const newFailureBreaker = (): FailureBreaker => ({
  exact: new Map(),
  alike: new Map(),
  announced: new Set(),
})

export function hasFailed({ alike }: FailureBreaker, { loopKey }: PreparedCall): boolean {
  const earlier = alike.get(loopKey)
  return earlier !== undefined && !earlier.refused
}

/** The answer to a call that has failed too often to run again; nothing for any other. */
export function blockedRetry(run: Run, breaker: FailureBreaker, call: PreparedCall): CallOutcome | null {
  const { name, fingerprint, loopKey } = call
  const earlier = breaker.alike.get(loopKey)
  const failures = Math.max(earlier?.failures ?? 0, breaker.exact.get(fingerprint) ?? 0)
  if (failures < MAX_FAILURES) return null
  const output = earlier?.output ?? REPEATED_FAILURE_NUDGE
  if (!earlier?.refused) {
    announce(run, breaker, call, output)
    run.sink.notice('tool_failure_breaker', {
      en: `${name} already failed twice with identical arguments — DISPATCH BLOCKED. Corrective injected; switching approach.`,
      ar: `فشلت ${name} مرتين بالمعاملات نفسها، فلم تُنفَّذ ثانيةً. سيجرّب الوكيل طريقة أخرى.`,
    })
  }
  return {
    ok: false,
    blocked: true,
    output: `${SYSTEM_NOTE_PREFIX}${REPEATED_FAILURE_NUDGE}
[blocked: this exact ${name} call already failed twice with identical arguments — it was NOT executed again.]
${errorAndFix(output)}
Change the arguments above to that fix, or use a DIFFERENT tool / state the blocker and continue.`,
  }
}

/** Counts a failure. Returns what the model must be told beside the result. */
export function noteFailure(run: Run, breaker: FailureBreaker, call: PreparedCall, output: string): string[] {
  const { name, invalid, fingerprint, loopKey } = call
  const notes: string[] = []
  const same = invalid ? 0 : (breaker.exact.get(fingerprint) ?? 0) + 1
  if (!invalid) breaker.exact.set(fingerprint, same)
  if (same === MAX_FAILURES) {
    notes.push(`${SYSTEM_NOTE_PREFIX}${REPEATED_FAILURE_NUDGE}`)
    run.sink.notice('tool_failure_breaker', {
      en: `${name} failed ${same}× with identical arguments — corrective injected; switching approach.`,
      ar: `فشلت ${name} بالمعاملات نفسها (×${same}). سيجرّب الوكيل طريقة أخرى.`,
    })
    run.sink.notice('sys', {
      en: '\n[repeated tool failure — switching approach]\n',
      ar: 'تكرر فشل الأداة، وسيجرّب الوكيل طريقة أخرى.',
    })
  }

  const alike = { failures: (breaker.alike.get(loopKey)?.failures ?? 0) + 1, output }
  breaker.alike.set(loopKey, alike)
  if (alike.failures < MAX_FAILURES) return notes
  announce(run, breaker, call, output)
  if (!invalid && same < MAX_FAILURES)
    notes.push(`${SYSTEM_NOTE_PREFIX}${TOOL_LOOP_BREAKER_NUDGE}\nEXACT FIX: ${actionableFixFrom(output)}`)
  return notes
}

/** What the user has refused twice is not put before them again. They know why: no notice has to tell them. */
export function noteRefusal({ alike }: FailureBreaker, { loopKey }: PreparedCall, output: string): void {
  alike.set(loopKey, { failures: (alike.get(loopKey)?.failures ?? 0) + 1, output, refused: true })
}

/** A call that went well may fail anew. One that may have mended something gives every failed call another chance. */
export function noteSuccess(breaker: FailureBreaker, call: PreparedCall, mayMend: boolean): void {
  if (mayMend) {
    breaker.exact.clear()
    breaker.alike.clear()
    breaker.announced.clear()
  }
  breaker.exact.delete(call.fingerprint)
  breaker.alike.delete(call.loopKey)
}

function announce(run: Run, breaker: FailureBreaker, { name, loopKey }: PreparedCall, output: string) {
  if (breaker.announced.has(loopKey)) return
  breaker.announced.add(loopKey)
  run.sink.notice(
    'tool_loop_breaker',
    `[tool loop breaker] ${name} failed repeatedly with the SAME arguments — DISPATCH BLOCKED; the run continues. ${errorAndFix(output)}\n${TOOL_LOOP_BREAKER_NUDGE}`,
  )
}

const errorAndFix = (output: string) =>
  `EXACT TOOL ERROR: ${output.slice(0, 500)}\nEXACT FIX: ${actionableFixFrom(output)}`

/** What a failed tool's answer says to do: behind "Fix:", behind its last dash, or its last line. */
export function actionableFixFrom(output: string): string {
  const lines = output.split(/\r?\n/).map((line) => line.trim())
  const last = lines.findLast((line) => line !== '') ?? 'Change the arguments or use a different tool.'
  const line = last.replace(/^\[[^\]]*\]\s*/, '').replace(/^system note\s*/i, '')
  const named = /(?:^|\s)(?:Fix|FIX|fix)\s*[:：](.*)$/.exec(line)?.[1]?.trim() ?? ''
  const tail = /\s[—–-]\s([^—–-]{8,})$/.exec(line)?.[1]?.trim()
  return (named.length >= 8 ? named : (tail ?? line)).slice(0, 320)
}
