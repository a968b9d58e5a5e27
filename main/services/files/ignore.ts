import { readFileSync } from 'node:fs'
import { join, relative, sep } from 'node:path'

/** Folders that hold what tools produce, not what people write. */
export const IGNORED_DIRS: ReadonlySet<string> = new Set([
  'node_modules',
  '.git',
  'dist',
  'build',
  'out',
  'target',
  '__pycache__',
  '.venv',
  'venv',
  '.next',
  '.nuxt',
  '.cache',
  'coverage',
  '.varova',
  '.idea',
  '.vscode',
  'vendor',
  'bin',
  'obj',
])

interface IgnoreRule {
  /** A rule that shows again what an earlier one hides. */
  negated: boolean
  pattern: RegExp
}

export type IgnoreTest = (path: string, isFolder: boolean) => boolean

/** What the folder's `.varovaignore` hides. Read once for each listing or search. */
export function loadVarovaIgnore(root: string): IgnoreTest {
  const rules = rulesIn(root)
  return (path, isFolder) => {
    const name = relative(root, path).split(sep).join('/')
    if (!name || name.startsWith('..')) return false
    const folderForm = isFolder ? `${name}/` : name
    const last = rules.findLast(({ pattern }) => pattern.test(name) || pattern.test(folderForm))
    return last !== undefined && !last.negated
  }
}

function rulesIn(root: string): IgnoreRule[] {
  try {
    return readFileSync(join(root, '.varovaignore'), 'utf8').split(/\r?\n/).flatMap(ignoreRule)
  } catch {
    return []
  }
}

function ignoreRule(line: string): IgnoreRule[] {
  const text = line.trim()
  const negated = text.startsWith('!')
  const glob = (negated ? text.slice(1).trim() : text).replace(/^\.\//, '')
  if (!glob || glob.startsWith('#')) return []
  // A slash anywhere ties the pattern to the top folder.
  const start = glob.includes('/') ? '^' : '(?:^|/)'
  return [{ negated, pattern: new RegExp(`${start}${globSource(glob.replace(/^\//, ''))}(?:/|$)`, 's') }]
}

function globSource(glob: string): string {
  return glob.replace(/\*\*|[\s\S]/g, (part) => {
    if (part === '**') return '.*'
    if (part === '*') return '[^/]*'
    if (part === '?') return '[^/]'
    return escapePattern(part)
  })
}

/** The text as a pattern that matches nothing but itself. */
export const escapePattern = (text: string): string => text.replace(/[\\^$.*+?()[\]{}|/]/g, '\\$&')
