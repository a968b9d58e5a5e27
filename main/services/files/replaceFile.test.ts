/*
 * Replaces real files in a temp folder and looks at what survives: rights, symbolic links and hard
 * links. The last test plays a program start, with notes in the user-data folder deciding which
 * leftovers `clearOldParts` removes.
 */
import { spawnSync } from 'node:child_process'
import {
  chmodSync,
  existsSync,
  linkSync,
  lstatSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { tempFolder } from '../../../test/support/tempFolder.ts'
import { clearOldParts, startPart } from './part.ts'
import { replaceFile } from './replaceFile.ts'

let userData: string
let folder: string
let file: string

beforeEach(() => {
  userData = tempFolder()
  vi.stubEnv('VAVEDI_TEST_USERDATA', userData)
  folder = tempFolder()
  file = join(folder, 'run.sh')
  writeFileSync(file, 'a long old text')
})

test('a file keeps its rights and its links', async () => {
  chmodSync(file, 0o751)
  const [link, second] = [join(folder, 'link'), join(tempFolder(), 'second')]
  symlinkSync('run.sh', link)
  await replaceFile(link, 'new')
  expect(lstatSync(link).isSymbolicLink()).toBe(true)
  // With a second name the link count is 2, so the text is written over in place; a rename would
  // leave `second` with 'new'.
  linkSync(file, second)
  await replaceFile(file, 'newer')
  expect(readFileSync(second, 'utf8')).toBe('newer')
  expect(statSync(file).mode & 0o777).toBe(0o751)
  expect(readdirSync(folder).sort()).toEqual(['link', 'run.sh'])
})

test('a link to a file that is not there yet makes it', async () => {
  const link = join(folder, 'link')
  symlinkSync('made.txt', link)
  await replaceFile(link, 'new')
  expect(readFileSync(join(folder, 'made.txt'), 'utf8')).toBe('new')
})

test('what a kill has left half written goes at the next start, and nothing else', async () => {
  const mine = startPart(file)
  writeFileSync(mine.path, 'ne')
  const notes = join(userData, 'unfinished')
  // The child has ended once `spawnSync` returns, so no process has its number and its notes count
  // as abandoned.
  const { pid } = spawnSync('true')
  const [torn, whole] = [join(folder, 'other.part'), join(folder, 'work')]
  mkdirSync(whole)
  writeFileSync(torn, 'ne')
  writeFileSync(join(notes, `${pid}-a`), torn)
  // `work` lacks the `.part` ending, so only its note goes and the folder stays.
  writeFileSync(join(notes, `${pid}-b`), whole)

  const noted = readdirSync(notes)
  await clearOldParts()
  // The part of this process stays, because its note is still in `open`.
  expect([torn, whole, mine.path].map((path) => existsSync(path))).toEqual([false, true, true])
  mine.clear()
  // What still works in this process may be writing something of its own.
  const left = readdirSync(notes).filter((name) => noted.includes(name))
  expect([left, readdirSync(folder).sort()]).toEqual([[], ['run.sh', 'work']])
})
