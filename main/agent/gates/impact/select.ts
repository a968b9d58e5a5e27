import { stat } from 'node:fs/promises'
import { posix, relative, resolve, sep } from 'node:path'
import { coverageOf } from './coverage.ts'
import { readTestFiles, SCRIPT_ENDINGS, testsImporting } from './imports.ts'
import { walkTestFiles } from './walk.ts'

export interface TestSelection {
  /** Paths from the workspace, joined with "/". Empty when the whole suite has to run. */
  tests: string[]
  /** One line that says how they were found. */
  note: string
}

const NONE: TestSelection = { tests: [], note: '' }

/** The test files that exercise what a run has changed: by coverage, else by imports, else by their names. */
export async function selectAffectedTests(
  workspace: string,
  changedFiles: readonly string[],
): Promise<TestSelection> {
  const places = changedFiles.map((path) => relative(workspace, resolve(workspace, path)))
  const changed = await filesAmong(
    workspace,
    places.map((path) => path.replaceAll(sep, '/')),
  )
  if (changed.length === 0) return NONE
  const all = await readTestFiles(workspace, await walkTestFiles(workspace))
  if (all.length === 0) return NONE

  const isCovered = coverageOf(workspace)
  const covered = changed.filter((path) => isCovered(resolve(workspace, path)))
  const exercising = testsImporting(all, covered)
  if (exercising.length > 0) {
    const share = `${covered.length}/${changed.length} changed file(s) are covered`
    const note = `coverage data present; ${share}; ${exercising.length} test file(s) exercise them`
    return { tests: exercising, note }
  }
  const importing = testsImporting(all, changed)
  if (importing.length > 0) {
    const note = `${importing.length}/${all.length} test file(s) import the changed modules`
    return { tests: importing, note }
  }
  const named = await filesAmong(workspace, changed.flatMap(namesOfTests))
  return named.length === 0
    ? NONE
    : { tests: named, note: `${named.length} test file(s) match the changed files by name` }
}

/** Where the tests of a file stand by custom. */
function namesOfTests(path: string): string[] {
  const { dir, name, ext } = posix.parse(path)
  const ending = ext.toLowerCase()
  if (ending === '.py') {
    return [posix.join(dir, `test_${name}.py`), `tests/test_${name}.py`, posix.join(dir, `${name}_test.py`)]
  }
  if (!SCRIPT_ENDINGS.includes(ending)) return []
  const beside = ['test.ts', 'test.tsx', 'test.js', 'spec.ts', 'spec.js'].map((end) => `${name}.${end}`)
  const apart = ['test.ts', 'test.js'].map((end) => `__tests__/${name}.${end}`)
  return [...beside, ...apart].map((file) => posix.join(dir, file))
}

/** Those of the paths that are regular files, each once. */
async function filesAmong(root: string, paths: readonly string[]): Promise<string[]> {
  const unique = [...new Set(paths)]
  const found = await Promise.all(
    unique.map((path) =>
      stat(resolve(root, path)).then(
        (each) => each.isFile(),
        () => false,
      ),
    ),
  )
  return unique.filter((_, index) => found[index])
}
