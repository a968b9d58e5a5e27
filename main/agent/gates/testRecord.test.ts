/*
 * Feeds printed test output and sequences of runs to the code under test, and checks the verdicts
 * that come out. Output is first read into names that passed or failed; the record then keeps the
 * runs in order and judges from them. Each record is built inside its own case, so no runs carry
 * over.
 */
import { expect, test } from 'vitest'
import { parseTestOutput } from './testOutput.ts'
import { type TestPhase, TestRecord } from './testRecord.ts'

/**
 * One command and one timestamp for all runs leave only their order to decide.
 */
function recorded(runs: [TestPhase, number, string?][]): TestRecord {
  const record = new TestRecord()
  for (const [phase, exitCode, output = ''] of runs) {
    record.record({ phase, command: 'npm test', exitCode, output, at: 1_000 })
  }
  return record
}

test('single results are read from every known form of output', () => {
  const output = [
    'PASS src/a.test.ts',
    'FAIL src\\b.spec.js',
    'FAILED tests/test_a.py::test_b - AssertionError',
    '  \u001b[32m✔ adds numbers\u001b[39m \u001b[90m(3.25ms)\u001b[39m',
    '× throws',
    '✓ x',
    '    ok 1 - one piece',
    'not ok 2 - three pieces',
    'not ok 3 - later # TODO',
  ].join('\n')
  expect(parseTestOutput(output)).toEqual({
    passed: ['src/a.test.ts', 'adds numbers', 'one piece'],
    failed: ['src/b.spec.js', 'tests/test_a.py::test_b', 'throws', 'three pieces'],
    parseable: true,
  })
  expect(parseTestOutput('12 passing')).toEqual({ passed: [], failed: [], parseable: true })
  expect(parseTestOutput('built in 3s').parseable).toBe(false)
})

// The first passing run decides: in "green first" it has index 0, so the later red and green pair
// changes nothing.
test.each<[string, [TestPhase, number][], boolean]>([
  ['nothing ran', [], false],
  ['only red', [['red', 1]], false],
  [
    'green first',
    [
      ['before', 0],
      ['red', 1],
      ['green', 0],
    ],
    false,
  ],
  [
    'red, then green in the same millisecond',
    [
      ['red', 1],
      ['green', 0],
    ],
    true,
  ],
])('red before green: %s', (_, runs, compliant) => {
  expect(recorded(runs).redGreenCompliant('npm test').compliant).toBe(compliant)
})

// `npm run test` is rewritten to `npm test` unless a colon, hyphen or word character follows,
// which keeps `test:e2e` apart.
test.each([
  ['npm run test -- "test/a.test.js" "b.js"', true],
  ['cd app && npm test -- test/a.test.js', true],
  ['npm run test:e2e', false],
  ['npm run lint', false],
])('%s belongs to npm test: %s', (command, belongs) => {
  const record = new TestRecord()
  record.record({ phase: 'after', command, exitCode: 0 })
  expect(record.forCommand('npm test')).toHaveLength(belongs ? 1 : 0)
})

test('a regression passed in the first full run and fails in the last', () => {
  const record = recorded([
    ['before', 0, '✓ first\n✓ second'],
    ['red', 1, '× first'],
    ['after', 1, '✓ first\n× second'],
  ])
  expect(record.regressions()).toEqual({ tests: ['second'], unknown: false })
  // A lone full run is both first and last, so there is nothing to compare.
  expect(recorded([['before', 0, '✓ first']]).regressions().unknown).toBe(true)
  expect(
    recorded([
      ['before', 0, 'ok'],
      ['after', 0, 'ok'],
    ]).regressions().unknown,
  ).toBe(true)
})
