/*
 * Searches the texts below a folder in three steps: it checks the root and the pattern, collects
 * file names, then has their lines tested. Count, length and time are all bounded, so a huge
 * folder gives a partial answer and not an endless wait.
 */
import { stat } from 'node:fs/promises'
import { join } from 'node:path'
import type { SearchHit } from '../../../../shared/workspace/files.ts'
import { assertSafeExistingRoot } from '../guards.ts'
import { searchExpression } from '../patterns/expressions.ts'
import { nameFilter } from '../patterns/globs.ts'
import { IGNORED_DIRS, loadVarovaIgnore } from '../patterns/ignore.ts'
import { noteWorkspaceRoot } from '../roots.ts'
import { matchFiles } from '../search/matchFiles.ts'
import { collectFiles } from '../search/walk.ts'
import { MAX_DEPTH } from './tree.ts'

const MAX_MS = 4000
/** Of these. In a huge folder, time must be left for the files that were found. */
const MAX_WALK_MS = 3000
const MAX_FILES = 4000
const MAX_PATTERN = 300
const LINES = { maxHits: 500, maxTested: 2000, maxChars: 200 }

/** The lines of a folder's texts that match a pattern. Silent about what it had to leave out. */
export async function searchFiles(root: string, pattern: string, include = ''): Promise<SearchHit[]> {
  const folder = await assertSafeExistingRoot(root, 'root')
  if (pattern === '') return []
  if (pattern.length > MAX_PATTERN) throw new Error('PATTERN_TOO_LONG')
  // Refuses a repeated group that holds a repeat itself, as in `(a+)+`: such an expression can
  // take exponential time.
  if (/\([^)]*[+*][^)]*\)[+*{]/.test(pattern)) throw new Error('PATTERN_TOO_COMPLEX')
  noteWorkspaceRoot(folder)
  const found = await stat(folder).catch((error) => {
    throw new Error(`SEARCH_ROOT_UNREADABLE: ${error.message}`)
  })
  if (!found.isDirectory()) throw new Error('SEARCH_ROOT_UNREADABLE: NOT_A_DIRECTORY')

  // Started before the walk, so both steps share it: a walk of 3 s leaves about 1 s for matching.
  const signal = AbortSignal.timeout(MAX_MS)
  const { files } = await collectFiles(folder, {
    maxFiles: MAX_FILES,
    maxDepth: MAX_DEPTH,
    ignored: IGNORED_DIRS,
    hides: loadVarovaIgnore(folder),
    wants: nameFilter(include),
    signal: AbortSignal.timeout(MAX_WALK_MS),
  })
  const rules = { ...LINES, expression: searchExpression(pattern) }
  const { hits } = await matchFiles(folder, files, rules, signal)
  // Hits name their files relative to the folder; joined to it, they keep the name the page knows
  // the folder by.
  return hits.map(({ file, line, text }) => ({ path: join(folder, file), line, text }))
}
