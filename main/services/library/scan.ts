/*
 * Looks for finished files in the app's own output folders, the downloads folders and the
 * workspaces. `wells` makes the list of folders, `walkAll` goes through them in order and `itemAt`
 * decides whether a file becomes an entry. All folders fill one map by path, so a file that two of
 * them reach is listed once. Calls that come shortly after one another share a result, and the
 * module also remembers how the last scan went.
 */
import { lstat, readdir } from 'node:fs/promises'
import { dirname, join, resolve } from 'node:path'
import { messageOf } from '../../../shared/base/messageOf.ts'
import type { LibraryItem, LibraryScanHealth } from '../../../shared/learned/library.ts'
import { platform } from '../../platform/index.ts'
import { isFolder } from '../files/isFolder.ts'
import { listAllowedRoots } from '../files/roots.ts'
import { getSettings } from '../settings/store.ts'
import { kindOfFile } from './kinds.ts'

/**
 * Counts files that were accepted; `MAX_ENTRIES` counts whatever is looked at.
 */
const MAX_SCAN_PER_ROOT = 600
/** The sources of a big project are passed over one by one at every listing. */
const MAX_ENTRIES = 20_000
const MAX_SCAN_ROOTS = 16
/**
 * Folders below the workspace: a file in `1/2/3/4` is found, one in `1/2/3/4/5` is not.
 */
const WORKSPACE_SCAN_DEPTH = 4
/** The page lists again after each tool result. */
const SHARED_MS = 1000

const USERDATA_WELLS = 'artifacts exports generated downloads download images output out media'.split(' ')
const SCAN_SKIP_DIRS = new Set(
  '.git node_modules dist build .next .nuxt .cache coverage vendor __pycache__ secrets credentials .ssh .aws .gnupg'.split(
    ' ',
  ),
)
/**
 * Matches anywhere in the name, so `tokenizer.pdf` is passed over as well as `api_key.txt`. `.env`
 * must be followed by a dot or the end of the name.
 */
const SECRET_NAME_SCAN =
  /token|secret|credential|password|passwd|api[-_]?key|private[-_]?key|\.env(?:$|\.)|\.(?:pem|key|pfx|jks|p12)$/i
const DOWNLOADS = /^downloads?$/i

/** A folder where finished files are found. */
interface Well {
  folder: string
  depth: number
  isDownload: boolean
}

let health: LibraryScanHealth = { ok: true, wells: 0, found: 0 }
/**
 * Holds the promise and not its result, so that calls made during a walk wait for that walk
 * instead of starting another.
 */
let last: { key: string; at: number; items: Promise<LibraryItem[]> } | null = null

export const libraryScanHealth = (): LibraryScanHealth => ({ ...health })

/** Finished files that lie where such files usually lie. Empty when looking for them has failed. */
export async function scanArtifactWells(now = Date.now()): Promise<LibraryItem[]> {
  try {
    const found = wells()
    // When the folders change, for example by a new recent path, the old result no longer fits and
    // is not used.
    const key = JSON.stringify(found)
    if (!last || last.key !== key || now - last.at >= SHARED_MS)
      last = { key, at: now, items: walkAll(found) }
    return await last.items
  } catch (error) {
    health = { ok: false, wells: 0, found: 0, error: messageOf(error) }
    return []
  }
}

async function walkAll(all: Well[]): Promise<LibraryItem[]> {
  const found = new Map<string, LibraryItem>()
  let walked = 0
  for (const well of all) {
    // Many of the usual folders do not exist; they are skipped and not counted as walked.
    if (!(await isFolder(well.folder))) continue
    await walk(well, found)
    walked++
  }
  health = { ok: true, wells: walked, found: found.size }
  return [...found.values()]
}

async function walk(well: Well, found: Map<string, LibraryItem>): Promise<void> {
  // Both limits belong to one well and are shared by all its subfolders. Once one is used up, the
  // calls further out stop at their next entry too.
  let filesLeft = MAX_SCAN_PER_ROOT
  let entriesLeft = MAX_ENTRIES
  await visit(well)

  async function visit({ folder, depth, isDownload }: Well): Promise<void> {
    // A folder that cannot be read counts as empty, so the rest of the scan goes on.
    for (const entry of await readdir(folder, { withFileTypes: true }).catch(() => [])) {
      if (filesLeft === 0 || entriesLeft === 0) return
      entriesLeft--
      const path = join(folder, entry.name)
      if (entry.isDirectory()) {
        // At depth 0 the files of a folder are still taken, but its subfolders are not entered.
        if (depth > 0 && !SCAN_SKIP_DIRS.has(entry.name))
          await visit({
            folder: path,
            depth: depth - 1,
            isDownload: isDownload || DOWNLOADS.test(entry.name),
          })
      } else if (entry.isFile() && !found.has(path)) {
        // The well that comes first decides the kind, as a path already found is not looked at
        // again.
        const item = await itemAt(path, entry.name, isDownload)
        if (!item) continue
        found.set(path, item)
        filesLeft--
      }
    }
  }
}

async function itemAt(path: string, name: string, isDownload: boolean): Promise<LibraryItem | null> {
  const kind = kindOfFile(name)
  // The name is tested before the disk is asked, which spares an `lstat` for each source file.
  if (!kind || SECRET_NAME_SCAN.test(name)) return null
  // The file may have gone since the folder was read; then it is left out.
  const file = await lstat(path).catch(() => null)
  if (!file?.isFile() || file.size === 0) return null
  return {
    // The same at every scan, so that the page can name it later.
    id: `scan_${Buffer.from(path).toString('base64url')}`,
    kind: kind === 'file' && isDownload ? 'download' : kind,
    title: name,
    path,
    createdAt: file.mtimeMs,
    size: file.size,
    origin: 'scan',
  }
}

function wells(): Well[] {
  const { paths } = platform()
  const userData = resolve(paths.userData())
  const own = USERDATA_WELLS.map((name) => ({
    folder: join(userData, name),
    depth: 3,
    isDownload: DOWNLOADS.test(name),
  }))
  // As a downloads folder, any of these would mark unrelated files as downloads, so such a setting
  // is ignored.
  const tooWide = [paths.temp(), dirname(userData), userData].map((path) => resolve(path))
  const downloads = placesOf([paths.downloads(), process.env.VAROVA_DOWNLOADS_DIR ?? ''])
    .filter((folder) => !tooWide.includes(folder))
    .map((folder) => ({ folder, depth: 2, isDownload: true }))
  // Recent paths come first, so they keep their place when there are more than 16. The user data
  // folder is taken out before the cut because it has a well of its own.
  const workspaces = placesOf([
    ...getSettings().recentPaths,
    ...listAllowedRoots(),
    ...(process.env.VAROVA_WORKSPACES ?? '').split(/[;|]/),
  ])
    .filter((folder) => folder !== userData)
    .slice(0, MAX_SCAN_ROOTS)
    .map((folder) => ({ folder, depth: WORKSPACE_SCAN_DEPTH, isDownload: false }))

  // The first well for a folder wins. A downloads folder that is also a workspace thus keeps its
  // download mark and its depth of 2.
  const byFolder = new Map<string, Well>()
  for (const well of [{ folder: userData, depth: 0, isDownload: false }, ...own, ...downloads, ...workspaces])
    if (!byFolder.has(well.folder)) byFolder.set(well.folder, well)
  return [...byFolder.values()]
}

/**
 * Blank entries go first, since `resolve` would turn them into the current folder. Duplicates are
 * removed after resolving, when different spellings of a path have become equal.
 */
const placesOf = (paths: string[]): string[] => [
  ...new Set(paths.filter((path) => path.trim()).map((path) => resolve(path.trim()))),
]
