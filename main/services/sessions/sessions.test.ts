/*
 * Tests the session store from outside, against real files in a temporary folder. They cover what
 * is trimmed on saving, which ids and files are accepted, how the list uses its index, and
 * forking, renaming and failed saves. Several tests write or alter files directly, to produce
 * states that a save would not leave behind.
 */
import { readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { tempFolder } from '../../../test/support/tempFolder.ts'
import { createSession, forkSession, list, load, remove, renameSession, save } from './store.ts'

let folder: string
beforeEach(() => {
  const userData = tempFolder()
  vi.stubEnv('VAVEDI_TEST_USERDATA', userData)
  // The store makes this folder itself; the tests use the path to look at the files or to plant
  // some.
  folder = join(userData, 'sessions')
})

const row = (n: number) => ({ id: `m${n}`, role: 'user' as const, content: `${n}`, timestamp: n })

test('a session is kept with its newest rows, in a file that stays in the folder', async () => {
  const result = { ...row(649), kind: 'tool_result' as const, content: 'x'.repeat(70_000) }
  const messages = [...Array.from({ length: 649 }, (_, n) => row(n)), result]
  // The slashes of the id become underscores, which gives `.._.._notes`, a plain file name. `mood`
  // is no known field and shows that extra ones survive a save.
  const saved = await save({ id: '../../notes', title: '', messages, mood: 'kept' } as never)
  expect(saved).toMatchObject({ id: '.._.._notes', title: 'Untitled', messageCount: 500, mood: 'kept' })
  expect(saved).not.toHaveProperty('messages')

  expect(readdirSync(folder)).toEqual(['.._.._notes.json'])
  expect(statSync(join(folder, '.._.._notes.json')).mode & 0o777).toBe(0o600)
  const loaded = await load('../../notes')
  // Of 650 messages the newest 500 stay: rows 150 to 648, which are 499, and the long result.
  expect(loaded?.messages[0]).toEqual(row(150))
  // 61,440 is 60 * 1024, the limit for the text of a tool result.
  expect(loaded?.messages.at(-1)?.content).toBe(`${'x'.repeat(61_440)}\n…[truncated]`)
})

test('the pictures of tools are kept whole, the newest first', async () => {
  const picture = (n: number, size: number) => {
    const dataUrl = `data:image/png;base64,${'A'.repeat(size)}`
    return {
      ...row(n),
      kind: 'tool_result' as const,
      content: JSON.stringify({ ok: true, path: `${n}`, dataUrl }),
    }
  }
  // All three are longer than the limit for results, so they draw on the 4,194,304 characters kept
  // for pictures. Counted from the newest, 400,000 and 2,000,000 fit, which leaves about 1.79
  // million; the oldest needs 3,000,000 and keeps its text without the picture.
  const messages = [picture(1, 3_000_000), picture(2, 2_000_000), picture(3, 400_000)]
  await save({ id: 'seen', messages })
  expect((await load('seen'))?.messages).toEqual([
    { ...messages[0], content: '{"ok":true,"path":"1"}' },
    messages[1],
    messages[2],
  ])
})

// Nothing but dots, hyphens or underscores is left of these, so `safeId` gives null. Saving then
// throws, while loading and removing just answer that there is nothing.
test.each(['', '..', '---'])('"%s" is no id', async (id) => {
  await expect(save({ id })).rejects.toThrow('SESSION_ID_REQUIRED')
  expect(await load(id)).toBeNull()
  expect(await remove(id)).toBe(false)
})

test('the list has the newest first and skips what is no session', async () => {
  expect(await list()).toEqual([])
  await save({ id: 's302', updatedAt: 302, messages: [row(1)] })
  // Written directly, without `messages`, so the list also has to cope with sparse records. With
  // s302 and old.json that makes 303 usable files, of which the list shows 300.
  for (let n = 1; n < 302; n++) writeFileSync(join(folder, `s${n}.json`), `{"id":"s${n}","updatedAt":${n}}`)
  writeFileSync(join(folder, 'broken.json'), '{"id":"brok')
  // With 999 it would head the list if it were taken, but its file name is not one that an id can
  // lead to.
  writeFileSync(join(folder, 'a b.json'), '{"id":"x","updatedAt":999}')
  // Has no id inside, so the list takes it from the file name, yet `load` refuses the record.
  writeFileSync(join(folder, 'old.json'), '{"updatedAt":998,"messages":[1,2]}')
  const listed = await list()
  expect(listed).toHaveLength(300)
  expect(listed[0]).toMatchObject({ id: 'old', title: 'Untitled', createdAt: 0, messageCount: 2 })
  expect(listed[1]).toMatchObject({ id: 's302', messageCount: 1, totalTokens: 0 })
  expect([await load('broken'), await load('old')]).toEqual([null, null])
  expect([await remove('s302'), await remove('s302')]).toEqual([true, false])
})

test('the list reads a file again only when it has changed, and forgets what was deleted', async () => {
  const index = join(folder, '../session-list.json')
  for (const id of ['one', 'two', 'three']) await save({ id, title: id })
  // Sorted by title, so the result does not hang on the order in which the sessions were saved.
  const titles = async () => (await list()).map(({ title }) => title).sort()
  expect(await titles()).toEqual(['one', 'three', 'two'])
  // What the index says shows whether it was asked.
  writeFileSync(index, readFileSync(index, 'utf8').replaceAll('"title":"', '"title":"known '))
  // The save puts a new file in place, so the index row for 'two' no longer fits and the file is
  // read again. 'one' is untouched and keeps the altered title from the index.
  await save({ id: 'two', title: 'new' })
  await remove('three')
  expect(readFileSync(index, 'utf8')).not.toContain('three')
  expect(await titles()).toEqual(['known one', 'new'])
  // Cut-off JSON counts as no index at all. Both files are read again, and 'one' loses its
  // "known".
  writeFileSync(index, '{"one":')
  expect(await titles()).toEqual(['new', 'one'])
})

test('a fork is a session of its own that nothing streams into', async () => {
  const messages = [{ ...row(1), streaming: true }]
  await save({ id: 'one', title: 'Refactor', workspace: '/ws', createdAt: 5, totalTokens: 7, messages })
  const fork = await forkSession('one')
  const copy = fork.ok && (await load(fork.sessionId))
  expect(copy).toMatchObject({ title: 'Fork of Refactor', workspace: '/ws', totalTokens: 7 })
  // The copied row no longer streams, and the fork gets times of its own instead of the 5 given
  // above.
  expect(copy && [copy.messages[0]?.streaming, copy.createdAt === copy.updatedAt]).toEqual([false, true])
  expect(await forkSession('none')).toEqual({ ok: false, error: 'SESSION_NOT_FOUND' })
})

test('a new title is one line', async () => {
  const { id } = await createSession({ title: ' First ' })
  expect(await load(id)).toMatchObject({ title: 'First', messages: [], todos: [] })
  // Blanks at the ends go, and the line break with the blanks around it becomes one space.
  expect(await renameSession(id, '  a\n  b ')).toMatchObject({ ok: true, session: { id, title: 'a b' } })
  expect(await renameSession(id, '  ')).toEqual({ ok: false, error: 'TITLE_REQUIRED' })
  expect(await renameSession('none', 'x')).toEqual({ ok: false, error: 'SESSION_NOT_FOUND' })
})

test('a save that fails leaves the earlier file and no other', async () => {
  await save({ id: 'one', title: 'kept' })
  // An object that contains itself cannot be turned into JSON, so the save breaks off with an
  // error.
  const circle: Record<string, unknown> = {}
  circle.self = circle
  await expect(save({ id: 'one', title: 'lost', ...circle })).rejects.toThrow()
  expect(JSON.parse(readFileSync(join(folder, 'one.json'), 'utf8'))).toMatchObject({ title: 'kept' })
  // No half-written or temporary file may stay behind either.
  expect(readdirSync(folder)).toEqual(['one.json'])
})
