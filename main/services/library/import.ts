/*
 * Adds a file or folder to the library index without copying or moving it. The path must first
 * pass the checks in `placeOf`, which answers with a text when it refuses; a path that is already
 * indexed returns its old entry, and otherwise a new entry is appended to the registry. Refusals
 * come back as values with `ok: false`.
 */
import { existsSync, realpathSync, type Stats, statSync } from 'node:fs'
import { resolve } from 'node:path'
import type { LibraryItem } from '../../../shared/learned/library.ts'
import { platform } from '../../platform/index.ts'
import { isInside } from '../files/roots.ts'
import { isLibraryKind, kindOfFile } from './kinds.ts'
import { changeRegistry, newItem, registry, titleOf } from './registry.ts'

/**
 * Only the path is required; what else is missing is filled in from the file.
 */
type Wish = { path: string } & Partial<Pick<LibraryItem, 'kind' | 'title' | 'sessionId' | 'origin'>>

/**
 * `persisted: false` can stand beside `ok: true`: the entry was added, but the index did not reach
 * the disk.
 */
type Imported =
  | { ok: true; item: LibraryItem; alreadyIndexed?: true; persisted?: boolean; error?: string }
  | { ok: false; error: string }

/** Takes a file or folder of the user's into the library, where it lies. */
export function importLibraryItem({ path: given, kind, title, sessionId, origin }: Wish): Imported {
  // A string is the reason for a refusal, an object the place that was found.
  const place = placeOf(String(given ?? '').trim())
  if (typeof place === 'string') return { ok: false, error: place }
  const { path, file } = place
  const known = registry().items.find((item) => item.path === path)
  if (known) return { ok: true, item: known, alreadyIndexed: true }

  const item = newItem({
    kind: isLibraryKind(kind) ? kind : file.isDirectory() ? 'file' : (kindOfFile(path) ?? 'file'),
    title: titleOf(title, path),
    path,
    ...(file.isFile() && { size: file.size }),
    ...(sessionId && { sessionId }),
    origin: origin || 'import',
  })
  // `shown` takes the path off the forgotten list, or a file that was once removed would stay
  // hidden from later scans.
  return { ok: true, item, ...changeRegistry((items) => [...items, item], { shown: [path] }) }
}

/** Where the file is, or what speaks against it. */
function placeOf(given: string): { path: string; file: Stats } | string {
  if (!given) return 'Choose a file or folder to import.'
  if (given.includes('\0')) return 'Invalid import path.'
  if (/^[\\/]{2}/.test(given)) return 'Network/UNC paths cannot be imported.'
  // Has to look at the text as given, since `resolve` would remove the `..`. Whole segments are
  // compared, so a name like `a..b` passes.
  if (given.split(/[\\/]/).includes('..')) return 'Path traversal is not allowed in imports.'
  const path = resolve(given)
  const { home, temp, userData } = platform().paths
  const roots = [home(), temp(), process.cwd(), userData()].map((root) => resolve(root))
  if (!roots.some((root) => isInside(root, path)))
    return 'Import is limited to your home, temporary, workspace and app folders.'
  try {
    // A link can lie inside a root and lead out of it, so the real place is checked as well. The
    // roots are made real too, because a root may itself be reached through a link. The entry
    // keeps the path before links are followed.
    const real = realpathSync(path)
    if (!roots.some((root) => isInside(existsSync(root) ? realpathSync(root) : root, real)))
      return 'Symlink points outside the allowed import folders.'
    const file = statSync(real)
    return file.isFile() || file.isDirectory()
      ? { path, file }
      : 'Only regular files and folders can be imported.'
  } catch {
    return 'That file or folder no longer exists.'
  }
}
