import { access, constants, lstat } from 'node:fs/promises'
import { join } from 'node:path'
import { mapLimited } from '../../../shared/base/async.ts'
import { SEARCH_IGNORED_DIRS } from '../files/patterns/ignore.ts'
import { isInside } from '../files/roots.ts'
import { checkpointsFolder } from './manifest.ts'
import type { RunGit } from './ownIndex.ts'

// Git reads all of an untracked file each time, and keeps what it has read.
const MAX_FILE_BYTES = 50 * 1024 * 1024
const MAX_TOTAL_BYTES = 200 * 1024 * 1024
/** Files looked at at the same time. */
const LOOKS = 16

/**
 * Folders that are left out because tools fill them, though people keep work of their own in such a folder too: the
 * user is told of them.
 */
export const MAYBE_OWN_DIRS: ReadonlySet<string> = new Set(
  'build dist out target vendor bin obj .vscode'.split(' '),
)

/** The untracked files that a commit can hold, and what it leaves out: large files, repositories and output. */
export async function untrackedFiles(
  run: RunGit,
  workspace: string,
): Promise<{ files: string[]; leftOut: string[] }> {
  // What tools have made is no work of the user's, also where nobody has told git to ignore it.
  const isTold = (name: string) => MAYBE_OWN_DIRS.has(name)
  const ignored = [...SEARCH_IGNORED_DIRS].flatMap((name) => (isTold(name) ? [] : ['-x', `${name}/`]))
  const found = namesIn(await run(['ls-files', '--others', '-z', '--exclude-standard', ...ignored]))
  const output = new Set<string>()
  const names = found.filter((name) => {
    const folders = name.split('/').slice(0, -1)
    const at = folders.findIndex((folder) => SEARCH_IGNORED_DIRS.has(folder))
    if (at !== -1) output.add(folders.slice(0, at + 1).join('/'))
    // In a workspace that holds our own data, a checkpoint would keep all earlier ones.
    return at === -1 && !isInside(checkpointsFolder(), join(workspace, name))
  })
  const sizes = await mapLimited(names, LOOKS, (name) => sizeOf(join(workspace, name)))

  const files: string[] = []
  const leftOut: string[] = []
  let total = 0
  for (const [at, name] of names.entries()) {
    const size = sizes[at] ?? 0
    const fits = size <= MAX_FILE_BYTES && total + size <= MAX_TOTAL_BYTES
    if (fits) total += size
    ;(fits ? files : leftOut).push(name.replace(/\/$/, ''))
  }
  return { files, leftOut: [...leftOut, ...output] }
}

/** Beyond all limits for what cannot be read as a file, such as a repository, which git names by its folder. */
async function sizeOf(path: string): Promise<number> {
  try {
    const found = await lstat(path)
    if (found.isSymbolicLink()) return 0
    await access(path, constants.R_OK)
    return found.isFile() ? found.size : Number.POSITIVE_INFINITY
  } catch {
    return Number.POSITIVE_INFINITY
  }
}

/** The tracked files that git was told not to look at, such as settings with the user's own passwords. */
export async function unwatchedFiles(run: RunGit): Promise<string[]> {
  const marked = namesIn(await run(['ls-files', '-v', '-z'])).filter((line) => /^[a-zS] /.test(line))
  // The marks of a sparse checkout are on files that are not there.
  const isSparse = async () =>
    (await run(['config', '--get', '--bool', '--default=false', 'core.sparseCheckout'])) === 'true\n'
  return marked.length === 0 || (await isSparse()) ? [] : marked.map((line) => line.slice(2))
}

/** Has git look at these files again. */
export async function watchFiles(run: RunGit, names: readonly string[]): Promise<void> {
  if (names.length === 0) return
  // One call takes only one of the marks away.
  for (const mark of ['assume-unchanged', 'skip-worktree'])
    await run(['update-index', `--no-${mark}`, '-z', '--stdin'], linesOf(names))
}

/** The submodules, of which a tree holds no files. One that was never fetched is an empty folder. */
export async function submodules(run: RunGit, workspace: string, tree: string): Promise<string[]> {
  const folders = namesIn(await run(['ls-tree', '-r', '-d', '-z', tree]))
  const names = folders.flatMap((line) => /^160000 commit \w+\t(.+)$/s.exec(line)?.[1] ?? [])
  const fetched = await mapLimited(names, LOOKS, (name) =>
    access(join(workspace, name, '.git')).then(
      () => true,
      () => false,
    ),
  )
  return names.filter((_, at) => fetched[at])
}

/** Names as git takes them. */
export const linesOf = (names: readonly string[]): string => names.map((name) => `${name}\0`).join('')
export const namesIn = (output: string): string[] => output.split('\0').filter(Boolean)
