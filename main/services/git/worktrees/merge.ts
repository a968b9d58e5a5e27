import type { WorktreeMergeResult } from '../../../../shared/workspace/git.ts'
import { type GitResult, git } from '../run.ts'
import { GIT_SLOW_TIMEOUT_MS } from './create.ts'
import { cleanWorktreeName, worktreeBranch } from './names.ts'
import { removeWorktree } from './remove.ts'

/** Brings a worktree's branch into the one that the workspace is on, and removes the worktree when that went well. */
export async function mergeWorktree(root: string, name: string): Promise<WorktreeMergeResult> {
  const short = cleanWorktreeName(name)
  // Taking back our merge would take back the user's own, with every conflict that they have resolved.
  if ((await git(root, ['rev-parse', '--quiet', '--verify', 'MERGE_HEAD'])).code === 0)
    return failed('another merge is still under way')

  const before = (await git(root, ['rev-parse', 'HEAD'])).stdout.trim()
  const options = { timeoutMs: GIT_SLOW_TIMEOUT_MS, asked: true }
  const merge = await git(root, ['merge', '--no-edit', worktreeBranch(short)], options)
  if (merge.code !== 0) {
    await git(root, ['merge', '--abort'], { asked: true })
    return failed(reasonOf(merge))
  }
  const changed = await git(root, ['diff', '--name-only', '-z', before, 'HEAD'])
  // One with changes that are not committed stays.
  await removeWorktree(root, short).catch(() => {})
  return { ok: true, merged: changed.code === 0 ? changed.stdout.split('\0').filter(Boolean) : [] }
}

const failed = (reason: string): WorktreeMergeResult => ({
  ok: false,
  error: `MERGE_FAILED: ${reason}. Resolve the conflict in the main worktree or remove the worktree; the main branch was left unchanged.`,
})

const reasonOf = ({ timedOut, timeoutMs, stderr, stdout }: GitResult): string =>
  timedOut
    ? `merge timed out after ${timeoutMs}ms`
    : (stderr.trim() || stdout.trim() || 'git merge failed').slice(0, 1200)
