import type { GitDiffPatch } from '../../../shared/workspace/git.ts'
import { actionError, NOT_A_REPO, reasonOf } from './errors.ts'
import { type GitOptions, type GitResult, git } from './run.ts'
import { status } from './status.ts'

/** Paths are names, not patterns: `[id].tsx` must not mean `i.tsx` too. */
const onPaths = (workspace: string, args: readonly string[], options?: GitOptions): Promise<GitResult> =>
  git(workspace, ['--literal-pathspecs', ...args], options)

/** Git as it is: what a repository would have other programs make of its files is left to them. */
export const PLAIN_DIFF = [
  '--no-color',
  '--no-ext-diff',
  '--no-textconv',
  '--submodule=short',
  '--ignore-submodules=dirty',
]

/** What is not staged yet, then what is; of one path or of the whole repository. */
export async function diff(workspace: string, path?: string): Promise<GitDiffPatch[]> {
  const run = (...options: string[]) =>
    onPaths(workspace, ['diff', ...options, ...PLAIN_DIFF, ...(path ? ['--', path] : [])])
  const [tree, index] = await Promise.all([run(), run('--cached')])
  const failed = [tree, index].find(({ code }) => code !== 0)
  if (failed && NOT_A_REPO.test(failed.stderr)) return []
  if (failed) throw actionError('git diff', failed, 'Check the repository is healthy and the path exists.')
  return [
    { path: path || '(working tree)', patch: tree.stdout },
    { path: path ? `${path} (staged)` : '(index)', patch: index.stdout },
  ].filter(({ patch }) => patch.trim())
}

/** Stages each path, or takes it back out of the index when a "!" stands before it. One failure stops no other. */
export async function stage(workspace: string, paths: readonly string[]): Promise<true> {
  const named = paths.filter((path) => path.trim())
  const added = named.filter((path) => !path.startsWith('!'))
  const takenOut = named.filter((path) => path.startsWith('!')).map((path) => path.slice(1).trim())
  const failures = [
    ...(await inBatches(added, 'add', (some) => add(workspace, some))),
    ...(await inBatches(await underBothNames(workspace, takenOut), 'reset', (some) =>
      onPaths(workspace, ['reset', 'HEAD', '--', ...some]),
    )),
  ]
  if (failures.length === 0) return true
  const count = failures.length
  throw new Error(`git stage failed for ${count} path(s): ${failures.join('; ')}. Check the paths and retry.`)
}

/** As many paths as one call of git is given: a command line has an end. */
const BATCH = 500

/** Git leaves a batch alone that has one bad path in it: it is halved until that path stands there with its reason. */
async function inBatches(
  paths: readonly string[],
  verb: string,
  work: (some: readonly string[]) => Promise<GitResult>,
  size = BATCH,
): Promise<string[]> {
  const failures: string[] = []
  for (let at = 0; at < paths.length; at += size) {
    const some = paths.slice(at, at + size)
    const result = await work(some)
    if (result.code === 0) continue
    if (some.length > 1) failures.push(...(await inBatches(some, verb, work, Math.ceil(some.length / 2))))
    else failures.push(`${some[0]}: git ${verb} failed (${reasonOf(result)})`)
  }
  return failures
}

async function add(workspace: string, paths: readonly string[]): Promise<GitResult> {
  const result = await onPaths(workspace, ['add', '--', ...paths], { asked: true })
  if (result.code === 0 || paths.length > 1) return result
  // Of a file whose deletion is staged there is nothing left to add. One is git's answer for "it differs".
  const staged = await onPaths(workspace, ['diff', '--cached', '--quiet', '--', ...paths])
  return staged.code === 1 ? { ...staged, code: 0 } : result
}

/** A renamed file is one change under two names: with the old one left behind, the next commit would delete it. */
async function underBothNames(workspace: string, paths: readonly string[]): Promise<string[]> {
  const { changed = [] } = (paths.length > 0 && (await status(workspace))) || {}
  const named = new Set(paths)
  const isAsked = (path: string) => named.has(path) || paths.some((folder) => path.startsWith(`${folder}/`))
  const old = changed.flatMap(({ path, from, staged }) => (from && staged && isAsked(path) ? [from] : []))
  return [...paths, ...old]
}
