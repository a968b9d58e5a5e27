/*
 * Tests the path guards directly and through the file operations that rely on them, with real
 * links on disk. Each test gets a new folder that holds the workspace, a sibling outside it and
 * the app's data folder, so that an escape would land where it can be seen. Refusals are checked
 * by their code, and for a write also by what reaches the audit log and the page.
 */
import { existsSync, mkdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { tempFolder } from '../../../test/support/tempFolder.ts'
import { platform } from '../../platform/index.ts'
import { deletePath, readFile, renamePath, writeFile } from './forPage/operations.ts'
import { readDirTree } from './forPage/tree.ts'
import { assertSafePath, assertSafeWritePath } from './guards.ts'
import { isInside, listAllowedRoots, setConfineRoot } from './roots.ts'

let top: string
let ws: string
let outside: string

beforeEach(() => {
  top = tempFolder()
  ws = join(top, 'ws')
  outside = join(top, 'outside')
  for (const folder of [ws, outside, join(top, 'data')]) mkdirSync(folder)
  vi.stubEnv('VAVEDI_TEST_USERDATA', join(top, 'data'))
  setConfineRoot(ws)
})

// `/ws2/a` starts with the same letters as `/ws` but is not below it, so comparing the beginnings
// of the texts would not do.
test.each([
  ['/ws', '/ws', true],
  ['/ws', '/ws/a/b', true],
  ['/ws', '/ws2/a', false],
  ['/ws', '/', false],
  ['/ws', '/ws/..data', false],
  ['/', '/etc', true],
])('%s holds %s: %s', (folder, path, inside) => {
  expect(isInside(folder, path)).toBe(inside)
})

// `/ws/a/../b` has no `..` left once it is normalised; in a confined workspace the path as given
// is looked at too.
test.each([
  ['', 'PATH_REQUIRED'],
  ['a/b', 'PATH_MUST_BE_ABSOLUTE'],
  ['/ws/a\0b', 'PATH_INVALID'],
  ['//server/share', 'PATH_UNC_NOT_ALLOWED'],
  ['/ws/a/../b', 'PATH_TRAVERSAL'],
  ['/etc/hosts', 'PATH_OUTSIDE_WORKSPACE'],
])('%j is refused: %s', (path, code) => {
  expect(() => assertSafePath(path)).toThrow(code)
})

test('without a workspace a path is only normalised', async () => {
  setConfineRoot(null)
  expect(assertSafePath('/a/../etc')).toBe('/etc')
  // `.git` is open here, because protected folders are only checked while a workspace confines the
  // paths.
  expect(await assertSafeWritePath(join(ws, '.git/config'))).toBe(join(ws, '.git/config'))
})

test('a refusal names the argument', () => {
  expect(() => assertSafePath('/etc', 'terminal cwd')).toThrow('TERMINAL CWD_OUTSIDE_WORKSPACE')
})

describe('writing', () => {
  test.each(['.git/config', '.git', 'packages/app/node_modules/x/README', 'link/config'])(
    '%s is protected',
    async (path) => {
      mkdirSync(join(ws, '.git'))
      // `link/config` names no protected folder; only its real location in `.git` gives it away.
      symlinkSync(join(ws, '.git'), join(ws, 'link'))
      await expect(assertSafeWritePath(join(ws, path))).rejects.toThrow('PATH_PROTECTED_DIR')
      vi.stubEnv('VAROVA_ALLOW_PROTECTED_WRITES', '1')
      await expect(assertSafeWritePath(join(ws, path))).resolves.toBe(join(ws, path))
    },
  )

  test.each([
    ['out/new/deeper/x', 'out', ''],
    ['l', 'l', 'later.txt'], // its target would be made by the write
    ['chain', 'chain', '../ws/hop'],
  ])('%s does not lead out through a link', async (path, link, target) => {
    // `chain` points to `hop`, which is inside the workspace, and `hop` leads out: a look at the
    // first target alone is not enough.
    symlinkSync(join(outside, 'chained.txt'), join(ws, 'hop'))
    symlinkSync(join(outside, target), join(ws, link))
    const sent = vi.spyOn(platform(), 'send')

    await expect(writeFile(join(ws, path), 'x')).rejects.toThrow('PATH_OUTSIDE_WORKSPACE')

    // The audit log is the one thing written. The data folder can be listed because it is an
    // allowed root as well.
    expect(await readDirTree(join(top, 'data'))).toMatchObject({ children: [{ name: 'audit.jsonl' }] })
    // The guard has to run before `mkdir`, or the missing folders would already have been made
    // outside.
    expect(existsSync(join(outside, 'new'))).toBe(false)
    expect(existsSync(join(outside, 'later.txt'))).toBe(false)
    const audit = readFileSync(join(top, 'data/audit.jsonl'), 'utf8').trim().split('\n')
    expect(audit.map((line) => JSON.parse(line))).toMatchObject([
      { kind: 'fs_block', detail: { op: 'write' } },
    ])
    expect(sent).toHaveBeenCalledWith('plm:sec:fsBlock', {
      op: 'write',
      path: join(ws, path),
      error: 'PATH_OUTSIDE_WORKSPACE',
    })
  })

  test('a ".." behind another link counts from where that link leads', async () => {
    mkdirSync(join(outside, 'sub'))
    symlinkSync(join(outside, 'sub'), join(ws, 'd'))
    // By its text this is `later.txt` in the workspace; the system follows `d` first, so `..` ends
    // in `outside`.
    symlinkSync('d/../later.txt', join(ws, 'f'))
    await expect(writeFile(join(ws, 'f'), 'x')).rejects.toThrow('PATH_OUTSIDE_WORKSPACE')
    expect(existsSync(join(outside, 'later.txt'))).toBe(false)
  })

  test('a folder that is still to be made is inside when its parent is', async () => {
    await writeFile(join(ws, 'new/sub/file.txt'), 'text')
    expect(await readFile(join(ws, 'new/sub/file.txt'))).toBe('text')
  })
})

test('deleting and moving a link touches the link alone, also with a separator behind it', async () => {
  writeFileSync(join(outside, 'kept.txt'), '')
  symlinkSync(outside, join(ws, 'out'))
  // Deleting leaves only the last name unfollowed: the real location of its parent is still
  // checked, and here that is outside.
  await expect(deletePath(join(ws, 'out/kept.txt'))).rejects.toThrow('PATH_OUTSIDE_WORKSPACE')
  // With the separator kept, the system would go through the link; `resolve` drops it.
  await renamePath(`${join(ws, 'out')}/`, join(ws, 'moved'))
  await deletePath(`${join(ws, 'moved')}/`)
  expect(existsSync(join(ws, 'moved'))).toBe(false)
  expect(existsSync(join(outside, 'kept.txt'))).toBe(true)
})

test('the workspace itself cannot be deleted', async () => {
  // Deleting checks the real location of the parent, and the parent of the workspace lies outside
  // every root.
  await expect(deletePath(ws)).rejects.toThrow('PATH_OUTSIDE_WORKSPACE')
})

test('a workspace that is reached through a link can be listed, read and written', async () => {
  const linked = join(top, 'linked')
  symlinkSync(ws, linked)
  setConfineRoot(linked)
  await writeFile(join(linked, 'a.txt'), 'a')
  expect(await readFile(join(linked, 'a.txt'))).toBe('a')
  expect((await readDirTree(linked))?.children).toMatchObject([{ path: join(linked, 'a.txt') }])
  expect(listAllowedRoots()[0]).toBe(linked)
  await expect(writeFile(join(linked, '.git/x'), '')).rejects.toThrow('PATH_PROTECTED_DIR')
})

test('the first folder listed becomes the workspace until the user has chosen one', async () => {
  // New copies of the modules have no workspace yet; the one set before each test belongs to the
  // old copy.
  vi.resetModules()
  const roots = await import('./roots.ts')
  const fresh = await import('./forPage/tree.ts')
  await fresh.readDirTree(ws)
  expect(roots.listAllowedRoots()).toEqual([ws, join(top, 'data')])
  await expect(fresh.readDirTree(outside)).rejects.toThrow('ROOT_OUTSIDE_WORKSPACE')
  roots.setConfineRoot(outside)
  // Once the user has chosen, listing another allowed folder no longer moves the workspace.
  await fresh.readDirTree(join(top, 'data'))
  expect(roots.listAllowedRoots()[0]).toBe(outside)
})
