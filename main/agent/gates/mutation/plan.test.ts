/*
 * Checks the planning without touching a disk or git: which faults one line gives, how the lines
 * of several files are interleaved and cut to a maximum, and how diff hunks become the spans that
 * choose those lines.
 */
import { expect, test } from 'vitest'
import { assembleMutationPlans, planMutationsForLine } from './plan.ts'
import { parseDiffSpans } from './spans.ts'

/**
 * Keyed by operator, which loses nothing, as an operator gives at most one fault per line. Key
 * order is not compared, so the order has its own test.
 */
const broken = (line: string, file = 'a.ts') =>
  Object.fromEntries(planMutationsForLine(file, 1, line).map(({ op, after }) => [op, after]))

test('a line is broken in every way that fits, in a fixed order', () => {
  const plans = planMutationsForLine('a.ts', 1, 'if (x >= 0 && y < 10) return true')
  expect(plans.map(({ op }) => op)).toEqual([
    'gt-flip',
    'lt-flip',
    'logic-flip',
    'bool-return-flip',
    'condition-delete',
    'numeric-bump',
  ])
})

// An empty object means that the line must stay whole. In the call with four numbers only 007
// stands alone, and it becomes 8 without its zeros; a hyphen is enough to spare a string.
test.each([
  ['total += a', { 'arith-assign-flip': 'total -= a' }],
  ['total *= a', { 'arith-assign-flip': 'total /= a' }],
  ['if (a === b) go()', { 'eq-flip': 'if (a !== b) go()', 'condition-delete': 'if (true) go()' }],
  ['a = b != c', { 'eq-flip': 'a = b == c' }],
  ['wait(0x1F, 1.5, x1, 007)', { 'numeric-bump': 'wait(0x1F, 1.5, x1, 8)' }],
  ["name = 'it\\'s'", { 'string-clobber': "name = 'varova-mutation'" }],
  ["name = 'a-b'", {}],
  ['rows.map((row) => row.id)', {}],
  ['a >> b', {}],
  ['import { a } from "b"', {}],
  ['  // a === b', {}],
])('%s', (line, faults) => {
  expect(broken(line)).toEqual(faults)
})

test('Python has words of its own', () => {
  expect(broken('if (a == b): return True', 'a.py')).toEqual({
    'eq-flip': 'if (a != b): return True',
    'bool-return-flip': 'if (a == b): return False',
    'condition-delete': 'if (True): return True',
  })
})

test('every file has its turn before the first has its second, and only changed lines count', () => {
  const files = [
    { file: 'a.ts', content: 'x = 1\ny = 2\nz = 3' },
    { file: 'b.ts', content: 'x = 1\ny = 2\n' },
    { file: 'c.ts', content: '// nothing' },
  ]
  const plans = assembleMutationPlans(files, new Map([['a.ts', [[2, 3]]]]), 3)
  expect(plans.map(({ file, lineNo }) => `${file}:${lineNo}`)).toEqual(['a.ts:2', 'b.ts:1', 'a.ts:3'])
})

test('the hunks of a diff tell which lines are new', () => {
  const hunks = ['@@ -1 +7 @@ f()', '@@ -3,2 +10,0 @@', '@@ -0,0 +0,3 @@', '@@ -9 +5,500 @@', '+@@ -1 +1 @@']
  // A missing count means one line, and a count of 0 is a pure deletion. Start 0 is raised to 1,
  // and 500 lines are capped at 200, hence 204. The last header is itself an added line, so it is
  // ignored.
  expect(parseDiffSpans(hunks.join('\n'))).toEqual([
    [7, 7],
    [1, 3],
    [5, 204],
  ])
})
