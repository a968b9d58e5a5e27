import { relative, sep } from 'node:path'
import { readFolderFile } from '../folderFile.ts'
import { endsOf, IN_NAME, type Wildcard, wildcardsIn } from './wildcards.ts'

/** Folders that hold what tools have made. The agent's searches and overviews don't enter them. */
export const SEARCH_IGNORED_DIRS: ReadonlySet<string> = new Set(
  'node_modules .git dist build out target __pycache__ .venv venv .next'.split(' '),
)

/** What the page's tree, its search and the snapshots leave out: these, and what is seldom somebody's own work. */
export const IGNORED_DIRS: ReadonlySet<string> = new Set([
  ...SEARCH_IGNORED_DIRS,
  ...'.nuxt .cache coverage .varova .idea .vscode vendor bin obj'.split(' '),
])

interface IgnoreRule {
  /** A rule that shows again what an earlier one hides. */
  negated: boolean
  /** Begins at the top folder; any other rule may begin at every name of a path. */
  anchored: boolean
  pattern: Wildcard[]
}

export type IgnoreTest = (path: string, isFolder: boolean) => boolean

const MAX_BYTES = 32 * 1024
/** Rules that take longer were made to hold up the program, and hide nothing more. */
const MAX_MS = 500

/** What the folder's `.varovaignore` hides. Read once for each listing or search. */
export function loadVarovaIgnore(root: string): IgnoreTest {
  const rules = rulesIn(root)
  if (rules.length === 0) return () => false
  let spent = 0
  return (path, isFolder) => {
    if (spent > MAX_MS) return false
    const start = performance.now()
    const name = relative(root, path).split(sep).join('/')
    if (!name || name.startsWith('..')) return false
    const text = isFolder ? `${name}/` : name
    const names = [0, ...Array.from(text.matchAll(/\//g), (slash) => slash.index + 1)]
    const last = rules.findLast(({ pattern, anchored }) =>
      // What lies below a match is matched too.
      endsOf(pattern, text, anchored ? [0] : names).some((end) => end === text.length || text[end] === '/'),
    )
    spent += performance.now() - start
    return last !== undefined && !last.negated
  }
}

function rulesIn(root: string): IgnoreRule[] {
  const text = readFolderFile(root, '.varovaignore', MAX_BYTES)?.bytes.toString('utf8') ?? ''
  return text.split(/\r?\n/).flatMap(ignoreRule)
}

function ignoreRule(line: string): IgnoreRule[] {
  const text = line.trim()
  const negated = text.startsWith('!')
  const glob = (negated ? text.slice(1).trim() : text).replace(/^\.\//, '')
  if (!glob || glob.startsWith('#')) return []
  const pattern = wildcardsIn(glob.replace(/^\//, ''), IN_NAME)
  return [{ negated, anchored: glob.includes('/'), pattern }]
}
