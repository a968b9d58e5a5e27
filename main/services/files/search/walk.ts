import type { Dirent } from 'node:fs'
import { readdir, realpath } from 'node:fs/promises'
import { join } from 'node:path'
import { followLink, type LinkEnd } from '../links.ts'
import { type IgnoreTest, SEARCH_IGNORED_DIRS } from '../patterns/ignore.ts'

export interface WalkRules {
  maxFiles: number
  /** The deepest folder that is read; the top one is level 0. */
  maxDepth?: number
  /** Links are followed while they stay in this folder. Without it no link is. */
  linksWithin?: string | undefined
  /** The names of folders that are not entered. */
  ignored?: ReadonlySet<string>
  hides?: IgnoreTest
  /** Other files don't count. Asked for the path from the top folder. */
  wants?: (path: string) => boolean
  /** Ends the walk with what has been found. */
  signal?: AbortSignal
}

/** Every path goes from the top folder, joined with "/". */
export interface Walk {
  /** Those nearest to the top folder come first. */
  files: string[]
  /** The links that were not followed, because of where they lead. */
  links: string[]
  /** False when there may be more files than these. */
  isComplete: boolean
}

/** The regular files below a folder. What can't be read is left out. */
export async function collectFiles(root: string, rules: WalkRules): Promise<Walk> {
  const { maxFiles, maxDepth = Number.POSITIVE_INFINITY, linksWithin, signal } = rules
  const { ignored = SEARCH_IGNORED_DIRS, hides = () => false, wants = () => true } = rules
  const walk: Walk = { files: [], links: [], isComplete: true }
  const fence = linksWithin === undefined ? null : await realpath(linksWithin).catch(() => linksWithin)
  // A link may lead back to where it stands: each place is entered through a link only once.
  const entered = new Set([await realpath(root).catch(() => root)])

  const folders = [{ prefix: '', level: 0 }]
  // The loop also visits what is added to the list on the way, and so goes level by level.
  for (const { prefix, level } of folders) {
    for (const entry of await readdir(join(root, prefix), { withFileTypes: true }).catch(() => [])) {
      if (signal?.aborted) return { ...walk, isComplete: false }
      const path = prefix + entry.name
      if (hides(join(root, path), entry.isDirectory())) continue
      const link = entry.isSymbolicLink() ? await followLink(join(root, path), fence) : null
      const kind = link?.kind ?? kindOf(entry)
      if (kind === 'file' && wants(path)) {
        if (walk.files.length === maxFiles) return { ...walk, isComplete: false }
        walk.files.push(path)
      }
      if (kind === 'file' || ignored.has(entry.name)) continue
      if (kind === 'outside') walk.links.push(path)
      if (kind !== 'folder' || (link && entered.has(link.path))) continue
      if (link) entered.add(link.path)
      if (level < maxDepth) folders.push({ prefix: `${path}/`, level: level + 1 })
      else walk.isComplete = false
    }
  }
  return walk
}

function kindOf(entry: Dirent): LinkEnd['kind'] | null {
  if (entry.isFile()) return 'file'
  return entry.isDirectory() ? 'folder' : null
}
