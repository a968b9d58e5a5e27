/*
 * Checks how the sentences of an answer are held against the evidence of a run, and how a text is
 * judged for showing red before green.
 */
import { expect, test } from 'vitest'
import { auditClaims } from './claims.ts'
import { parseRedGreen } from './redGreen.ts'

const NOTHING = { filesTouched: [], commands: [], testsRun: false }

test.each([
  ['I edited app.ts.', { filesTouched: ['src/App.ts'] }, 'file-edit', true],
  ['Updated src/App.tsx and utils.ts', { filesTouched: ['src/app.tsx'] }, 'file-edit', false],
  ['I fixed the layout', {}, 'other', true],
  ['Tests pass.', {}, 'test', false],
  ['The suite is green', { testsRun: true }, 'test', true],
  ['I ran the tests', { commands: ['npm test'] }, 'command', true],
  ['شغّلت npm test', {}, 'command', false],
  ['وكل الاختبارات ناجحة', {}, 'test', false],
  ['نجحت جميع الاختبارات', { testsRun: true }, 'test', true],
  ['I ran into a problem', {}, 'other', true],
])('%s', (text, evidence, kind, supported) => {
  // The array must match in length too, so each text has to yield exactly one claim.
  expect(auditClaims(text, { ...NOTHING, ...evidence }).claims).toMatchObject([{ kind, supported }])
})

test('a long answer is cut into sentences, and only so many are judged', () => {
  const { claims, summary } = auditClaims(
    `See a.ts! Version 1.5? ${'x'.repeat(300)}\n${'yes. '.repeat(250)}`,
    NOTHING,
  )
  // The point in `a.ts` belongs to a file name and ends no sentence; the one in `1.5` has a digit
  // after it and does.
  expect(claims.slice(0, 3).map(({ claim }) => claim)).toEqual(['See a.ts', 'Version 1', '5'])
  expect(claims[3]?.claim).toBe(`${'x'.repeat(240)}…`)
  // The text holds 4 + 250 = 254 sentences, of which 200 are judged. They are all of the kind
  // "other", which needs no evidence.
  expect(summary).toBe('200 claims, 0 unevidenced')
  expect(auditClaims('Hello', NOTHING).summary).toBe('1 claim, 0 unevidenced')
})

test.each([
  ['FAIL, then the fix, then PASS', true],
  ['exit code 1 … exit code 0', true],
  ['passed, then failed, then passed', false],
  ['all green ✓', false],
  ['no failure, only passwords', false],
])('red before green in "%s": %s', (text, compliant) => {
  expect(parseRedGreen(text)).toEqual({ compliant })
})
