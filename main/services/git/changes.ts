import type { GitDiffPatch } from '../../../shared/workspace/git.ts'
import { actionError, NOT_A_REPO, reasonOf } from './errors.ts'
import { type GitResult, git } from './run.ts'

/** Paths are names, not patterns: `[id].tsx` must not mean `i.tsx` too. */
const onPaths = (workspace: string, args: readonly string[]): Promise<GitResult> =>
  git(workspace, ['--literal-pathspecs', ...args])

/** What is not staged yet, then what is; of one path or of the whole repository. */
export async function diff(workspace: string, path?: string): Promise<GitDiffPatch[]> {
  const run = (...options: string[]) =>
    onPaths(workspace, ['diff', ...options, '--no-color', '--no-ext-diff', ...(path ? ['--', path] : [])])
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
    const [verb, ...options] = path === entry ? ['add'] : ['reset', 'HEAD']
    const result = await onPaths(workspace, [verb, ...options, '--', path])
    if (result.code !== 0) failures.push(`${path}: git ${verb} failed (${reasonOf(result)})`)
  }
  if (failures.length === 0) return true
  const count = failures.length
  throw new Error(`git stage failed for ${count} path(s): ${failures.join('; ')}. Check the paths and retry.`)
}
