import type { Dirent } from 'node:fs'
import { readdir, realpath, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { type IgnoreTest, SEARCH_IGNORED_DIRS } from '../patterns/ignore.ts'
import { isInside } from '../roots.ts'

export interface WalkRules {
  maxFiles: number
  /** The deepest folder that is read; the top one is level 0. */
  maxDepth?: number
  /** Links to folders are followed while they stay in this one. Without it no link is. */
  linksWithin?: string | undefined
  /** The names of folders that are not entered. */
  ignored?: ReadonlySet<string>
  hides?: IgnoreTest
  /** Files of other names don't count. */
  wants?: (name: string) => boolean
  /** Ends the walk with what has been found. */
  signal?: AbortSignal
}

/** The regular files below a folder, by their paths from there, joined with "/". What can't be read is left out. */
export async function collectFiles(root: string, rules: WalkRules): Promise<string[]> {
  const { maxFiles, maxDepth = Number.POSITIVE_INFINITY, linksWithin, signal } = rules
  const { ignored = SEARCH_IGNORED_DIRS, hides = () => false, wants = () => true } = rules
  const files: string[] = []
  // A link may lead back to where it stands: each place is entered through a link only once.
  const entered = new Set([await realpath(root).catch(() => root)])
  const fence = linksWithin && (await realpath(linksWithin).catch(() => linksWithin))

  async function isEntered(entry: Dirent, path: string): Promise<boolean> {
    if (ignored.has(entry.name)) return false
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
      if (files.length >= maxFiles || signal?.aborted) return
      const path = join(folder, entry.name)
      if (hides(path, entry.isDirectory())) continue
      if (entry.isFile()) {
        if (wants(entry.name)) files.push(prefix + entry.name)
      } else if (level < maxDepth && (await isEntered(entry, path))) {
        await walk(path, `${prefix}${entry.name}/`, level + 1)
      }
    }
  }
  await walk(root, '', 0)
  return files
}
