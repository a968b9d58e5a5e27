import { realpath, stat } from 'node:fs/promises'
import { homedir } from 'node:os'
import { resolve } from 'node:path'
import { messageOf } from '../../../shared/base/messageOf.ts'
import type { AppSettings } from '../../../shared/settings/settings.ts'
import { isInside } from '../../services/files/roots.ts'
import { HttpError } from '../../services/net/request.ts'

const OUTSIDE = 'workspace is outside the allowed roots'

/** The folder that a run from outside may work in: one that the user has opened, or below the home folder. */
export async function jailedWorkspace(
  value: string,
  { recentPaths }: Pick<AppSettings, 'recentPaths'>,
): Promise<string> {
  const path = value.trim()
  if (path === '' || /[\0\r\n]/.test(path)) throw new HttpError(400, 'workspace path is required')
  if (/^(?:\\\\|\/\/)/.test(path)) throw new HttpError(400, 'UNC paths are not allowed')
  // A URL, or a path that depends on where a drive happens to stand.
  if (/^[a-z][a-z\d+.-]*:\/\//i.test(path) || /^[a-z]:(?![\\/])/i.test(path))
    throw new HttpError(400, OUTSIDE)
  if (path.split(/[\\/]/).includes('..')) throw new HttpError(400, `${OUTSIDE} (path traversal)`)

  const folder = resolve(path)
  const roots = [...recentPaths, process.cwd(), homedir()]
    .filter((root) => root.trim())
    .map((root) => resolve(root))
  if (!roots.some((root) => isInside(root, folder))) throw new HttpError(400, OUTSIDE)
  try {
    // The home folder itself may be a link.
    const [real, ...realRoots] = await Promise.all([
      realpath(folder),
      ...roots.map((root) => realpath(root).catch(() => root)),
    ])
    if (!realRoots.some((root) => isInside(root, real)))
      throw new HttpError(400, 'workspace symlink escapes the allowed roots')
    if (!(await stat(real)).isDirectory()) throw new HttpError(400, 'workspace must be a directory')
    return folder
  } catch (error) {
    throw error instanceof HttpError ? error : new HttpError(400, messageOf(error))
  }
}
