import { resolve } from 'node:path'
import { mapLimited } from '../../../../shared/base/async.ts'
import type { WorktreeInfo } from '../../../../shared/workspace/git.ts'
import { realLocation } from '../../files/realLocation.ts'
import { actionError } from '../errors.ts'
import { git } from '../run.ts'
import { worktreeName, worktreePath } from './names.ts'

const MAX_DIRTY_CHECKS = 12
const CHECKS_AT_ONCE = 4
const DIRTY_CHECK_TIMEOUT_MS = 5000

/** The repository's worktrees, the main one first. Of the first few it is also told whether they have changes. */
export async function listWorktrees(root: string): Promise<WorktreeInfo[]> {
  const found = await registeredWorktrees(root)
  const looked = await mapLimited(found.slice(0, MAX_DIRTY_CHECKS), CHECKS_AT_ONCE, withChanges)
  return [...looked, ...found.slice(MAX_DIRTY_CHECKS)]
}

/** The worktree of a short name, which may also be the main one, by its folder. */
export async function resolveWorktree(root: string, name: string): Promise<WorktreeInfo | null> {
  const short = name.trim().toLowerCase()
  if (!short) return null
  const found = await findWorktree(root, short)
  return found ? withChanges(found) : null
}

async function withChanges(worktree: WorktreeInfo): Promise<WorktreeInfo> {
  const dirty = await isDirty(worktree.path)
  return dirty === undefined ? worktree : { ...worktree, dirty }
}

/** In a folder that is called like it, a worktree of ours goes before the main one. */
export async function findWorktree(root: string, name: string): Promise<WorktreeInfo | undefined> {
  const worktrees = await registeredWorktrees(root).catch(() => [])
  const expected = (await realLocation(worktreePath(root, name)))?.path
  return worktrees.find(({ path }) => path === expected) ?? worktrees.find((each) => each.name === name)
}

/** Whether a worktree has changes that are not committed; undefined when git can't tell in time. */
export async function isDirty(path: string): Promise<boolean | undefined> {
  const { code, stdout } = await git(path, ['status', '--porcelain'], { timeoutMs: DIRTY_CHECK_TIMEOUT_MS })
  return code === 0 ? stdout.trim() !== '' : undefined
}

async function registeredWorktrees(root: string): Promise<WorktreeInfo[]> {
  const result = await git(root, ['worktree', 'list', '--porcelain'])
  if (result.code === 0) return parseWorktrees(result.stdout)
  throw actionError('git worktree list', result, 'Open a valid git repository and retry.')
}

/** A record has a line for each thing that git knows, and ends with an empty one. A bare repository has no files. */
export function parseWorktrees(output: string, createdAt = Date.now()): WorktreeInfo[] {
  return output.split(/\r?\n\r?\n/).flatMap((record) => {
    const lines = record.split(/\r?\n/)
    const fieldOf = (key: string) => lines.find((line) => line.startsWith(`${key} `))?.slice(key.length + 1)
    const given = fieldOf('worktree')
      ?.trim()
      .replace(/^"(.*)"$/, '$1')
    if (!given || lines.includes('bare')) return []
    const path = resolve(given)
    const branch = fieldOf('branch')?.replace(/^refs\/heads\//, '') ?? '(detached)'
    return [{ name: worktreeName(path), path, branch, createdAt }]
  })
}
