/*
 * Gathers the Linux implementations of the desktop's features into one object, adding only the
 * icon's path, the refusal of shortcuts under Wayland and the sum of memory.
 */
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { commonPaths } from '../paths.ts'
import type { SystemSurroundings } from '../system/types.ts'
import { clipboard } from './clipboard.ts'
import { launch } from './launch.ts'
import { notificationState, notify } from './notify.ts'
import { capture } from './screen.ts'
import { tray } from './tray.ts'
import { grabKeys, hideWindow, showWindow } from './x11.ts'

export const surroundings: SystemSurroundings = {
  notify: (notice) => notify(notice, join(commonPaths.resources(), 'icon.png')),
  notificationState,
  tray,
  async globalShortcut(keys, run) {
    if (process.env.WAYLAND_DISPLAY) throw new Error('Wayland has no shortcuts for all windows.')
    // A failed grab rejects the whole call; it does not come back as an outcome with ok false.
    return { ok: true, remove: await grabKeys(keys, run) }
  },
  clipboard,
  capture,
  launch,
  async memoryOf(pids) {
    const sizes = await Promise.all(pids.map(ownBytes))
    return sizes.reduce((sum, size) => sum + size, 0)
  },
  hideWindow,
  showWindow,
}

/** Without the pages that several processes share, which would be counted for each. */
async function ownBytes(pid: number): Promise<number> {
  // A process may have ended meanwhile.
  const status = await readFile(`/proc/${pid}/status`, 'utf8').catch(() => '')
  // "RssAnon: 2048 kB" gives 2048 * 1024 = 2097152 bytes. A process that is gone, or a status
  // without that line, adds 0.
  return Number(/^RssAnon:\s*(\d+) kB$/m.exec(status)?.[1] ?? 0) * 1024
}
