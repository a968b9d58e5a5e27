import type { Dirent } from 'node:fs'
import { readdir, realpath, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { isInside } from '../roots.ts'

/** Folders that hold what tools have made. Searches and overviews don't enter them. */
export const SEARCH_IGNORED_DIRS: ReadonlySet<string> = new Set(
  'node_modules .git dist build target __pycache__ .venv venv .next out'.split(' '),
)

export interface WalkLimits {
  maxFiles: number
  /** The deepest folder that is read; the top one is level 0. */
  maxDepth?: number
  /** Links to folders are followed while they stay in this one. Without it no link is. */
  linksWithin?: string | undefined
}

/** The regular files below a folder, by their paths from there, joined with "/". What can't be read is left out. */
export async function collectFiles(root: string, limits: WalkLimits): Promise<string[]> {
  const { maxFiles, maxDepth = Number.POSITIVE_INFINITY, linksWithin } = limits
  const files: string[] = []
  // A link may lead back to where it stands: each place is entered through a link only once.
  const entered = new Set([await realpath(root).catch(() => root)])
  const fence = linksWithin && (await realpath(linksWithin).catch(() => linksWithin))

  async function isEntered(entry: Dirent, path: string): Promise<boolean> {
    if (SEARCH_IGNORED_DIRS.has(entry.name)) return false
    if (entry.isDirectory()) return true
    if (!fence || !entry.isSymbolicLink()) return false
    const target = await realpath(path).catch(() => null)
    if (target === null || entered.has(target) || !isInside(fence, target)) return false
    if (!(await stat(target)).isDirectory()) return false
    entered.add(target)
    return true
  }

  async function walk(folder: string, prefix: string, level: number): Promise<void> {
    for (const entry of await readdir(folder, { withFileTypes: true }).catch(() => [])) {
      if (files.length >= maxFiles) return
      const path = join(folder, entry.name)
      if (entry.isFile()) files.push(prefix + entry.name)
      else if (level < maxDepth && (await isEntered(entry, path)))
        await walk(path, `${prefix}${entry.name}/`, level + 1)
    }
  }
  await walk(root, '', 0)
  return files
}
