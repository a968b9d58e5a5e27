/*
 * Pins down the exact wording of the run reports: the pattern for claims of completion, the
 * critique's footer in both languages, the choice of telling output lines, and the display of a
 * command with its result.
 */
import { expect, test } from 'vitest'
import { CLAIMS_DONE_RE, runAndShowSummary, selfCritique, summarizeOutputTail } from './runReports.ts'

// Word boundaries keep "completed" and "undone" out, while the Arabic word counts although it
// carries an ending.
test.each([
  ['Finished!', true],
  ['all tests green', true],
  ['تمت المهمة', true],
  ['completed', false],
  ['undone', false],
])('"%s" claims to be done: %s', (text, claims) => {
  expect(CLAIMS_DONE_RE.test(text)).toBe(claims)
})

/**
 * A run that earns the status complete; each row below overrides only the fields that matter to
 * it.
 */
const WORK = {
  finalText: 'Done.',
  language: 'en',
  writesThisRun: true,
  commandsRun: 2,
  verificationRan: true,
  verificationPassed: true,
  unverifiedClaims: [],
  claimsTotal: 1,
}

// In the last row nothing was written, so no verification is demanded, yet the status stays
// partial because no work was done at all.
test.each([
  [{}, 'Verified: 2 command(s) executed; verification passed | Unverified: none | Status: complete'],
  [
    { verificationPassed: false },
    'Verified: 2 command(s) executed; verification FAILED | Unverified: none | Status: partial',
  ],
  [
    { verificationRan: false, verificationPassed: null, unverifiedClaims: ['I updated app.ts'] },
    'Verified: 2 command(s) executed | Unverified: I updated app.ts | Status: partial',
  ],
  [
    { writesThisRun: false, commandsRun: 0, verificationRan: false },
    'Verified: no tool evidence recorded | Unverified: none | Status: partial',
  ],
])('the critique of a run that claims to be done, with %j', (input, footer) => {
  expect(selfCritique({ ...WORK, ...input }).footer).toBe(footer)
})

test('an Arabic reader gets it in Arabic alone', () => {
  expect(selfCritique({ ...WORK, language: 'ar' }).footer).toBe(
    'المُتحقَّق: نُفِّذ أمران؛ نجح التحقّق | غير مُتحقَّق: لا شيء | الحالة: مكتمل',
  )
  const nothing = runAndShowSummary({ command: null }, 'ar')
  expect(nothing).toBe('تشغيل وعرض — لا يُعرف أمر يشغّل هذا المشروع، فلم يُشغَّل شيء.')
})

test('the telling lines of an output', () => {
  expect(summarizeOutputTail('Running 12 specs\nTests: 11 passed, 1 failed\nDone in 3s')).toEqual([
    'Tests: 11 passed, 1 failed',
  ])
  // The "ok" inside "token" is not a word of its own, so no line is telling and the last two
  // non-empty lines are taken, without their carriage return.
  expect(summarizeOutputTail('a token\r\nb\n\nc')).toEqual(['b', 'c'])
  // 159 characters plus the ellipsis make 160.
  expect(summarizeOutputTail('x'.repeat(200))[0]).toHaveLength(160)
})

// The rows fix the precedence: a skip reason outranks an abort, and an abort outranks the exit
// code. A duration of 2345 ms is shown as 2.3s, and a missing one leaves no trace.
test.each([
  [{ exitCode: 0, durationMs: 2345, outputTail: 'ok' }, '✓ exit 0 — PASSED · 2.3s\n  ok'],
  [{ exitCode: 2 }, '✗ exit 2 — FAILED'],
  [{ exitCode: -1, aborted: true }, '■ aborted by user — no result.'],
  [{ skippedReason: { en: 'not allowed', ar: '' }, aborted: true }, '■ not allowed'],
])('Run & Show of %j', (result, shown) => {
  expect(runAndShowSummary({ command: 'npm test', ...result }, 'en')).toBe(`RUN & SHOW\n$ npm test\n${shown}`)
})
