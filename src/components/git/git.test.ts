/*
 * Pins the rules of three pure helpers by tables of input and expected output: how the style of
 * earlier commits is detected and put on a message, how branch distances become a drawing, and how
 * a model's loose answer becomes findings. Nothing is rendered and no state is shared.
 */
import { expect, test } from 'vitest'
import { branchGraph } from './branchGraph.ts'
import { detectCommitStyle, fitCommitStyle } from './commit/commitStyle.ts'
import { mapReviewFindings } from './ReviewFindings.tsx'

// The rows fence in the shares: three conventional subjects of four are enough, two are not. Four
// small beginnings of five are enough, three are not. Digits, brackets and Arabic letters do not
// count as small, and no subjects give false for both.
test.each([
  [['feat: a', 'fix: b', 'docs: c', 'update d'], true, true],
  [['feat: a', 'fix: b', 'Update c', 'Remove d'], false, false],
  [['a', 'b', 'c', 'D', 'E'], false, false],
  [['a', 'b', 'c', 'd', 'E'], false, true],
  [['3 fixes', '(x)', 'إصلاح'], false, false],
  [['Fix(ui)!: A', 'CI: b'], true, false],
  [[], false, false],
])('the subjects %j are conventional: %s, and small: %s', (subjects, conventional, lowercase) => {
  expect(detectCommitStyle(subjects)).toEqual({ conventional, lowercase })
})

const CONVENTIONAL = ['feat: a', 'fix: b', 'docs: c', 'update d']
const PLAIN = ['feat: a', 'fix: b', 'Update c', 'Remove d']
// A prefix that is already there goes when the history is plain, and quotes or backticks around
// the message go too. If nothing is left, no prefix is added.
test.each([
  ['Add login form', CONVENTIONAL, 'feat: add login form'],
  ['Add prefix option', CONVENTIONAL, 'fix: add prefix option'],
  ['Update docs for tests', CONVENTIONAL, 'docs: update docs for tests'],
  ['Rename it', CONVENTIONAL, 'refactor: rename it'],
  ['feat(ui): Add form', PLAIN, 'Add form'],
  ['`feat: x`\n', [], 'x'],
  ['"\'`', CONVENTIONAL, ''],
])('%j among %j becomes %j', (message, subjects, fitted) => {
  expect(fitCommitStyle(message, subjects)).toBe(fitted)
})

// The step is not read from the graph but serves to work out the rest. For 12 and 9, nine points
// share 250, so the fork is at 16 + 4 × 27.8 = 127.1 and the turn at 127.1 + 6 × 27.8 + 7 = 300.8,
// still below 312.
test.each([
  [
    { ahead: 12, behind: 9 },
    { step: 250 / 9, behind: 4, ahead: 5 },
  ],
  [
    { ahead: 0, behind: 0 },
    { step: 32, behind: 0, ahead: 0 },
  ],
])('%j is drawn within the canvas', (distance, { step, behind, ahead }) => {
  const graph = branchGraph(distance)
  expect([graph.behind.length, graph.ahead.length]).toEqual([behind, ahead])
  expect(graph.fork).toBeCloseTo(16 + behind * step)
  expect(graph.turn).toBeCloseTo(graph.fork + (ahead + 1) * step + 7)
  expect(graph.turn).toBeLessThan(312)
})

// An answer that is no list gives null. Within a list, null is dropped, an unknown severity falls
// to info, missing texts become empty, and extra fields such as the line are left out.
test('what a model calls findings is taken for what it is', () => {
  expect(mapReviewFindings('none')).toBe(null)
  expect(
    mapReviewFindings([{ severity: 'critical', file: 'a', note: 'b', line: 1 }, { severity: 7 }, null]),
  ).toEqual([
    { severity: 'high', file: 'a', note: 'b' },
    { severity: 'info', file: '', note: '' },
  ])
})
