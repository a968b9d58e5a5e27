import { statSync } from 'node:fs'
import { realpath, stat } from 'node:fs/promises'
import { join, posix } from 'node:path'
import { isInside } from '../files/roots.ts'

export interface Found {
  kind: 'file' | 'folder'
  /** Where it really lies. */
  path: string
  size: number
}

/** The path of a request with a single way to write it, which never climbs above "/". */
export const tidyPath = (path: string): string => posix.normalize(`/${path}`)

/** What lies under a name in a folder, wherever links lead; null when that is outside, or neither file nor folder. */
export async function findContained(root: string, name: string): Promise<Found | null> {
  try {
    const path = join(root, tidyPath(name))
    const [fence, real] = await Promise.all([realpath(root), realpath(path)])
    if (!isInside(root, path) || !isInside(fence, real)) return null
    const found = await stat(real)
    if (found.isFile()) return { kind: 'file', path: real, size: found.size }
    return found.isDirectory() ? { kind: 'folder', path: real, size: found.size } : null
  } catch {
    return null
  }
}

export function hasFile(folder: string, name: string): boolean {
  try {
    return statSync(join(folder, name)).isFile()
  } catch {
    return false
  }
}
