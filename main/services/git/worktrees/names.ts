import { basename, dirname, join, resolve } from 'node:path'
import { WORKTREE_NAME_RE } from '../../../../shared/workspace/git.ts'
import { isInside } from '../../files/roots.ts'

/** The name in its one form; throws for what can't be one. */
export function cleanWorktreeName(name: string): string {
  const clean = name.trim().toLowerCase()
  if (WORKTREE_NAME_RE.test(clean)) return clean
  throw new Error(
    'INVALID_NAME: use 1-40 characters of a-z, 0-9, dash or underscore, starting with a letter or digit.',
  )
}

/** A name made of whatever somebody has called the work; null when nothing of it is left. */
export function sanitizeWorktreeName(name: string): string | null {
  const clean = name
    .toLowerCase()
    .replace(/[^a-z0-9_-]+/g, '-')
    .replace(/^-+|-+$/g, '')
    .slice(0, 40)
  return WORKTREE_NAME_RE.test(clean) ? clean : null
}

export const worktreeBranch = (name: string): string => `vavedi/${name}`

/** Beside the workspace, so that neither holds the other. */
export const worktreePath = (root: string, name: string): string =>
  join(dirname(resolve(root)), `vavedi-${name}`)

/** What a worktree is called by its folder; "varova-" is the older form. */
export const worktreeName = (path: string): string =>
  basename(path).replace(/^(?:vavedi|varova)-(?=.)/, '') || path

/** The folder of a worktree. Throws where it would be the workspace itself, or lie in it. */
export function assertWorktreeTarget(root: string, name: string): string {
  const target = worktreePath(root, cleanWorktreeName(name))
  if (isInside(resolve(root), target)) throw unsafeTarget(target, name)
  return target
}

export const unsafeTarget = (target: string, name: string): Error =>
  new Error(
    `UNSAFE_PATH: refused worktree path "${target}" for "${name}" — it is not a direct sibling of the workspace. Use a short slug of a-z, 0-9, dash or underscore and open the repository from a normal folder.`,
  )
