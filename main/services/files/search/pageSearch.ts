/*
 * Searches the texts below a folder line by line and returns the matching lines with their paths.
 * searchFiles checks the root and the pattern, then hands one Search record down the recursion of
 * searchFolder, which passes the wanted files on to searchFile. Hits and the file count gather in
 * that shared record, so the limits and the deadline hold for the whole walk and not for one
 * folder. Reaching a limit ends the walk with what has been found.
 */
import { readdir, readFile, stat } from 'node:fs/promises'
import { join } from 'node:path'
import type { SearchHit } from '../../../../shared/workspace/files.ts'
import { isBinary } from '../binary.ts'
import { assertSafeExistingRoot } from '../guards.ts'
import { MAX_FILE_BYTES } from '../operations.ts'
import { IGNORED_DIRS, type IgnoreTest, loadVarovaIgnore } from '../patterns/ignore.ts'
import { type LineMatcher, lineMatcher } from '../patterns/lineMatcher.ts'
import { ANYTHING, exactly, fitsWhole } from '../patterns/wildcards.ts'
import { noteWorkspaceRoot } from '../roots.ts'
import { MAX_DEPTH } from '../tree.ts'

const MAX_SEARCH_FILES = 4000
const MAX_SEARCH_HITS = 500
const MAX_SEARCH_MS = 4000
const MAX_PATTERN = 300

interface Search {
  hits: SearchHit[]
  files: number
  deadline: number
  match: LineMatcher
  wanted: (name: string) => boolean
  hides: IgnoreTest
}

/** The lines of a folder's texts that match a pattern. Silent about what it had to leave out. */
export async function searchFiles(root: string, pattern: string, include?: string): Promise<SearchHit[]> {
  const folder = await assertSafeExistingRoot(root, 'root')
  if (pattern === '') return []
  if (pattern.length > MAX_PATTERN) throw new Error('PATTERN_TOO_LONG')
  // A repeated group that itself holds a repeat can take exponential time: "(a+)+" is refused
  // here, while "(ab)+" has no repeat inside and passes.
  if (/\([^)]*[+*][^)]*\)[+*{]/.test(pattern)) throw new Error('PATTERN_TOO_COMPLEX')
  noteWorkspaceRoot(folder)
  const found = await stat(folder).catch((error) => {
    throw new Error(`SEARCH_ROOT_UNREADABLE: ${error.message}`)
  })
  if (!found.isDirectory()) throw new Error('SEARCH_ROOT_UNREADABLE: NOT_A_DIRECTORY')

  const search: Search = {
    hits: [],
    files: 0,
    deadline: Date.now() + MAX_SEARCH_MS,
    match: lineMatcher(pattern),
    wanted: includeMatcher(include),
    hides: loadVarovaIgnore(folder),
  }
  await searchFolder(folder, 0, search)
  return search.hits
}

const isFull = ({ hits, files }: Search): boolean =>
  hits.length >= MAX_SEARCH_HITS || files >= MAX_SEARCH_FILES

async function searchFolder(folder: string, level: number, search: Search): Promise<void> {
  if (level > MAX_DEPTH) return
  for (const entry of await readdir(folder, { withFileTypes: true }).catch(() => [])) {
    // Asked again before each entry, so that after a deeper folder has stopped at a limit, the
    // levels above it stop too.
    if (isFull(search) || Date.now() > search.deadline) return
    const path = join(folder, entry.name)
    if (search.hides(path, entry.isDirectory())) continue
    if (entry.isDirectory()) {
      if (!IGNORED_DIRS.has(entry.name)) await searchFolder(path, level + 1, search)
    } else if (entry.isFile() && search.wanted(entry.name)) {
      // Counted before reading, so files that turn out too large, binary or unreadable use up the
      // limit as well.
      search.files += 1
      // One file that cannot be read is no reason to fail.
      await searchFile(path, search).catch(() => {})
    }
  }
}

async function searchFile(path: string, { hits, match, deadline }: Search): Promise<void> {
  if ((await stat(path)).size > MAX_FILE_BYTES) return
  const bytes = await readFile(path)
  if (isBinary(bytes)) return
  const lines = bytes.toString('utf8').split(/\r?\n/)
  // With 498 hits so far, 2 are left to ask for. Indexes count from 0, the lines of a hit from 1.
  for (const index of match(lines, MAX_SEARCH_HITS - hits.length, deadline)) {
    hits.push({ path, line: index + 1, text: (lines[index] ?? '').trim().slice(0, 200) })
  }
}

/** Compares a file's whole name; only the star is special. */
function includeMatcher(include = ''): (name: string) => boolean {
  if (!include) return () => true
  const pattern = include
    .toLowerCase()
    .split('')
    .map((char) => (char === '*' ? ANYTHING : exactly(char)))
  return (name) => fitsWhole(pattern, name.toLowerCase())
}
