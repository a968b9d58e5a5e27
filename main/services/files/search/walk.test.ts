/*
 * Checks which files collectFiles returns from a tree of three levels, in what order, and whether
 * it calls the walk complete.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { tempFolder } from '../../../../test/support/tempFolder.ts'
import { collectFiles } from './walk.ts'

// A limit of 3 is met exactly by three files and still counts as complete; with 2, the third file
// found makes it incomplete.
test.each([
  [{ maxFiles: 3 }, ['z.txt', 'a/x.txt', 'a/b/y.txt'], true],
  [{ maxFiles: 2 }, ['z.txt', 'a/x.txt'], false],
  [{ maxFiles: 1, wants: (path: string) => path.endsWith('y.txt') }, ['a/b/y.txt'], true],
  [{ maxFiles: 3, maxDepth: 1 }, ['z.txt', 'a/x.txt'], false],
  [{ maxFiles: 3, signal: AbortSignal.abort() }, [], false],
])('%j finds %j, and says whether that is all: %s', async (rules, files, isComplete) => {
  const folder = tempFolder()
  mkdirSync(join(folder, 'a/b'), { recursive: true })
  for (const name of ['a/b/y.txt', 'a/x.txt', 'z.txt']) writeFileSync(join(folder, name), '')
  expect(await collectFiles(folder, rules)).toEqual({ files, links: [], isComplete })
})
