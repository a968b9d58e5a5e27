/*
 * Runs `delete_path` and `move_path` in a temporary workspace and compares three things: the
 * answer, what is left on disk, and `asked`, the list of questions put to the user. An empty
 * `asked` shows that a refusal came before the question. Links are used throughout, since a path's
 * name and its real place can differ. The last test needs a second file system and is skipped
 * where there is none.
 */
import { existsSync, lstatSync, mkdtempSync, realpathSync, rmSync, statSync, symlinkSync } from 'node:fs'
import { dirname } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { toolWorkspace } from '../../../../test/support/toolWorkspace.ts'
import * as devices from '../../../services/device.ts'
import { isProtectedDeletePath } from './protectedPaths.ts'

test('protected paths are neither deleted nor moved, and nobody is asked', async () => {
  // Full access lifts the workspace bounds, so the refusals below have to come from the protection
  // itself.
  const { call, asked, at } = toolWorkspace({}, { fullAccess: true })
  const workspace = dirname(at('x'))
  // Through this link `root/etc` looks like part of the workspace, while its real place is `/etc`.
  symlinkSync('/', at('root'))
  for (const path of [
    '/usr',
    '/',
    '~',
    'C:\\Windows\\System32',
    workspace.toUpperCase(),
    dirname(workspace),
    at('root/etc'),
    realpathSync('/bin'),
  ]) {
    // Elsewhere a backslash is an ordinary character, so this would be a plain file name and not a
    // system folder.
    if (path.startsWith('C:') && process.platform !== 'win32') continue
    expect((await call('delete_path', { path, trash: false })).output).toMatch(
      /^Refusing to delete a protected path: /,
    )
    expect((await call('move_path', { source: path, dest: 'x' })).output).toMatch(
      /^Refusing to move a protected path: /,
    )
  }
  expect(asked).toEqual([])
})

// Trailing slashes are cut before comparing: `D:\` becomes `d:`, a bare drive, which is protected.
// `/usr/local/x` is free because the Unix roots match only as whole paths, whereas `c:\program
// files` covers its contents too.
test.each([
  ['D:\\', true],
  ['c:\\program files\\x', true],
  ['D:\\work', false],
  ['/usr/local/x', false],
])('%s is protected on every system: %s', (path, isProtected) => {
  expect(isProtectedDeletePath(path)).toBe(isProtected)
})

test('without a desktop nothing goes to the trash, nor anywhere else', async () => {
  const { call, asked, text } = toolWorkspace({ 'a.txt': 'kept' })
  expect(await call('delete_path', { path: 'a.txt' })).toEqual({
    ok: false,
    output: expect.stringContaining('trash:false'),
  })
  expect([text('a.txt'), asked]).toEqual(['kept', []])
})

test('what the trash refuses stays', async () => {
  // The first call fails and later ones succeed, so one file can be tried twice.
  const trashItem = vi
    .fn()
    .mockResolvedValueOnce({ ok: false, error: 'full' })
    .mockResolvedValue({ ok: true })
  vi.spyOn(devices, 'device').mockReturnValue({
    trashItem,
  } as Partial<devices.DeviceImpl> as devices.DeviceImpl)
  const { call, asked, at, text } = toolWorkspace({ 'a.txt': 'kept' })
  expect(await call('delete_path', { path: 'a.txt' })).toEqual({ ok: false, output: 'Delete failed: full' })
  // A failed trash must not turn into a permanent deletion.
  expect(text('a.txt')).toBe('kept')
  expect((await call('delete_path', { path: 'a.txt' })).output).toBe(`Moved to trash: ${at('a.txt')}`)
  // This is the question of the first, failed attempt; the 4 bytes are the text `kept`.
  expect(asked[0]).toMatchObject({
    kind: 'delete',
    title: 'Delete (to trash)',
    detail: `${at('a.txt')}\n4 bytes → move to trash`,
    payload: { command: `trash ${at('a.txt')}` },
  })
})

test('for good goes only what was named', async () => {
  const { call, asked, at } = toolWorkspace({ 'src/a.txt': '', 'b.txt': '' })
  symlinkSync('src', at('link'))
  // With the slash at the end the system would follow the link to `src`; the link has to go and
  // the folder has to stay.
  await call('delete_path', { path: 'link/', trash: false })
  expect([existsSync(at('link')), existsSync(at('src/a.txt'))]).toEqual([false, true])
  await call('delete_path', { path: 'src', trash: false })
  expect(existsSync(at('src'))).toBe(false)
  // Index 1, because the question about the link came first.
  expect(asked[1]).toMatchObject({
    title: 'Delete permanently',
    detail: `${at('src')}\nfolder → PERMANENTLY delete`,
  })
  expect((await call('delete_path', { path: 'src', trash: false })).output).toBe(`Not found: ${at('src')}`)
})

test('a file moves to a new place and replaces another only when told to', async () => {
  const { call, asked, at, text } = toolWorkspace({ 'a.txt': 'a', 'b.txt': 'b', 'src/c.txt': 'c' })
  const move = (source: string, dest: string, overwrite = false) =>
    call('move_path', { source, dest, overwrite })
  expect((await move('a.txt', 'b.txt')).output).toContain('already exists')
  expect((await move('src', 'b.txt', true)).output).toContain('cannot be replaced by a folder')
  expect((await move('a.txt', '../a.txt')).output).toMatch(/^PathEscapesWorkspace: /)
  // All three moves are turned down before the user is asked, the folder even though overwriting
  // was allowed.
  expect(asked).toEqual([])

  expect((await move('a.txt', 'b.txt', true)).output).toBe(`Moved: ${at('a.txt')} → ${at('b.txt')}`)
  // `new` does not exist yet, so this also covers the creation of parent folders.
  await move('src', 'new/place')
  expect([text('b.txt'), text('new/place/c.txt')]).toEqual(['a', 'c'])
  // `force` is undefined here because the key is left out for a source in the workspace.
  expect(asked.map(({ title, force }) => [title, force])).toEqual([
    ['Move (replace)', undefined],
    ['Move / rename', undefined],
  ])
})

test('a file from outside the workspace is always asked for', async () => {
  const { call, put, at, asked } = toolWorkspace()
  put('../outside/a.txt', '')
  put('../outside/b.txt', '')
  symlinkSync('../outside', at('link'))
  await call('move_path', { source: '../outside/a.txt', dest: 'a.txt' })
  await call('move_path', { source: 'link/b.txt', dest: 'b.txt' })
  // The second source is inside by name and outside by its real folder; both have to force the
  // question.
  expect(asked.map(({ force }) => force)).toEqual([true, true])
})

const OTHER_DRIVE = '/dev/shm'
/**
 * `rename` fails with EXDEV only between different devices, so a `/dev/shm` on the same device as
 * `/tmp` would not reach the copying branch.
 */
const hasOtherDrive = existsSync(OTHER_DRIVE) && statSync(OTHER_DRIVE).dev !== statSync('/tmp').dev

test.runIf(hasOtherDrive)('a folder moves to another drive whole', async () => {
  const { call, at } = toolWorkspace({ 'src/deep/a.txt': 'a' }, { fullAccess: true })
  symlinkSync('deep/a.txt', at('src/link'))
  const folder = mkdtempSync(`${OTHER_DRIVE}/varova-test-`)
  onTestFinished(() => rmSync(folder, { recursive: true }))
  expect(await call('move_path', { source: 'src', dest: `${folder}/src` })).toMatchObject({ ok: true })
  expect(existsSync(at('src'))).toBe(false)
  // The link has to arrive as a link, and the next check follows it: `src` is gone by then, so it
  // can only resolve inside the copied folder.
  expect(lstatSync(`${folder}/src/link`).isSymbolicLink()).toBe(true)
  expect(existsSync(`${folder}/src/link`)).toBe(true)
})
