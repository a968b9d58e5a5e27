/*
 * Checks which commands count as test runs and how a run's gates record them, along with file
 * fingerprints, line spans and the registry by session. Several tests feed a fresh RunGates a
 * short sequence of events, because phase, default command and fingerprint depend on what came
 * earlier. The last test works on the module-wide registry instead and leaves its session
 * unregistered.
 */
import { createHash } from 'node:crypto'
import { expect, test } from 'vitest'
import { clearRunGates, createRunGates, getRunGates, RunGates } from './runGates.ts'
import { isNarrowTestCommand, isTestCommand, normTestCommand } from './testCommands.ts'

const outcome = (command: string, exitCode: number, output = '') => ({
  command,
  exitCode,
  output,
  durationMs: 1,
})

// In the grep row the words of a test command stand only inside a quoted argument, which must not
// count.
test.each([
  ['cd app && npm test', true],
  ['npm ci && npm test', true],
  ['echo x; pytest -q', true],
  ['NPM TEST', true],
  ['npm run test:unit', true],
  ['npm run build', false],
  ['grep "npm test" README.md', false],
])('test command %s: %s', (command, expected) => {
  expect(isTestCommand(command)).toBe(expected)
})

// Leading steps, letter case, extra spaces, the optional `run` and a trailing redirect or pipe all
// fall away.
test.each(['cd app &&  NPM   Test', 'npm run test', 'npm ci && npm test 2>&1 | tail -20'])(
  '%s is npm test',
  (command) => {
    expect(normTestCommand(command)).toBe('npm test')
  },
)

test('a command can name single test files', () => {
  expect(isNarrowTestCommand('pytest tests/test_api.py')).toBe(true)
  expect(isNarrowTestCommand('go test ./...')).toBe(false)
})

test('phases follow from what the same command did before', () => {
  const gates = new RunGates('s')
  // The first pass has no history, the second follows passes alone, and the last follows a
  // failure, which makes it green. The failing `ls` below leaves no record.
  for (const exit of [0, 0, 1, 0]) gates.recordCommand(outcome('npm test', exit))
  gates.recordCommand(outcome('ls', 1))
  expect(gates.testRecord.all().map((run) => run.phase)).toEqual(['before', 'after', 'red', 'green'])
})

test('behind a pipe, the words tell how the tests went', () => {
  const gates = new RunGates('s')
  // The 0 is the exit code of `tail`. The "not ok" line makes the gates store 1 in its place, and
  // the default command loses the pipe but keeps `cd app`.
  gates.recordCommand(outcome('cd app && npm test 2>&1 | tail', 0, 'not ok 1 - adds'))
  expect(gates.testRecord.all()).toMatchObject([{ phase: 'red', exitCode: 1 }])
  expect(gates.defaultTestCommand()).toBe('cd app && npm test')
})

test('the project is tested by its suite, not by the first single file', () => {
  const gates = new RunGates('s')
  // The single file is the default only until `npm test` widens it; `pytest` comes too late, since
  // one suite does not replace another.
  for (const command of ['npx jest src/a.test.ts', 'npm test', 'pytest'])
    gates.recordCommand(outcome(command, 0))
  expect(gates.defaultTestCommand()).toBe('npm test')
})

test('a file has the fingerprint of what it held before the first write', () => {
  const gates = new RunGates('s')
  for (const text of ['old', 'new']) gates.recordTouch('/a.txt', Buffer.from(text))
  // Null is recorded as an empty string, and that entry counts as the first one: the later write
  // with content does not replace it.
  gates.recordTouch('/made.txt', null)
  gates.recordTouch('/made.txt', Buffer.from('new'))
  const old = createHash('sha256').update('old').digest('hex')
  expect([...gates.beforeHashes]).toEqual([
    ['/a.txt', old],
    ['/made.txt', ''],
  ])
})

test('changed lines that touch become one span', () => {
  const gates = new RunGates('s')
  // [4, 6] touches both [1, 3] and [7, 9], so each grows by itself, to [1, 6] and [4, 9]. [20, 20]
  // touches neither and stands alone.
  for (const [start, end] of [
    [1, 3],
    [7, 9],
    [4, 6],
    [20, 20],
  ] as const)
    gates.reportSpan('/a.ts', start, end)
  expect(gates.lineSpans()).toEqual({
    '/a.ts': [
      [1, 6],
      [4, 9],
      [20, 20],
    ],
  })
})

test('the end of an older run leaves the gates of the newer one', () => {
  const older = createRunGates('session')
  const newer = createRunGates('session')
  // Clearing compares the gates object itself and not just the session id, so the older run finds
  // another object registered and removes nothing.
  clearRunGates(older)
  expect(getRunGates('session')).toBe(newer)
  clearRunGates(newer)
  expect(getRunGates('session')).toBeNull()
})
