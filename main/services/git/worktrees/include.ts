import { cp, lstat, mkdir, realpath } from 'node:fs/promises'
import { basename, dirname, join, relative, sep } from 'node:path'
import { messageOf } from '../../../../shared/base/messageOf.ts'
import { folderText } from '../../files/folderFile.ts'
import { followLink } from '../../files/links.ts'
import { realLocation } from '../../files/realLocation.ts'
import { isInside } from '../../files/roots.ts'
import { logLine } from '../../log/log.ts'

const MAX_ENTRIES = 64
const MAX_DEPTH = 6

/**
 * Copies what the project lists in `.worktreeinclude`, such as local settings that git ignores, into a new worktree.
 * Nothing that is there already is overwritten, and a failure leaves the worktree as it is.
 */
export async function copyIncluded(root: string, worktree: string): Promise<void> {
  try {
    const [from, to] = [await realpath(root), await realpath(worktree)]
    for (const entry of includedPaths(folderText(root, '.worktreeinclude'))) await copyEntry(entry, from, to)
  } catch (error) {
    logLine('warn', 'git', `.worktreeinclude was not copied whole: ${messageOf(error)}`)
  }
}

/** The paths in the list, without those that lead out of the project by their text. */
export function includedPaths(list: string): string[] {
  return list
    .split(/\r?\n/)
    .map((line) => line.trim())
    .filter((line) => line && !line.startsWith('#'))
    .slice(0, MAX_ENTRIES)
    .map((line) => line.replaceAll('\\', '/').replace(/^\.\//, ''))
    .filter((path) => !/^\/|^[a-z]:|\0/i.test(path))
    .map((path) => path.split('/').filter(Boolean))
    .filter((names) => names.length > 0 && !names.includes('..'))
    .map((names) => names.join('/'))
}

/** @param root the project, and `worktree` the new folder, both where they really lie */
async function copyEntry(entry: string, root: string, worktree: string): Promise<void> {
  // Links could bring files of the user's along, or take them elsewhere.
  const source = await followLink(join(root, entry), root)
  if (!source || source.kind === 'outside') return
  const target = join(worktree, entry)
  if (await lstat(target).catch(() => null)) return
  const place = await realLocation(target)
  if (!place || !isInside(worktree, place.path)) return
  await mkdir(dirname(target), { recursive: true })
  await cp(source.path, target, {
    recursive: true,
    errorOnExist: true,
    force: false,
    filter: (path) => isWanted(path, source.path),
  })
}

async function isWanted(path: string, top: string): Promise<boolean> {
  if (path === top) return true
  if (['node_modules', '.git'].includes(basename(path))) return false
  const found = await lstat(path)
  if (!found.isDirectory()) return found.isFile()
  return relative(top, path).split(sep).length <= MAX_DEPTH
}
