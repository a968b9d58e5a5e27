import type { Dirent } from 'node:fs'
import { readdir, stat } from 'node:fs/promises'
import { basename, isAbsolute, join } from 'node:path'
import type { TreeEntry } from '../../../../shared/workspace/files.ts'
import { assertSafeExistingRoot } from '../guards.ts'
import { IGNORED_DIRS, type IgnoreTest, loadVarovaIgnore } from '../patterns/ignore.ts'
import { confineActive, noteWorkspaceRoot } from '../roots.ts'

/** The deepest level that is listed; the top folder's own entries are level 0. */
export const MAX_DEPTH = 14
const MAX_ENTRIES = 6000

interface Walk {
  entries: number
  hides: IgnoreTest
}

/** The tree below a folder, for the page. Null when the path is no folder. */
export async function readDirTree(path: string): Promise<TreeEntry | null> {
  if (!path || !isAbsolute(path)) return null
  const root = confineActive() ? await assertSafeExistingRoot(path, 'root') : path
  noteWorkspaceRoot(path)
  const found = await stat(root).catch((error) => {
    throw new Error(`READ_DIR_FAILED: ${error.message}`)
  })
  if (!found.isDirectory()) return null
  const children = await walkDir(root, 0, { entries: 0, hides: loadVarovaIgnore(root) })
  return { type: 'dir', path: root, name: basename(root) || root, children }
}

async function walkDir(folder: string, level: number, walk: Walk): Promise<TreeEntry[]> {
  if (level > MAX_DEPTH || walk.entries >= MAX_ENTRIES) return []
  const found = await readdir(folder, { withFileTypes: true }).catch(() => [])
  const shown = found.filter(
    (entry) =>
      !IGNORED_DIRS.has(entry.name) &&
      !entry.name.startsWith('._') &&
      !walk.hides(join(folder, entry.name), entry.isDirectory()),
  )
  const nodes: TreeEntry[] = []
  for (const entry of shown.sort(inTreeOrder)) {
    if (walk.entries >= MAX_ENTRIES) break
    walk.entries += 1
    const { name } = entry
    const path = join(folder, name)
    if (entry.isDirectory()) {
      nodes.push({ name, path, type: 'dir', children: await walkDir(path, level + 1, walk) })
    } else {
      nodes.push({ name, path, type: 'file' })
    }
  }
  return nodes
}

const { compare } = new Intl.Collator()

function inTreeOrder(a: Dirent, b: Dirent): number {
  return (
    Number(b.isDirectory()) - Number(a.isDirectory()) || compare(a.name.toLowerCase(), b.name.toLowerCase())
  )
}
