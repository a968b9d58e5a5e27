/*
 * Fixes how a path given by the model becomes an absolute one, and which of these may be written.
 * The first tests only resolve, and there a path may lead out of the workspace; the last one uses
 * real folders and links to check that writeTarget rejects such a path unless full access is on.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { mkdir, symlink, writeFile } from 'node:fs/promises'
import { homedir } from 'node:os'
import { join, relative } from 'node:path'
import { expect, test } from 'vitest'
import { tempFolder } from '../../../test/support/tempFolder.ts'
import { PathEscapesWorkspace, pathResolveNote, resolveInWorkspace, writeTarget } from './paths.ts'

const ctx = { workspace: '/ws/app', fullAccess: false }

// Blank input gives an empty path, not the workspace itself. "~ada" is an ordinary name, since
// only a lone "~" or "~/" means the home folder.
test.each([
  [undefined, ''],
  ['src/a.ts', '/ws/app/src/a.ts'],
  ['../b/./c', '/ws/b/c'],
  ['~', homedir()],
  ['~/notes.txt', join(homedir(), 'notes.txt')],
  ['~ada/notes.txt', '/ws/app/~ada/notes.txt'],
  ['\u202A ~/notes.txt', join(homedir(), 'notes.txt')],
  [' ', ''],
  ['\u200Bsrc/\u202Ea.ts', '/ws/app/src/a.ts'], // marks that come along when a name is copied
])('the path %s means %s', (raw, path) => {
  expect(resolveInWorkspace(raw, ctx)).toBe(path)
})

test('names are found however their letters are written, and new ones keep their joiners', () => {
  const family = '👨\u200D👩\u200D👧'
  const workspace = join(tempFolder(), `کتاب\u200Cها cafe\u0301`)
  // The last name ends in a no-break space, which a plain trim would remove and so miss the file.
  const names = ['می\u200Cخواهم.md', `${family}.txt`, 'cafe\u0301.txt', 'ls\u00A0']
  mkdirSync(join(workspace, family), { recursive: true })
  for (const name of names) writeFileSync(join(workspace, name), '')
  const found = (raw: string) => relative(workspace, resolveInWorkspace(raw, { workspace }))

  for (const name of names) {
    expect(found(name)).toBe(name)
    expect(found(join(workspace, name))).toBe(name)
  }
  expect(found('میخواهم.md')).toBe(names[0])
  // The typed é is one character while the name on disk has e plus an accent, and the trailing
  // mark is ignored.
  expect(found('caf\u00E9.txt\u200B')).toBe(names[2])
  // No such file exists to match, so the copied direction mark goes but the joiner inside the new
  // name stays.
  expect(found(`${family}/\u202Aنیم\u200Cفاصله.md`)).toBe(`${family}/نیم\u200Cفاصله.md`)
})

test('a note tells how a relative path was read', () => {
  expect(pathResolveNote('a.ts', '/ws/app/a.ts', ctx)).toBe(
    '\nPath resolution: "a.ts" is relative — resolved against workspace "/ws/app" to "/ws/app/a.ts".',
  )
  expect(pathResolveNote('~/a.ts', join(homedir(), 'a.ts'), ctx)).toBe('')
})

test('a write stays inside the workspace, links included', async () => {
  const root = tempFolder()
  const workspace = join(root, 'ws')
  await mkdir(join(workspace, 'src'), { recursive: true })
  await mkdir(join(root, 'outside'))
  await writeFile(join(root, 'outside', 'old.txt'), '')
  await symlink('../outside', join(workspace, 'link'))
  // The link's target does not exist yet, so a write through it would create a file outside.
  await symlink('../outside/new.txt', join(workspace, 'dangling.txt'))
  const target = (raw: string, fullAccess = false) => writeTarget(raw, { workspace, fullAccess })

  expect(await target('')).toBe('')
  expect(await target('src/new/deep.ts')).toBe(join(workspace, 'src/new/deep.ts'))
  // "../ws2/x" begins with the same text as the workspace path, so comparing bare prefixes would
  // let it in.
  for (const path of ['../x', '../ws2/x', 'link/old.txt', 'link/new.txt', 'link/a/b/c.txt', 'dangling.txt'])
    await expect(target(path), path).rejects.toThrow(PathEscapesWorkspace)
  // Full access lifts the limit, and the path comes back with its link unresolved.
  expect(await target('link/old.txt', true)).toBe(join(workspace, 'link/old.txt'))
})
