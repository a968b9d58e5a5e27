import { appendFileSync, mkdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { tempFolder } from '../../../../test/support/tempFolder.ts'
import { dayName, recordsWritten } from './files.ts'
import { type RunJournal, startRunJournal } from './journal.ts'
import { listJournals, readJournal, readJournalForPage } from './journalReaders.ts'
import { TraceRecorder, tracesFolder } from './trace.ts'
import { failureStats } from './traceReaders.ts'

let userData: string

beforeEach(() => {
  userData = tempFolder()
  vi.stubEnv('VAVEDI_TEST_USERDATA', userData)
})

function started(sessionId: string): RunJournal {
  const journal = startRunJournal(sessionId, 'chat', '/work')
  if (!journal) throw new Error('The journal did not open.')
  return journal
}

const tool = { type: 'tool', name: 'read_file', ok: true, ms: 3 } as const

test('a journal keeps what a run did, in order, and is listed with its outcome', async () => {
  const journal = started('a/b: c')
  expect(readJournal(journal.path)).toMatchObject([
    { type: 'run', task: 'chat', workspace: '/work', sessionId: 'a/b: c' },
  ])
  expect(listJournals()).toMatchObject([{ sessionId: 'a/b: c', task: 'chat', events: 0 }])
  journal.event(tool)
  journal.event({ type: 'continue', round: 1 })
  journal.finish('completed')
  await recordsWritten()
  expect(readJournal(journal.path).map(({ type }) => type)).toEqual(['run', 'tool', 'continue', 'finish'])
  expect(listJournals()).toMatchObject([{ outcome: 'completed', events: 3 }])
  expect(journal.path).toBe(join(userData, 'journals', dayName(Date.now()), 'a_b_c.jsonl'))
  expect(statSync(journal.path).mode & 0o777).toBe(0o600)
})

test('lines are written together: after 120 ms, or when there are 24', async () => {
  vi.useFakeTimers()
  const journal = started('s')
  for (let i = 0; i < 23; i++) journal.event(tool)
  vi.advanceTimersByTime(119)
  await recordsWritten()
  expect(readJournal(journal.path)).toHaveLength(1)
  vi.advanceTimersByTime(1)
  await recordsWritten()
  expect(readJournal(journal.path)).toHaveLength(24)
  for (let i = 0; i < 24; i++) journal.event(tool)
  await recordsWritten()
  expect(readJournal(journal.path)).toHaveLength(48)
})

test('a killed run has no outcome, even when an earlier one of its file had', async () => {
  started('s').finish('completed')
  await recordsWritten()
  const { path } = started('s')
  appendFileSync(path, '{"at":1,"type":"tool"}\n{"at":2,"ty')
  expect(listJournals()[0]).not.toHaveProperty('outcome')
  expect(readJournal(path, 2)).toEqual([{ at: 1, type: 'tool' }])
  started('s')
  expect(readJournal(path, 1)).toMatchObject([{ type: 'run' }])
})

test('the newest journals come first, and as many as were asked for', () => {
  for (const [day, at] of [
    ['2026-01-02', 5],
    ['2026-01-03', 9],
    ['2026-01-01', 7],
  ] as const) {
    const file = join(userData, 'journals', day, `${day}.jsonl`)
    mkdirSync(dirname(file), { recursive: true })
    writeFileSync(file, `{"type":"run","at":${at}}\n`)
  }
  writeFileSync(join(userData, 'journals', '2026-01-01', 'empty.jsonl'), '')
  expect(listJournals().map(({ at }) => at)).toEqual([9, 7, 5, 0])
  expect(listJournals(0)).toHaveLength(4)
  expect(listJournals(-5)).toHaveLength(1)
})

test('the page reads journals and nothing else', () => {
  const { path } = started('s')
  expect(readJournalForPage(` ${path} `)).toHaveLength(1)
  const outside = join(userData, 'journals', '..', 'settings.jsonl')
  for (const file of [outside, join(dirname(path), 'notes.txt'), '']) {
    expect(() => readJournalForPage(file)).toThrow(/^JOURNAL_PATH_FORBIDDEN: /)
  }
})

test('without a folder to write to, a run goes on without records', async () => {
  const file = join(userData, 'file')
  writeFileSync(file, '')
  vi.stubEnv('VAVEDI_TEST_USERDATA', file)
  expect(startRunJournal('s', 'chat', '/work')).toBeNull()
  new TraceRecorder('s', '/work', 'chat').finish({ ok: true, turns: 1, tools: 0 })
  await recordsWritten()
  expect(listJournals()).toEqual([])
})

/** The lines of the newest trace. */
async function traced(trace: TraceRecorder): Promise<Record<string, unknown>[]> {
  await recordsWritten()
  return readFileSync(trace.path, 'utf8')
    .trim()
    .split('\n')
    .map((line) => JSON.parse(line))
}

test('a trace keeps the beginning of arguments, without secrets, and ends once', async () => {
  const trace = new TraceRecorder('s', '/work', 'chat')
  const secret = `sk-ant-api03-${'a'.repeat(60)}`
  trace.step({
    kind: 'tool_call',
    name: 'run',
    argsPreview: JSON.stringify({ text: `${'x'.repeat(270)} ${secret}` }),
  })
  trace.step({ kind: 'tool_result', name: 'run', ok: false, chars: 12 })
  trace.finish({ ok: false, failure: 'x'.repeat(800), turns: 0, tools: 1 })
  trace.finish({ ok: true, turns: 0, tools: 1 })
  trace.step({ kind: 'tool_result', name: 'late', ok: true, chars: 1 })
  const [header, call, result, footer, ...more] = await traced(trace)
  expect(header).toMatchObject({ v: 1, sessionId: 's', workspace: '/work', task: 'chat' })
  expect(String(call?.argsPreview).length).toBeLessThanOrEqual(300)
  expect(call?.argsPreview).not.toContain('sk-ant')
  expect(result).toMatchObject({ kind: 'tool_result', ok: false, chars: 12 })
  expect(footer).toMatchObject({ type: 'footer', ok: false, failure: 'x'.repeat(500), tools: 1 })
  expect(more).toEqual([])
})

test('a trace that grows too long says so in its last line', async () => {
  const trace = new TraceRecorder('s', '/work', 'chat')
  const name = 'n'.repeat(1024 * 1024)
  for (let i = 0; i < 6; i++) trace.step({ kind: 'tool_result', name, ok: true, chars: 1 })
  trace.finish({ ok: true, turns: 1, tools: 6 })
  const lines = await traced(trace)
  expect(lines).toHaveLength(6)
  expect(lines.at(-1)).toMatchObject({ type: 'footer', reason: 'size_cap' })
})

test('failures are counted by their first line', async () => {
  const ends = { a: 'No key\nmore', b: 'No key', c: '', d: null }
  for (const [name, failure] of Object.entries(ends)) {
    const trace = new TraceRecorder(name, '/work', 'chat')
    if (failure !== null) trace.finish({ ok: false, failure, turns: 0, tools: 0 })
  }
  await recordsWritten()
  expect(tracesFolder()).toContain(userData)
  expect(failureStats()).toEqual({ total: 4, failures: 2, byFailure: { 'No key': 2 } })
})
