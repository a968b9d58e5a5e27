import type { TreeEntry } from '../../shared/workspace/files.ts'

/**
 * What is left of the tree when only names that contain `needle` count, which is written small. A folder stays for what
 * is left in it, or empty for its own name.
 */
export function filterTreeByName(entry: TreeEntry, needle: string): TreeEntry | null {
  const isNamed = entry.name.toLowerCase().includes(needle)
  if (entry.type === 'file') return isNamed ? entry : null
  const children = (entry.children ?? []).flatMap((child) => filterTreeByName(child, needle) ?? [])
  return children.length > 0 || isNamed ? { ...entry, children } : null
}

/** Every folder, the given one first, each before those in it. */
export const collectDirPaths = (entry: TreeEntry): string[] =>
  entry.type === 'dir' ? [entry.path, ...(entry.children ?? []).flatMap(collectDirPaths)] : []

/** Nobody reads an exact figure beyond it. */
const COUNTED = 4000

/** What lies below the root, up to 4,001 entries. */
export function countTreeEntries(root: TreeEntry | null): { files: number; dirs: number } {
  const count = { files: 0, dirs: 0 }
  const visit = (entry: TreeEntry) => {
    if (count.files + count.dirs > COUNTED) return
    count[entry.type === 'dir' ? 'dirs' : 'files'] += 1
    entry.children?.forEach(visit)
  }
  root?.children?.forEach(visit)
  return count
}

/** All files below the root, however many. */
export const countFiles = (root: TreeEntry | null): number =>
  (root?.children ?? []).reduce((sum, entry) => sum + (entry.type === 'file' ? 1 : countFiles(entry)), 0)
