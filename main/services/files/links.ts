import { readlink, realpath, stat } from 'node:fs/promises'
import { basename } from 'node:path'
import { isInside } from './roots.ts'

export interface LinkEnd {
  kind: 'file' | 'folder' | 'outside'
  /** Where it really lies. */
  path: string
}

/**
 * What a link leads to. Only what lies in `fence`, the real path of a folder, is looked at; without one nothing is.
 * Null when the link is broken, or leads to what is neither file nor folder.
 */
export async function followLink(link: string, fence: string | null): Promise<LinkEnd | null> {
  try {
    const path = await realpath(link)
    if (fence === null || !isInside(fence, path)) return { kind: 'outside', path }
    const found = await stat(path)
    if (found.isFile()) return { kind: 'file', path }
    return found.isDirectory() ? { kind: 'folder', path } : null
  } catch {
    return null
  }
}

/** Names a link that is not followed, with the place that it holds. */
export async function linkLabel(link: string): Promise<string> {
  return `${basename(link)} -> ${await readlink(link).catch(() => '?')}`
}
