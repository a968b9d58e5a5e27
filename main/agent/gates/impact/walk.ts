import { basename } from 'node:path'
import { collectFiles } from '../../../services/files/search/walk.ts'

const MAX_FILES = 200
const MAX_DEPTH = 8
const MAX_ENTRIES = 6000

/** Built, fetched or cached: no tests of the project's own. */
const SKIPPED: ReadonlySet<string> = new Set([
  'node_modules',
  'dist',
  'dist-electron',
  'out',
  'build',
  'coverage',
  'release',
  '__pycache__',
  'venv',
  'target',
  'vendor',
  'tmp',
])

const TEST_NAMES = [
  /\.(?:test|spec)\.[cm]?[jt]sx?$/i,
  /(?:^|[._-])tests?\.[cm]?[jt]sx?$/i,
  /^test[\w.-]*\.py$|_test\.py$|^conftest\.py$/i,
]

const isTestFileName = (name: string): boolean => TEST_NAMES.some((form) => form.test(name))

/** The test files of a project, by their paths in it. In a large one some are missing. */
export async function walkTestFiles(root: string): Promise<string[]> {
  const enough = new AbortController()
  let seen = 0
  const { files } = await collectFiles(root, {
    maxFiles: MAX_FILES,
    maxDepth: MAX_DEPTH,
    ignored: SKIPPED,
    wants: (path) => isTestFileName(basename(path)),
    hides(path, isFolder) {
      if (++seen === MAX_ENTRIES) enough.abort()
      return isFolder && basename(path).startsWith('.')
    },
    signal: enough.signal,
  })
  return files
}
