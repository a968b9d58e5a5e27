/*
 * Runs the gate end to end on small Node projects in temporary folders: a real command tests real
 * files, and the assertions look at both the report and the bytes left on disk. Two tests
 * interfere while a mutant stands, one with a stop and one with a foreign save. Another plants
 * mutants directly and never takes them back, to play a program that died. The last table feeds
 * made-up counts to the verdict, without files or processes.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { tempFolder } from '../../../../test/support/tempFolder.ts'
import { platform } from '../../../platform/index.ts'
import { plantMutant, restoreMutants } from './restore.ts'
import { type MutationOptions, mutationGate } from './run.ts'
import { reportOf, type Trials } from './verdict.ts'

/**
 * The second line yields exactly two mutants: the comparison turns into !==, and the first number,
 * 3, becomes 4. Each expectation of "ran: 2" rests on that.
 */
const PRICE = 'exports.price = (count) =>\n  count === 3 ? 20 : 10\n'

/** A project with one source file, and a command that tests it. */
function project(check: string, source: string | Buffer = PRICE) {
  const workspace = tempFolder()
  const file = join(workspace, 'price.js')
  writeFileSync(file, source)
  writeFileSync(join(workspace, 'test.js'), check)
  // Spans are keyed by absolute path. Because they are given here, git is not asked, and the
  // folder need not be a repository.
  const gate = (options: MutationOptions = {}) =>
    mutationGate({
      workspace,
      testCommand: 'node test.js',
      files: ['price.js'],
      spans: { [file]: [[2, 2]] },
      minKills: 2,
      ...options,
    })
  return { file, gate }
}

test('tests that look at the changed lines notice every fault', async () => {
  const { file, gate } = project(
    "const { price } = require('./price')\nif (price(3) !== 20 || price(4) !== 10) process.exit(1)",
  )
  // With either mutant price(3) gives 10 instead of 20, so the command exits 1 both times.
  expect(await gate()).toMatchObject({ verdict: 'killed-enough', ran: 2, killed: 2, survivors: [] })
  expect(readFileSync(file, 'utf8')).toBe(PRICE)
  // A note that stayed behind would make the next start look at the file again.
  expect(readdirSync(join(platform().paths.userData(), 'mutants'))).toEqual([])
})

// The command calls price(4) but drops the result, so it exits 0 whatever the mutant returns.
test('tests that look elsewhere do not', async () => {
  const report = await project("require('./price').price(4)").gate()
  expect(report).toMatchObject({ verdict: 'survivors', ran: 2, killed: 0, inconclusive: false })
  expect(report.detail).toContain(
    'Survivors: price.js:2 (eq-flip) — "count === 3 ? 20 : 10" survived as "count !== 3 ? 20 : 10"',
  )
})

// A row without a source gets PRICE. The slow suite is refused before anything runs: 70 s is more
// than a third of the default budget of 180 s.
test.each<[string, Parameters<typeof project>, MutationOptions, RegExp]>([
  ['no command', [''], { testCommand: ' ' }, /^MUTATION_GATE skipped: no test command\.$/],
  ['a suite that fails already', ['throw 1'], {}, /baseline "node test\.js" exited 1\..* Output tail: /],
  ['a suite that is known to be slow', [''], { suiteMs: 70_000 }, /the tests take 70s/],
  ['only a document', [''], { files: ['a.md'] }, /no mutable changed files/],
  [
    'a file in another encoding',
    ['', Buffer.from('a = "é"\nb = 1\n', 'latin1')],
    {},
    /no mutable changed files/,
  ],
])('the gate can say nothing about %s', async (_, [check, source], options, detail) => {
  const report = await project(check, source).gate(options)
  expect(report).toMatchObject({ inconclusive: true, ran: 0 })
  expect(report.detail).toMatch(detail)
})

test('a stop gives the file its own bytes back at once', async () => {
  const stop = new AbortController()
  // The command ends at once on the unbroken file, so the baseline passes, but hangs on either
  // mutant. Only the stop can end that run early.
  const { file, gate } = project(
    `if (!require('fs').readFileSync('price.js', 'utf8').includes('=== 3')) setInterval(() => {}, 1000)`,
  )
  const report = gate({ signal: stop.signal })
  // Stopping before the mutant stands would leave nothing to put back.
  while (readFileSync(file, 'utf8') === PRICE) await sleep(5)
  stop.abort()
  // No await may come between the abort and this read: it proves that the abort listener itself
  // writes the file, synchronously.
  expect(readFileSync(file, 'utf8')).toBe(PRICE)
  expect(await report).toMatchObject({ verdict: 'skipped', killed: 0 })
})

test('what somebody else has saved meanwhile stays', async () => {
  const { file, gate } = project(
    `const fs = require('fs')\nif (!fs.readFileSync('price.js', 'utf8').includes('=== 3')) fs.writeFileSync('price.js', 'theirs')`,
  )
  const report = await gate()
  // The mutated run exits 0, yet it does not count as a survivor: a file that could not be taken
  // back breaks off the whole trial first.
  expect(report).toMatchObject({ ok: false, verdict: 'skipped' })
  expect(report.detail).toContain('Check that line 2 still reads: "count === 3 ? 20 : 10"')
  expect(readFileSync(file, 'utf8')).toBe('theirs')
})

test('the next start restores what a killed program has left', () => {
  const folder = tempFolder()
  const [left, changed] = ['left.py', 'changed.py'].map((name) => join(folder, name)) as [string, string]
  for (const file of [left, changed]) {
    writeFileSync(file, 'a = 1\n')
    // takeBack is not called, so the note stays as after a crash. It carries this process's own
    // number, which counts as abandoned. The stamp is under 2^29 seconds, so it falls in early
    // 1987 at the latest.
    expect(plantMutant(file, Buffer.from('a = 1\n'), Buffer.from('a = 2\n'))?.stands).toBe(true)
  }
  // Python would take a file of the same size and second for the one that it has compiled.
  expect(statSync(left).mtimeMs).toBeLessThan(Date.parse('2000-01-01'))
  writeFileSync(changed, 'theirs')
  const notes = join(platform().paths.userData(), 'mutants')
  mkdirSync(notes, { recursive: true })
  // A note that is cut off names no file to restore; it must be removed without keeping the others
  // from their turn.
  writeFileSync(join(notes, 'torn.json'), '{"path"')

  restoreMutants()
  expect([left, changed].map((file) => readFileSync(file, 'utf8'))).toEqual(['a = 1\n', 'theirs'])
  // A missing folder would give false here and fail, so an empty list means that the notes were
  // really deleted.
  expect(existsSync(notes) && readdirSync(notes)).toEqual([])
})

const survivor = (severity: 'hard' | 'boundary') => ({
  file: '/w/a.ts',
  lineNo: 1,
  before: 'a',
  after: 'b',
  op: 'op',
  strategy: '',
  severity,
})

// With a threshold of 0.7 and at least 3 kills wanted, 9 of 12 is enough and 3 of 5 is not. The
// same shortfall reads differently when only boundaries survived, and 2 of 2 is a small sample. A
// broken-off trial is skipped even if its one mutant was killed.
test.each<[Partial<Trials>, string, string]>([
  [{ ran: 12, killed: 9, survivors: Array(3).fill(survivor('hard')) }, 'killed-enough', 'kill rate 75%'],
  [{ ran: 5, killed: 3, survivors: Array(2).fill(survivor('hard')) }, 'survivors', 'rate 60%, need ≥70%'],
  [{ ran: 3, killed: 2, survivors: [survivor('boundary')] }, 'boundary-survivors', 'only boundary flips'],
  [{ ran: 2, killed: 2 }, 'strong-small', 'killed 2/2'],
  [{ outOfTime: true }, 'no-mutations', 'budget exhausted'],
  [{ ran: 1, killed: 1, brokenOff: 'why' }, 'skipped', 'why'],
])('%o: %s', (trials, verdict, detail) => {
  const all = { ran: 0, killed: 0, survivors: [], outOfTime: false, brokenOff: null, ...trials }
  const report = reportOf(all, { workspace: '/w', threshold: 0.7, minKills: 3 })
  expect(report.verdict).toBe(verdict)
  expect(report.detail).toContain(detail)
})
