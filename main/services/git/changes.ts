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
  const failures: string[] = []
  for (const entry of paths.filter((path) => path.trim())) {
    const path = entry.startsWith('!') ? entry.slice(1).trim() : entry
    const [verb, work] = path === entry ? (['add', add] as const) : (['reset', takeOut] as const)
    const result = await work(workspace, path)
    if (result.code !== 0) failures.push(`${path}: git ${verb} failed (${reasonOf(result)})`)
  }
  if (failures.length === 0) return true
  const count = failures.length
  throw new Error(`git stage failed for ${count} path(s): ${failures.join('; ')}. Check the paths and retry.`)
}

async function add(workspace: string, path: string): Promise<GitResult> {
  const result = await onPaths(workspace, ['add', '--', path], { asked: true })
  if (result.code === 0) return result
  // Of a file whose deletion is staged there is nothing left to add. One is git's answer for "it differs".
  const staged = await onPaths(workspace, ['diff', '--cached', '--quiet', '--', path])
  return staged.code === 1 ? { ...staged, code: 0 } : result
}

/** A renamed file is one change under two names: with the old one left behind, the next commit would delete it. */
async function takeOut(workspace: string, path: string): Promise<GitResult> {
  const { changed = [] } = (await status(workspace)) ?? {}
  const inside = changed.filter((change) => change.path === path || change.path.startsWith(`${path}/`))
  const oldNames = inside.flatMap(({ from, staged }) => (from && staged ? [from] : []))
  return onPaths(workspace, ['reset', 'HEAD', '--', path, ...oldNames])
}
