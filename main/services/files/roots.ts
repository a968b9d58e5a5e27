import { realpathSync } from 'node:fs'
import { basename, dirname, isAbsolute, join, relative, resolve } from 'node:path'
import { platform } from '../../platform/index.ts'

/** A folder that may be touched: as it was given, and where it really lies when links lead to it. */
interface Root {
  path: string
  real: string
}

let workspace: Root | null = null
/** Once the user has chosen a workspace, listing another folder no longer changes it. */
let chosen = false
const extras = new Map<string, Root>()

/** Whether a path is a folder itself or lies in it. A first name that begins with two dots counts as outside. */
export function isInside(folder: string, path: string): boolean {
  const way = relative(folder, path)
  return !way.startsWith('..') && !isAbsolute(way)
}

/** Confines the page's file operations to a workspace; without one they are free. */
export function setConfineRoot(path: string | null): void {
  workspace = path?.trim() ? rootAt(path) : null
  chosen = true
}

/** Allows a further folder beside the workspace, for as long as the program runs. */
export function addAllowedRoot(path: string): void {
  const trimmed = path.trim()
  if (!isAbsolute(trimmed) || extras.has(resolve(trimmed))) return
  extras.set(resolve(trimmed), rootAt(trimmed))
}

/** The program's own folder, which the page may read and write like the workspace. */
export function ensureAppDataRoot(): void {
  addAllowedRoot(platform().paths.userData())
}

/** A folder that the page lists or searches becomes the workspace, until the user has chosen one. */
export function noteWorkspaceRoot(path: string): void {
  ensureAppDataRoot()
  if (!chosen) workspace = rootAt(path)
}

/** The folder that the page works in, when there is one. */
export const workspaceRoot = (): string | undefined => workspace?.path

export const confineActive = (): boolean => workspace !== null

/** The workspace first, then the other folders in the order in which they were added. */
export const listAllowedRoots = (): string[] => roots().map((root) => root.path)

export function isInsideAnyRoot(path: string): boolean {
  return rootFolders().some((folder) => isInside(folder, path))
}

/** Every allowed folder under both of its names. */
export function rootFolders(): string[] {
  return roots().flatMap(({ path, real }) => (path === real ? [path] : [path, real]))
}

const roots = (): Root[] => [...(workspace ? [workspace] : []), ...extras.values()]

const rootAt = (path: string): Root => ({ path: resolve(path), real: realFolder(resolve(path)) })

/** The real path, also of a folder that is still to be made. */
function realFolder(path: string): string {
  try {
    return realpathSync(path)
  } catch {
    const parent = dirname(path)
    return parent === path ? path : join(realFolder(parent), basename(path))
  }
}
