import { readFile, stat } from 'node:fs/promises'
import { join, posix } from 'node:path'
import { mapLimited } from '../../../../shared/base/async.ts'

/** Endings that an import may leave out. */
export const SCRIPT_ENDINGS = ['.ts', '.tsx', '.js', '.jsx', '.mjs', '.cjs']

/** Larger ones are data. */
const MAX_BYTES = 512 * 1024
const AT_ONCE = 8

const SCRIPT_IMPORT = /(?:from\s+|require\(\s*|import\s+)['"]([^'"]+)['"]/g
/** All that stands behind the word: `from src import price` names its module last. */
const PYTHON_IMPORT = /^[ \t]*(?:from|import)[ \t]+(.+)$/gm

/** Paths go from the project's folder, joined with "/". */
export interface TestFile {
  path: string
  imports: readonly string[]
}

/** What test files import, as far as their text tells. */
export async function readTestFiles(root: string, paths: readonly string[]): Promise<TestFile[]> {
  const files = await mapLimited(paths, AT_ONCE, async (path) => {
    const place = join(root, path)
    const size = await stat(place).then(
      (found) => found.size,
      () => 0,
    )
    if (size >= MAX_BYTES) return null
    const text = await readFile(place, 'utf8').catch(() => '')
    const form = isPython(path) ? PYTHON_IMPORT : SCRIPT_IMPORT
    return { path, imports: [...text.matchAll(form)].map(([, name = '']) => name) }
  })
  return files.filter((file) => file !== null)
}

/** The tests that import one of these files. Names decide, not folders: a test too many costs little. */
export const testsImporting = (tests: readonly TestFile[], changed: readonly string[]): string[] =>
  tests.filter((test) => changed.some((file) => reaches(test, file))).map(({ path }) => path)

function reaches({ path, imports }: TestFile, changed: string): boolean {
  if (isPython(path)) {
    const { name } = posix.parse(changed)
    return imports.some((text) => text.includes(name))
  }
  const module = `/${posix.basename(changed).replace(/\.[cm]?[jt]sx?$/i, '')}`
  return imports.some(
    (name) => `/${name.replaceAll('\\', '/')}`.endsWith(module) || leadsTo(path, name, changed),
  )
}

/** On many machines `./Auth` is the file `auth.ts` too. */
function leadsTo(test: string, name: string, changed: string): boolean {
  if (!name.startsWith('.')) return false
  const target = posix.join(posix.dirname(test), name).toLowerCase()
  return SCRIPT_ENDINGS.some((ending) => target + ending === changed.toLowerCase())
}

const isPython = (path: string): boolean => path.toLowerCase().endsWith('.py')
