/*
 * Checks how runs end: what the task report says, which events go out and in what order, and what
 * is left on disk. The tests build a run with `testRun`, set its counters, flags and evidence by
 * hand, and call either the report builder or the real ending functions. `passOf` supplies the
 * result of the last pass. No model is called; failures are provoked by spies or by a `send` that
 * throws.
 */
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { DEFAULT_SETTINGS } from '../../../../shared/settings/settings.ts'
import { tempFolder } from '../../../../test/support/tempFolder.ts'
import { testRun } from '../../../../test/support/testRun.ts'
import { createRunGates, getRunGates } from '../../gates/runGates.ts'
import { getGuard } from '../../toolkit/files/readGuard.ts'
import type { LoopResult } from '../loop/types.ts'
import { recordsWritten } from '../records/files.ts'
import { startRunJournal } from '../records/journal.ts'
import { listJournals, readJournal } from '../records/journalReaders.ts'
import { cleanUpRun, completeRun, failRun } from './endings.ts'
import { previewHint } from './previewHint.ts'
import { buildTaskReport, endRequest } from './taskReport.ts'

// Gives each test a fresh folder through the environment, so that none finds the records of
// another.
beforeEach(() => vi.stubEnv('VAVEDI_TEST_USERDATA', tempFolder()))

/**
 * The defaults describe a run that finished normally. The overrides are spread last, so a test
 * names only what differs.
 */
const passOf = (ending: Partial<LoopResult> = {}): LoopResult => ({
  finalText: 'All done.',
  stopReason: 'end_turn',
  usage: { inputTokens: 0, outputTokens: 0, costUsd: 0, cacheRead: 0, cacheCreation: 0, attempts: [] },
  lastTurn: { inputTokens: 0, outputTokens: 0, costUsd: 0 },
  aborted: false,
  maxedOut: false,
  messages: [],
  ...ending,
})

/**
 * The spaces around the command and the backslash in the path are deliberate: the report is
 * expected to show `make test` and `src/a.ts`.
 */
function reportOf(ending: Partial<LoopResult>, toolFailures = 0) {
  const { run } = testRun({ agent: { verifyCommand: ' make test ' } })
  run.flags.wrote = true
  run.counters.toolFailures = toolFailures
  for (const file of ['src\\a.ts', 'b.ts']) run.evidence.touchedFiles.add(file)
  return buildTaskReport(run, endRequest(run, passOf(ending), 'All done.'))
}

test('the report of a run that wrote tells how to check it', () => {
  expect(reportOf({})).toMatchObject({
    outcome: 'completed',
    summary: 'All done.',
    files: ['src/a.ts', 'b.ts'],
    howToRun: 'make test',
    nextSteps: [
      'Verify the work yourself: run `make test` in the workspace.',
      'Review the changed files listed above; ask for any adjustment.',
    ],
    partial: false,
  })
})

// A limit makes the result partial but no error, even with two failed calls in the second row.
// Only the start of the summary is compared, since a remark on failed calls may follow it.
test.each([
  [{ stopReason: 'max_tokens' }, 0, 'completed', 'An explicitly configured output/time budget was reached'],
  [{ maxedOut: true }, 2, 'completed', 'An explicitly configured output/time budget was reached'],
] as const)('%o with %i failed calls is %s, and partial', (ending, failures, outcome, summary) => {
  const report = reportOf(ending, failures)
  expect(report).toMatchObject({ outcome, partial: true })
  expect(report.summary.startsWith(summary)).toBe(true)
})

test('calls that failed on the way are counted, and decide only where nothing else has come of the run', () => {
  const { run } = testRun()
  // One failed call, and it was the last. With an answer the run is still completed and the
  // failure is only mentioned; with an empty answer the same counters make it an error.
  Object.assign(run.counters, { toolFailures: 1, lastToolCallOk: false })
  const reportOn = (answer: string) => buildTaskReport(run, endRequest(run, passOf(), answer))
  expect(reportOn('There is no such file.')).toMatchObject({
    outcome: 'completed',
    summary: 'There is no such file. (1 tool call(s) failed on the way.)',
    partial: false,
  })
  expect(reportOn('')).toMatchObject({ outcome: 'error', code: 'tool_failed' })
})

test('tests that failed first and passed later are no failed calls', () => {
  const { run } = testRun()
  const failures = () => buildTaskReport(run, endRequest(run, passOf(), 'Fixed.')).summary
  const runTests = (command: string, exitCode: number) =>
    run.gates.recordCommand({ command, exitCode, output: '', durationMs: 1 })
  // Two failed calls, one of them owed to a red `npm test`. Another red run leaves the count at 2;
  // a green one takes the test failure off and leaves 1.
  Object.assign(run.counters, { toolFailures: 2, redTests: ['npm test'] })
  runTests('npm test', 1)
  expect(failures()).toContain('2 tool call(s) failed')
  // Spelled differently from the red command on purpose: `npm run test` must settle `npm test`.
  runTests('npm run test', 0)
  expect(failures()).toContain('1 tool call(s) failed')
})

test('an Arabic report holds no English sentence', () => {
  const { run } = testRun({ settings: { ...DEFAULT_SETTINGS, language: 'ar' } })
  for (const ending of [
    {},
    { maxedOut: true },
    { stopReason: 'error' },
    { stopReason: 'context_full' },
  ] as const) {
    const { summary, nextSteps } = buildTaskReport(run, endRequest(run, passOf(ending), ''))
    // Three Latin words in a row count as an English sentence, so a lone name or a short command
    // may still appear in the Arabic text.
    for (const text of [summary, ...nextSteps]) expect(text).not.toMatch(/[a-z]+ [a-z]+ [a-z]+/i)
  }
})

// The rows pin what wins: a page with a `package.json` beside it needs a dev server, a PDF beats a
// source file, and a source file alone shows the folder. A `Makefile` by itself gives no hint.
test.each([
  [['web/index.html', 'web/package.json'], { kind: 'dev', runtime: 'npm', label: 'dev server' }],
  [['App.py'], { kind: 'dev', runtime: 'python' }],
  [['notes/a.pdf', 'src/x.ts'], { kind: 'artifact', dir: '/ws/notes/a.pdf', label: 'a.pdf' }],
  [['src/x.ts'], { kind: 'static', label: 'workspace folder' }],
  [['Makefile'], null],
])('%j: the preview shows %o', (files, hint) => {
  expect(previewHint(new Set(files), '/ws')).toEqual(hint)
})

test('a "plan" run leaves a plan, but never over one that is there', () => {
  const { run, events } = testRun({ taskMode: 'plan', workspace: tempFolder() })
  run.evidence.toolUsage.set('read_file', { ok: 2, fail: 1 })
  // The final text is empty, so the draft has to be put together from the evidence, here the tool
  // counts set above.
  completeRun(run, passOf({ finalText: '' }), 0)
  const file = join(run.workspace, 'plan.md')
  const draft = readFileSync(file, 'utf8')
  expect(draft).toMatch(/^# Plan draft .* — session task\n[\s\S]*- read_file — 2 ok \/ 1 failed\n/)
  expect(events).toContainEqual({ type: 'plan_ready', plan: draft, sessionId: run.params.sessionId })
  expect(events.find(({ type }) => type === 'task_report')).toMatchObject({
    files: ['plan.md'],
    taskMode: 'plan',
  })

  // The second run shares the workspace and has an answer of its own, yet the text already in
  // `plan.md` must survive it.
  writeFileSync(file, 'mine')
  completeRun(testRun({ taskMode: 'plan', workspace: run.workspace }).run, passOf(), 0)
  expect(readFileSync(file, 'utf8')).toBe('mine')
})

test('the end of an older run leaves a newer one of its session alone', () => {
  const { run } = testRun()
  // Registers newer gates under the same session id, as a following run would. The older run may
  // then clear only what belongs to itself.
  const newer = createRunGates(run.params.sessionId)
  const guard = getGuard(run.params.sessionId)
  failRun(run, new Error('superseded'))
  cleanUpRun(run)
  // Compared by identity: a fresh but equal object would mean that the newer run had lost its
  // state.
  expect(getRunGates(run.params.sessionId)).toBe(newer)
  expect(getGuard(run.params.sessionId)).toBe(guard)
})

test('a run whose end fails is reported all the same', async () => {
  const { run, events } = testRun({ workspace: tempFolder() })
  run.journal = startRunJournal(run.params.sessionId, 'chat', run.workspace)
  // `failRun` closes the trace before it reports, so this throw keeps it from sending anything.
  // `cleanUpRun` then finds no outcome and must send both events itself.
  vi.spyOn(run.trace, 'finish').mockImplementation(() => {
    throw new Error('broken')
  })
  failRun(run, new Error('first'))
  cleanUpRun(run)
  expect(events.map(({ type }) => type)).toEqual(['task_report', 'turn_end'])
  // The journal has to be on disk before it is read back.
  await recordsWritten()
  expect(readJournal(listJournals()[0]?.file ?? '').at(-1)).toMatchObject({
    type: 'finish',
    outcome: 'error',
    summary: 'terminal report emitted by the finally safety net',
  })
})

test('a report that the caller refuses is sent once more with less in it', () => {
  const sent: string[] = []
  const { run } = testRun()
  run.io.send = (event) => {
    // Refuses events that carry a `stopReason`, so `sent` holds only what got through: one report
    // and one `turn_end`, in that order.
    if ('stopReason' in event) throw new Error('too much')
    sent.push(event.type)
  }
  completeRun(run, passOf(), 0)
  expect(sent).toEqual(['task_report', 'turn_end'])
})
