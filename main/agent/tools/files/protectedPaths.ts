import { realpath } from 'node:fs/promises'
import { homedir } from 'node:os'
import { basename, dirname, join } from 'node:path'
import { isInside } from '../../../services/files/roots.ts'
import type { ToolContext } from '../../toolkit/context.ts'

/**
 * Whether no tool may take the path away: the system's folders, the user's own, the workspace, and whatever holds one of
 * them. All count by their real places too: `/usr/bin` is what `/bin` leads to.
 */
export async function isProtectedEntry(path: string, ctx: Pick<ToolContext, 'workspace'>): Promise<boolean> {
  const kept = [...DELETE_SYSTEM_ROOTS, homedir(), ctx.workspace]
  const real = await Promise.all(kept.map((folder) => realpath(folder).catch(() => folder)))
  const folders = [...kept, ...real].map((folder) => folder.toLowerCase())
  return [path, await realEntry(path)].some(
    (place) =>
      isProtectedDeletePath(place) || folders.some((folder) => isInside(place.toLowerCase(), folder)),
  )
}

/** Where an entry really lies. A link at the end is not followed: it is the link that goes. */
export async function realEntry(path: string): Promise<string> {
  const folder = await realpath(dirname(path)).catch(() => dirname(path))
  return join(folder, basename(path))
}

const DELETE_SYSTEM_ROOTS = new Set([
  ...['/usr', '/etc', '/var', '/bin', '/sbin', '/lib', '/lib64', '/boot', '/dev', '/proc', '/sys'],
  ...['/opt', '/srv', '/run', '/home', '/root', '/tmp'],
  ...['/windows', '/program files', '/program files (x86)', '/programdata', '/users'],
])

/** These are protected with everything in them. */
const DELETE_FORBIDDEN_RE =
  /^(?:[a-z]:)?(?:[\\/](?:windows|program files(?: \(x86\))?|programdata)(?:[\\/].*)?)?$/is

export function isProtectedDeletePath(path: string): boolean {
  const place = path.toLowerCase().replace(/[\\/]+$/, '')
  return (
    DELETE_SYSTEM_ROOTS.has(place) || place === homedir().toLowerCase() || DELETE_FORBIDDEN_RE.test(place)
  )
}
