import { readlink, realpath } from 'node:fs/promises'
import { basename, dirname, isAbsolute, join, sep } from 'node:path'

/** More links in one path than any system follows. */
const MAX_LINKS = 64

export interface RealLocation {
  /** Where a write to the path ends up. */
  path: string
  /** The nearest folder or file on the way there that exists. */
  existing: string
}

/**
 * Follows every link on a path, also one whose target does not exist yet: a write would create it there.
 * Null when nothing on the way exists, such as a missing drive.
 */
export async function realLocation(path: string, links = MAX_LINKS): Promise<RealLocation | null> {
  const real = await realpath(path).catch(() => null)
  if (real !== null) return { path: real, existing: real }

  const folder = dirname(path)
  const parent = folder === path ? null : await realLocation(folder, links)
  if (!parent) return null
  const target = await readlink(path).catch(() => null)
  if (target === null || links === 0) return { ...parent, path: join(parent.path, basename(path)) }
  // As text: a ".." behind another link means the folder that this link leads to.
  return realLocation(isAbsolute(target) ? target : parent.path + sep + target, links - 1)
}
