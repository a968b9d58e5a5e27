/*
 * Creates a worktree in a folder beside the workspace. Name, target path and base are checked
 * first, and each check throws, so git is told to write only once all of them hold. After the
 * checkout, the files that the project lists are copied in.
 */
import { lstat, realpath } from 'node:fs/promises'
import { dirname, resolve } from 'node:path'
import type { WorktreeInfo } from '../../../../shared/workspace/git.ts'
import { actionError, NOT_A_REPO } from '../errors.ts'
import { safeRef } from '../refs.ts'
import { git } from '../run.ts'
import { copyIncluded } from './include.ts'
import { assertWorktreeTarget, cleanWorktreeName, unsafeTarget, worktreeBranch } from './names.ts'

/** Checking out a large repository takes its time. */
export const GIT_SLOW_TIMEOUT_MS = 120_000

/** Makes a worktree beside the workspace, on a branch of its own that begins at `base`. */
export async function createWorktree(root: string, name: string, base = ''): Promise<WorktreeInfo> {
  const short = cleanWorktreeName(name)
  const path = assertWorktreeTarget(root, short)
  // A base of blanks counts as none: `'  '` trims to `''` and becomes `HEAD`.
  const start = await existingBase(root, base.trim() || 'HEAD')
  // In a folder inside a repository the one beside it would lie in the same files.
  if (await sharesFiles(dirname(path), root)) throw unsafeTarget(path, short)
  // `lstat` does not follow links, so a dangling link at this path counts as taken too.
  if (await lstat(path).catch(() => null))
    throw new Error(
      `WORKTREE_EXISTS: "${path}" already exists. Remove it with worktree_remove (force=true if dirty) or pick a different name.`,
    )

  const branch = worktreeBranch(short)
  const options = { timeoutMs: GIT_SLOW_TIMEOUT_MS, asked: true }
  // `-b` refuses a branch that exists already, such as one that `removeWorktree` kept for its
  // unmerged commits. The pattern below turns that into WORKTREE_EXISTS.
  const result = await git(root, ['worktree', 'add', path, '-b', branch, start], options)
  if (result.code !== 0) {
    const reason = (result.stderr.trim() || result.stdout.trim() || 'git worktree add failed').slice(0, 600)
    throw new Error(
      /already exists|already used|already checked out/i.test(reason)
        ? `WORKTREE_EXISTS: a worktree or branch named "${short}" already exists. Remove it with worktree_remove or pick a different name.`
        : `WORKTREE_ADD_FAILED: ${reason}. Check the workspace path and that the branch ${branch} is not in use.`,
    )
  }
  await copyIncluded(root, path)
  return { name: short, path, branch, createdAt: Date.now(), dirty: false }
}

async function existingBase(root: string, given: string): Promise<string> {
  const base = safeRef(given)
  if (!base)
    throw new Error(
      'INVALID_BASE: the worktree base must be a branch, tag or commit (1-120 letters, digits, dots, dashes or slashes; no ".."). Retry with base omitted (uses HEAD) or pass a ref such as "main".',
    )
  // `^{commit}` leads an annotated tag to its commit, and fails for a name that stands for a tree
  // or a blob.
  const look = (ref: string) => git(root, ['rev-parse', '--verify', `${ref}^{commit}`])
  const found = await look(base)
  if (found.code === 0) return base
  if (NOT_A_REPO.test(found.stderr))
    throw actionError('git worktree add', found, 'Open a valid git repository and retry.')
  // When `HEAD` itself was asked for, the first look has answered already. Otherwise a second one
  // tells a mistyped ref from a repository without commits.
  const isUnborn = base === 'HEAD' || (await look('HEAD')).code !== 0
  const why = isUnborn
    ? 'the repository has no commits yet (unborn HEAD)'
    : `the ref "${base}" does not exist`
  throw new Error(
    `WORKTREE_BASE_MISSING: cannot create a worktree because ${why}. Commit your changes first (or pass base=<existing-branch-or-commit>), then retry.`,
  )
}

/** Whether a folder belongs to the files of the workspace's repository. */
async function sharesFiles(folder: string, root: string): Promise<boolean> {
  const [its, ours] = await Promise.all([repositoryOf(folder), repositoryOf(root)])
  // Two folders outside of any repository both give null, which must not count as sharing.
  return its !== null && its === ours
}

async function repositoryOf(folder: string): Promise<string | null> {
  // Git answers with one line for each option. The second may be relative to `folder`, so it is
  // resolved from there, and `realpath` lets folders reached through links compare as equal.
  const { code, stdout } = await git(folder, ['rev-parse', '--is-inside-work-tree', '--git-common-dir'])
  const [inFiles, place = ''] = stdout.trim().split(/\r?\n/)
  if (code !== 0 || inFiles !== 'true') return null
  return realpath(resolve(folder, place)).catch(() => null)
}
