import type { Dirent } from 'node:fs'
import { readdir, stat } from 'node:fs/promises'
import { basename, isAbsolute, join } from 'node:path'
import { mapLimited } from '../../../../shared/base/async.ts'
import type { TreeEntry } from '../../../../shared/workspace/files.ts'
import { assertSafeExistingRoot } from '../guards.ts'
import { IGNORED_DIRS, type IgnoreTest, loadVarovaIgnore } from '../patterns/ignore.ts'
import { confineActive, noteWorkspaceRoot } from '../roots.ts'

/** The deepest level that is listed; the top folder's own entries are level 0. */
export const MAX_DEPTH = 14
const MAX_ENTRIES = 6000
/** A folder shows more files than that only when the deeper folders have left room. */
const FIRST_ENTRIES = 1000

/** Folders that are read at the same time. */
const AT_ONCE = 16

type Folder = TreeEntry & { children: TreeEntry[] }

interface Listing {
  folder: Folder
  /** All that is in it, folders first. */
  entries: TreeEntry[]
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
  const top: Folder = { type: 'dir', path: root, name: basename(root) || root, children: [] }
  await fill(top, loadVarovaIgnore(root))
  return top
}

/** Goes level by level: in a tree too large to be listed whole, what is missing lies deep. */
async function fill(top: Folder, hides: IgnoreTest): Promise<void> {
  let room = MAX_ENTRIES
  let folders = [top]
  const cut: Listing[] = []
  for (let level = 0; level <= MAX_DEPTH && room > 0 && folders.length > 0; level += 1) {
    const listings = await mapLimited(
      folders,
      AT_ONCE,
      async (folder): Promise<Listing> => ({
        folder,
        entries: await entriesOf(folder.path, hides),
      }),
    )
    // The room is shared out, from the smallest on: one huge folder must not take the place of all others.
    let waiting = listings.length
    for (const { folder, entries } of listings.sort((a, b) => a.entries.length - b.entries.length)) {
      const first = Math.max(FIRST_ENTRIES, entries.filter(isFolder).length)
      folder.children = entries.slice(0, Math.min(first, Math.ceil(room / waiting)))
      if (folder.children.length < entries.length) cut.push({ folder, entries })
      room -= folder.children.length
      waiting -= 1
    }
    folders = folders.flatMap(({ children }) => children.filter(isFolder))
  }
  for (const { folder, entries } of cut) {
    const shown = folder.children.length
    folder.children = entries.slice(0, shown + room)
    room -= folder.children.length - shown
  }
}

const isFolder = (entry: TreeEntry): entry is Folder => entry.children !== undefined

async function entriesOf(folder: string, hides: IgnoreTest): Promise<TreeEntry[]> {
  const found = await readdir(folder, { withFileTypes: true }).catch(() => [])
  const shown = found.filter(
    (entry) =>
      !IGNORED_DIRS.has(entry.name) &&
      !entry.name.startsWith('._') &&
      !hides(join(folder, entry.name), entry.isDirectory()),
  )
  return shown.sort(inTreeOrder).map((entry) => {
    const { name } = entry
    const path = join(folder, name)
    return entry.isDirectory() ? { name, path, type: 'dir', children: [] } : { name, path, type: 'file' }
  })
}

const { compare } = new Intl.Collator()

function inTreeOrder(a: Dirent, b: Dirent): number {
  return (
    Number(b.isDirectory()) - Number(a.isDirectory()) || compare(a.name.toLowerCase(), b.name.toLowerCase())
  )
}
