import type { GitBranch, GitBranchOptions } from '../../../shared/workspace/git.ts'
import { actionError, NOT_A_REPO } from './errors.ts'
import { git } from './run.ts'

/** The name of a branch, also one that is still to be made; null for what git takes for no name, or for an option. */
async function branchName(workspace: string, given: string): Promise<string | null> {
  const name = given.trim()
  if (!name || name.startsWith('-')) return null
  const { code, stdout, stderr } = await git(workspace, ['check-ref-format', '--branch', name])
  // For "the branch before this one", git says which that is.
  if (code === 0) return stdout.trim()
  return stderr.includes('not a valid branch name') ? null : name
}

export async function listBranches(workspace: string): Promise<GitBranch[]> {
  const format = '--format=%(refname:lstrip=2)%09%(objectname:short)%09%(HEAD)'
  const result = await git(workspace, ['for-each-ref', format, 'refs/heads'])
  if (result.code === 0) return result.stdout.split(/\r?\n/).filter(Boolean).map(branchOf)
  if (NOT_A_REPO.test(result.stderr)) return []
  throw actionError('git branch list', result, 'Open a valid git repository and retry.')
}

function branchOf(line: string): GitBranch {
  const [name = '', hash = '', head] = line.split('\t')
  return { name, hash, current: head === '*' }
}

const OVERWRITES = /would be overwritten|local changes|uncommitted changes|would overwrite/i
const CONFLICT = /unmerged|conflict|merge in progress|resolve your current index|index first/i

/** Switches to a branch. What the user has not committed is never lost. */
export async function checkout(workspace: string, branch: string): Promise<true> {
  const ref = await branchName(workspace, branch)
  if (!ref) throw new Error('INVALID_REF: use a branch name that git allows (no blanks, no leading dash).')
  // Without the dashes a folder of that name would count too, and git would throw its edits away.
  const result = await git(workspace, ['checkout', ref, '--'], { asked: true })
  if (result.code === 0) return true

  const output = result.stdout + result.stderr
  if (OVERWRITES.test(output))
    throw new Error(
      `git checkout blocked: switching to "${ref}" would overwrite your local changes. Commit or stash them first, then retry.`,
    )
  // A missing branch may be named after a conflict.
  if (CONFLICT.test(output) && !output.includes('invalid reference'))
    throw new Error(
      'git checkout blocked: the repository has unresolved conflicts (or an in-progress merge). Resolve them, or run git merge --abort, before switching branches.',
    )
  throw actionError(
    'git checkout',
    result,
    'Use git branch --list to see available branches, or create one first (git checkout -b <name>).',
  )
}

export async function createBranch(
  workspace: string,
  name: string,
  { startPoint = '', checkout = false }: GitBranchOptions = {},
): Promise<GitBranch> {
  const branch = await branchName(workspace, name)
  if (!branch)
    throw new Error('INVALID_BRANCH: use a name that git allows (no blanks, no leading dash, no "..").')
  const start = startPoint.trim() ? [await existingStart(workspace, startPoint)] : []
  const verb = checkout ? ['checkout', '-b'] : ['branch']
  const result = await git(workspace, [...verb, branch, ...start], { asked: true })
  if (result.code !== 0) {
    const reason = (result.stderr.trim() || result.stdout.trim()).slice(0, 400)
    throw new Error(`git branch create failed: ${reason}. Pick a different name or check the start point.`)
  }
  // A branch of a repository without commits has no hash yet.
  const { code, stdout } = await git(workspace, ['rev-parse', '--short', `refs/heads/${branch}`])
  return { name: branch, hash: code === 0 ? stdout.trim() : '', current: checkout }
}

async function existingStart(workspace: string, startPoint: string): Promise<string> {
  const start = startPoint.trim()
  if (start.startsWith('-'))
    throw new Error('INVALID_START_POINT: use a branch, tag or commit ref (no leading dash).')
  const { code } = await git(workspace, ['rev-parse', '--verify', `${start}^{commit}`])
  if (code === 0) return start
  throw new Error(
    `BRANCH_START_MISSING: the start point "${start}" does not exist (unborn HEAD?). Commit first or pass an existing ref.`,
  )
}
