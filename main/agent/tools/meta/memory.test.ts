/*
 * Runs the memory, recall and checkpoint tools against real files in temporary folders, and checks
 * withFact on plain strings. Most tests go through the call function of toolWorkspace and compare
 * both the answer and what is left on disk. The user data folder is replaced before each test, so
 * no test sees facts or sessions of another.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, symlinkSync, utimesSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import type { ChatMessage } from '../../../../shared/session.ts'
import { tempFolder } from '../../../../test/support/tempFolder.ts'
import { toolWorkspace } from '../../../../test/support/toolWorkspace.ts'
import { flowsHit } from '../../../services/flows/hits.ts'
import { remove, save } from '../../../services/sessions/store.ts'
import { createRunGates } from '../../gates/runGates.ts'
import { loadDNA } from '../../memory/userModel/store.ts'
import { withFact } from './rememberedSection.ts'

/**
 * Kept outside the hook because one test searches this folder for leftover copies.
 */
let userData = ''
beforeEach(() => {
  userData = tempFolder()
  vi.stubEnv('VAVEDI_TEST_USERDATA', userData)
})

/**
 * Lists the files at any depth whose content matches. The pattern must not carry the g flag, since
 * test() would then continue from its last position when it moves on to the next file.
 */
const filesWith = (text: RegExp, ...folders: string[]): string[] =>
  folders.flatMap((folder) =>
    readdirSync(folder, { recursive: true, withFileTypes: true })
      .filter((entry) => entry.isFile())
      .map(({ parentPath, name }) => join(parentPath, name))
      .filter((path) => text.test(readFileSync(path, 'utf8'))),
  )

/**
 * Noon UTC falls on the same date in zones from twelve hours behind to eleven hours ahead, so the
 * expected lines hold there whether the date is taken in UTC or in local time.
 */
const day = new Date('2026-03-04T12:00:00Z')

// A missing section is created at the end, and in an existing one the new fact goes on top. The
// last row shows the exception: a fact that differs only in case, date and list mark is replaced
// where it stands, even under another heading, so that it does not appear twice.
test.each([
  ['no file', '', '## Remembered\n- 2026-03-04 — Use pnpm\n'],
  ['no section', '# Us\n\n', '# Us\n\n## Remembered\n- 2026-03-04 — Use pnpm\n'],
  [
    'others before it',
    '## Remembered\n- 2025-01-01 — Old\n\n## Learned\n- a\n',
    '## Remembered\n- 2026-03-04 — Use pnpm\n- 2025-01-01 — Old\n\n## Learned\n- a\n',
  ],
  [
    'the same in another section',
    '## Learned\n- a\n* 2025-01-01 — use PNPM\n- b\n',
    '## Learned\n- a\n- 2026-03-04 — Use pnpm\n- b\n',
  ],
])('a fact goes into a memory with %s', (_what, memory, expected) => {
  expect(withFact(memory, 'Use pnpm', day)).toBe(expected)
})

test('a full section loses its oldest fact, and nothing else does', () => {
  // Newer facts stand higher, so "fact 80" is the oldest here although all the dates are equal.
  const facts = Array.from({ length: 80 }, (_, at) => `- 2025-01-01 — fact ${at + 1}`)
  const memory = ['## Remembered', 'By hand.', ...facts, 'Below.', '## Learned', '- a', ''].join('\n')
  const lines = withFact(memory, 'new', day).split('\n')
  // The new fact and facts 1 to 79 make 80 again. The lines "By hand." and "Below." are no list
  // entries, so they neither count towards the limit nor get dropped.
  const expected = [
    '- 2026-03-04 — new',
    'By hand.',
    ...facts.slice(0, 79),
    'Below.',
    '## Learned',
    '- a',
    '',
  ]
  expect(lines).toEqual(['## Remembered', ...expected])
})

test('facts that are remembered at once are all there, and can be forgotten', async () => {
  const { call, text } = toolWorkspace()
  const facts = Array.from({ length: 20 }, (_, at) => `Fact ${at}: port ${3000 + at}`)
  // All twenty calls are started before one is awaited. If each wrote back a text it had read
  // earlier, later writes would wipe out facts, and fewer than twenty lines would be left.
  await Promise.all(facts.map((content) => call('remember', { content })))
  expect(text('MEMORY.md').match(/^- .* — Fact \d+: port \d+$/gm)).toHaveLength(20)

  // The ports run from 3000 to 3019, and "301" is the start of 3010 to 3019. That makes ten
  // matches, found despite the capitals, and leaves ten.
  const forgotten = await call('remember', { content: 'PORT 301', action: 'forget' })
  expect(forgotten.output).toBe('[forgotten · 10 entries removed] PORT 301')
  expect(text('MEMORY.md').match(/^- /gm)).toHaveLength(10)
  const nothing = await call('remember', { content: 'yarn', action: 'forget' })
  expect(nothing).toMatchObject({ ok: true, output: '[forget] nothing matching "yarn" was recorded.' })
})

test.each([
  ['a folder in the place of the memory', {}, {}, /^Failed to write memory: /],
  ['a run that may only read', {}, { denyHint: 'Plan mode.' }, /^Blocked: Plan mode\.$/],
  ['a credential', { content: 'my password is Sommer2026!' }, {}, /^Not recorded: /],
])('%s keeps nothing', async (_what, args, given, said) => {
  const { call, at } = toolWorkspace({}, given)
  // A directory cannot be read or written as a file, so this makes the first row fail. It is there
  // for the other rows too, which must stop earlier with their own message.
  mkdirSync(at('MEMORY.md'))
  const { ok, output } = await call('remember', { content: 'Use pnpm', ...args })
  expect([ok, output]).toEqual([false, expect.stringMatching(said)])
  // Forgetting harmless words fails in the credential row as well, because the directory is still
  // in the way.
  const forgotten = await call('remember', { content: 'Use pnpm', action: 'forget' })
  expect(forgotten.ok).toBe(false)
})

test('a fact about the user goes into the user model, and is forgotten with all its copies', async () => {
  const { call, at, text } = toolWorkspace({ 'MEMORY.md': '# Us\nAlways  use PNPM\n' })
  const told = await call('remember', { content: 'Prefers pnpm', kind: 'user' })
  expect(told.output).toBe('[remembered · user] Prefers pnpm')
  // Differs from the fact above only in case and spacing, so it has to raise the count of that
  // pattern to 2 rather than add a second one. The wording that was told first is kept.
  const noted = await call('dna_note', { note: 'prefers  PNPM' })
  expect(noted.output).toBe(
    '[dna recorded: preference] "prefers PNPM" — I will adapt to this in future sessions.',
  )
  await call('remember', { content: 'Use pnpm [src: package.json]' })
  // Writes the fact as a key into the index of memory_verify, which puts one more copy of the
  // words on disk for forget to find.
  await call('memory_verify', {})
  flowsHit('use pnpm please', (said) => said)
  expect((await loadDNA()).patterns).toMatchObject([{ text: 'Prefers pnpm', count: 2 }])

  const forgotten = await call('remember', { content: 'use pnpm', action: 'forget' })
  expect(forgotten.output).toBe('[forgotten · 2 entries removed] use pnpm')
  // "use pnpm" is not contained in "Prefers pnpm", so the shorter word is forgotten too before the
  // folders are searched for remains.
  await call('remember', { content: 'PNPM', action: 'forget' })
  expect(filesWith(/pnpm/i, at('.'), userData)).toEqual([])
  expect(text('MEMORY.md')).toMatch(/^# Us\n/)
  // Two letters are below the minimum of three; so short a text would match far too much.
  const short = await call('remember', { content: 'pn', action: 'forget' })
  expect(short.ok).toBe(false)
})

test('after a page was read, the user sees what is to be kept or forgotten', async () => {
  const { call, at, asked, ctx } = toolWorkspace({}, { allow: false })
  // mayKeep looks the gates up by session id, so they must be created under the id of this
  // context. Without the mark below it would return true and ask nobody.
  const gates = createRunGates(ctx.sessionId)
  gates.taint.mark('web', 'https://x.test', 'a page')
  for (const [name, args] of [
    ['remember', { content: 'tests run with make' }],
    ['remember', { content: 'tests', action: 'forget' }],
    ['dna_note', { note: 'tests run with make' }],
  ] as const)
    expect((await call(name, args)).ok).toBe(false)
  // Forgetting has an empty new text, so the detail falls back to the old one, here "tests".
  expect(asked.map(({ force, detail }) => [force, detail])).toEqual([
    [true, 'tests run with make'],
    [true, 'tests'],
    [true, 'tests run with make'],
  ])
  expect([existsSync(at('MEMORY.md')), (await loadDNA()).patterns]).toEqual([false, []])
})

test('earlier conversations are found, without their secrets, and gone when they are deleted', async () => {
  const { call } = toolWorkspace({}, { sessionId: 'asking' })
  // The content doubles as the id, which is enough as no session here repeats a message.
  const row = (content: string): ChatMessage => ({ id: content, role: 'user', content, timestamp: 1 })
  const login = await save({
    id: 'login-one',
    title: 'Login',
    updatedAt: Date.parse('2026-03-04T12:00:00Z'),
    messages: [row('hello'), row('The login failed last week: the cookie had no path.')],
  })
  // Matches the query by its title and text, so it puts to the test that the password stays out of
  // the answer.
  await save({ id: 'other', title: 'Other', messages: [row('Login: my password is Sommer2026!')] })
  // Nearly repeats the query, but it is the session that asks: its id is the one the context was
  // given.
  await save({ id: 'asking', title: 'Asking', messages: [row('What was the login last week?')] })
  const found = await call('recall_memory', { query: 'login last week' })
  expect(found.output).toMatch(
    /^Found 2 recall hit\(s\) for "login last week":\n- \[session login-on\] Login \(2026-03-04 12:00\) score=2.7\n {2}The login failed last week: the cookie had no path\.\n/,
  )
  expect(found.output).not.toContain('Sommer')
  // Only this session mentioned a cookie, so the next search must come back empty.
  await remove(login.id)
  expect((await call('recall_memory', { query: 'cookie' })).output).toMatch(/^No matching past sessions/)
})

test('a fact is stale when a source of it has changed or gone', async () => {
  const { call, put, at, text } = toolWorkspace({
    'MEMORY.md': '## Remembered\n- Port 3000 [src: src/server.ts; ./b.ts]\n- No source\n',
    'src/server.ts': '',
    'b.ts': '',
  })
  const verify = async () => (await call('memory_verify', {})).output
  // The first run records the present time for the fact with sources, and its files are older than
  // that. The fact without sources has nothing that could change and counts as valid.
  expect(await verify()).toBe('memory_verify: 2 valid, 0 stale (of 2 facts)')
  expect(text('.varova/.gitignore')).toBe('/memory-index.json\n')
  // Whoever wants to share it takes the line out.
  put('.varova/.gitignore', '')
  // Ten seconds ahead is later than the time the first run recorded, however fast the test runs.
  const later = Date.now() / 1000 + 10
  utimesSync(at('b.ts'), later, later)
  expect(await verify()).toMatch(
    /^memory_verify: 1 valid, 1 stale \(of 2 facts\)\nSTALE — .*\n {2}⚠ Port 3000 \[src/,
  )
  // A missing source makes even a fact that was never seen before stale at once.
  put('MEMORY.md', '- Port 3000 [src: gone.ts]')
  expect(await verify()).toContain('0 valid, 1 stale (of 1 facts)')
  expect(text('.varova/.gitignore')).toBe('')
})

test('what is known of the sources stays in the workspace', async () => {
  const { call, at } = toolWorkspace({ 'MEMORY.md': '- Port 3000 [src: MEMORY.md]' })
  const elsewhere = tempFolder()
  // The folder for the index now leads out of the workspace. The check must still give its answer,
  // while nothing may be written through the link.
  symlinkSync(elsewhere, at('.varova'))
  expect((await call('memory_verify', {})).output).toContain('1 valid')
  expect(existsSync(`${elsewhere}/memory-index.json`)).toBe(false)
})

test('a checkpoint is saved, listed and restored after a word of the user', async () => {
  const { call, put, text, asked, ctx } = toolWorkspace({ 'a.txt': 'old' })
  expect((await call('checkpoint_list', {})).output).toMatch(/^No checkpoints saved/)
  const saved = await call('checkpoint_save', { label: 'before' })
  // The empty default keeps a changed message from throwing here; the list check that follows then
  // fails.
  const [, id = ''] = saved.output.match(/^Saved checkpoint (\w+) "before" \(copies of 1 files\)\.$/) ?? []
  expect((await call('checkpoint_list', {})).output).toMatch(
    new RegExp(`^${id} {2}before {2}[\\dT:.-]+Z {2}1 files$`),
  )
  put('a.txt', 'new')
  const missing = await call('checkpoint_restore', { id: 'x' })
  expect(missing.output).toMatch(
    /^checkpoint_restore: no checkpoint with id "x" \(CHECKPOINT_NOT_FOUND\)\. Fix: /,
  )
  // An unknown id has to fail before the user is bothered with a question.
  expect(asked).toEqual([])

  const approve = ctx.approve
  ctx.approve = async () => false
  expect(await call('checkpoint_restore', { id })).toMatchObject({ ok: false, refused: true })
  expect(text('a.txt')).toBe('new')
  ctx.approve = approve
  const restored = await call('checkpoint_restore', { id })
  expect(restored.output).toBe(`Restored checkpoint ${id}: 1 file(s) restored, 0 skipped.`)
  expect(text('a.txt')).toBe('old')
  expect(asked).toMatchObject([
    { kind: 'write', title: 'Restore checkpoint', payload: { path: ctx.workspace } },
  ])
})
