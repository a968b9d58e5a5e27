/*
 * Finds out what the tests say for or against a run. judgeTests goes by the recorded test runs,
 * and falls back on the wording of the answer when there are none. sweepFakeTests looks on its own
 * at the files the run has touched. Both tell the user what they find, and their results become
 * votes for the verdict.
 */
import { resolve } from 'node:path'
import { detectFakeTests, type FakeTestReport, fakeTestDirective } from '../../../gates/fakeTests/sweep.ts'
import type { ProofGates } from '../../../gates/proof/package.ts'
import { parseRedGreen } from '../../../gates/redGreen.ts'
import type { Run } from '../../run/run.ts'

export interface TestVerdict extends Pick<ProofGates, 'redGreen' | 'regressions'> {
  /** Tests that the run has broken. */
  regressed: string[]
}

/** Whether a test has failed before it passed, and whether none was broken on the way. */
export function judgeTests(run: Run, answer: string, command: string | null): TestVerdict {
  const { gates, sink } = run
  // One recorded run of any command is enough to go by the record, even if this command itself has
  // none.
  if (!command || gates.testRecord.all().length === 0) return judgeWords(run, answer)

  const { compliant, reason } = gates.testRecord.redGreenCompliant(command)
  sink.emit({ type: 'red_green', compliant, reason })
  sink.notice(
    'redgreen',
    compliant
      ? { en: `\n[red→green] ${reason}\n`, ar: 'فشل الاختبار قبل التعديل ونجح بعده.' }
      : {
          en: `\n[red→green ENFORCED] ${reason} — the failing-test-first run must come from the harness, not from prose.\n`,
          ar: NEVER_RED,
        },
  )

  const { tests: regressed, unknown } = gates.testRecord.regressions(command)
  // With eight broken tests the notice says 8 but names six.
  if (regressed.length > 0) {
    const names = regressed.slice(0, 6).join(', ')
    const fault = `${regressed.length} test(s) passed BEFORE this run and fail now: ${names}`
    sink.notice('regression', {
      en: `\n[regression] ${fault} — this is a REGRESSION, not a fix.\n`,
      ar: `اختبارات كانت تنجح قبل هذا التشغيل وتفشل الآن: ${names}`,
    })
  }
  // Unknown outweighs the list: even with broken tests in it the vote is then "unknown", which
  // does not fail the run.
  const regressions = unknown ? 'unknown' : regressed.length > 0 ? 'present' : 'none'
  return { redGreen: compliant ? 'ok' : 'missing', regressions, regressed }
}

const NEVER_RED = 'لم يُرَ اختبار يفشل قبل التعديل وينجح بعده، فلا دليل على أن الخلل أُصلح.'

/**
 * Whole words only in English, so "prefix" does not count. The Arabic words go without \b, which
 * in JavaScript knows only Latin letters, digits and the underscore.
 */
const SPEAKS_OF_FIX = /\b(?:fix|fixed|fixes|bug)\b|أصلحت|صلحت/i

/** No test was seen, so the answer's own account has to do. It can only speak against the run. */
function judgeWords({ sink }: Run, answer: string): TestVerdict {
  const isMissing = SPEAKS_OF_FIX.test(answer) && !parseRedGreen(answer).compliant
  if (isMissing)
    sink.notice('redgreen', {
      en: '\n[red→green] no failing-test-BEFORE-fix evidence detected — real bug fixes need a failing test first, then the fix makes it pass.\n',
      ar: NEVER_RED,
    })
  // A convincing account gives "not-applicable" and not "ok", so words alone cannot lead to
  // "proven".
  return { redGreen: isMissing ? 'missing' : 'not-applicable', regressions: 'unknown', regressed: [] }
}

const MAX_FILES = 30

/** Null when the run has touched no tests. */
export async function sweepFakeTests(run: Run): Promise<FakeTestReport | null> {
  const { evidence, flags, sink, tuning, workspace } = run
  if (!flags.wrote || !tuning.criticGate) return null
  const files = [...evidence.touchedFiles].slice(0, MAX_FILES).map((file) => resolve(workspace, file))
  const report = await detectFakeTests({ files })
  // Null and not an empty report, which would later count as "clean".
  if (report.scanned === 0) return null
  const { scanned, high, summary, findings } = report
  // Only the event is cut to ten findings; the caller gets the full report.
  sink.emit({ type: 'fake_tests', scanned, high, summary, findings: findings.slice(0, 10) })
  const directive = fakeTestDirective(report)
  if (directive) sink.notice('fake', `\n[fake-test gate] ${directive}\n`)
  return report
}
