/*
 * Removes a worktree's folder and then its branch, after checking that the registered path is the
 * expected one. The order matters: git refuses to delete a branch that a worktree still has
 * checked out. Without `force`, uncommitted changes stop the removal, and a branch that is not
 * merged is kept.
 */
import { lstat } from 'node:fs/promises'
import { realLocation } from '../../files/realLocation.ts'
import { git } from '../run.ts'
import { GIT_SLOW_TIMEOUT_MS } from './create.ts'
import { findWorktree, isDirty } from './list.ts'
import { assertWorktreeTarget, cleanWorktreeName, worktreeBranch } from './names.ts'

/** Removes a worktree with its branch. Only with `force` anything is lost that is committed nowhere else. */
export async function removeWorktree(root: string, name: string, force = false): Promise<true> {
  const short = cleanWorktreeName(name)
  const target = await registeredTarget(root, short)
  // When git can't tell, `isDirty` gives undefined and the removal goes on. Git then makes its own
  // check, as `--force` is not passed.
  if (!force && (await isDirty(target)))
    throw new Error(
      `WORKTREE_DIRTY: "${short}" has uncommitted changes. Commit or stash them in the worktree, or call worktree_remove with force=true to discard them.`,
    )
  await removeFolder(root, short, target, force)

  const branch = worktreeBranch(short)
  // `-D` skips git's own merge check, because `isMerged` has already compared the branch with the
  // workspace's `HEAD`.
  if (force || (await isMerged(root, branch))) await git(root, ['branch', '-D', branch], { asked: true })
  return true
}

/** Where the worktree lies; only the folder that we would have made for it is ever removed. */
async function registeredTarget(root: string, name: string): Promise<string> {
  const expected = assertWorktreeTarget(root, name)
  const found = await findWorktree(root, name)
  // A name that git doesn't know passes as well; `git worktree remove` then decides about the
  // path.
  if (!found || found.path === (await realLocation(expected))?.path) return expected
  throw new Error(
    `UNSAFE_PATH: the registered path for "${name}" ("${found.path}") is not the expected sibling "${expected}". Remove it manually after inspecting it, then retry.`,
  )
}

/**
 * The message alone is not enough: git also says this of an existing folder that is no worktree,
 * and that one must stay.
 */
const GONE = /not a working tree|does not exist|not a valid|invalid path/i

async function removeFolder(root: string, name: string, target: string, force: boolean): Promise<void> {
  const args = ['worktree', 'remove', ...(force ? ['--force'] : []), target]
  const result = await git(root, args, { timeoutMs: GIT_SLOW_TIMEOUT_MS, asked: true })
  if (result.code === 0) return
  const reason = (result.stderr.trim() || result.stdout.trim() || 'git worktree remove failed').slice(0, 600)
  if (!force && /dirty|modified|untracked/i.test(reason))
    throw new Error(
      `WORKTREE_DIRTY: "${name}" has uncommitted changes. Commit or stash them, or call worktree_remove with force=true to discard them.`,
    )
  // Somebody has deleted the folder by hand: git only has to forget it.
  const isGone = GONE.test(reason) && (await lstat(target).catch(() => null)) === null
  if (!isGone)
    throw new Error(
      `WORKTREE_REMOVE_FAILED: ${reason}. Check that the worktree still exists and is not locked.`,
    )
  // Until the record is pruned, the branch counts as checked out and could not be deleted.
  await git(root, ['worktree', 'prune'])
}

const isMerged = async (root: string, branch: string): Promise<boolean> =>
  (await git(root, ['merge-base', '--is-ancestor', `refs/heads/${branch}`, 'HEAD'])).code === 0
