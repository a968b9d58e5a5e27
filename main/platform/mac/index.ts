import { readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { done, handOver, launch, run } from '../system/run.ts'
import type { SystemSurroundings } from '../system/types.ts'

const ANSWER_MS = 2800
const UTF8 = { LC_CTYPE: 'UTF-8' }

export const surroundings: SystemSurroundings = {
  // Texts go in as arguments, never as script.
  notify: ({ title, body }) =>
    done(
      'osascript',
      [
        '-e',
        'on run argv',
        '-e',
        'display notification (item 2 of argv) with title (item 1 of argv) sound name "default"',
        '-e',
        'end run',
        title,
        body,
      ],
      { timeoutMs: ANSWER_MS },
    ),
  notificationState: async () => 'granted',
  tray: async () => ({ ok: false, error: 'This system has no place for the icon.' }),
  globalShortcut: async () => ({ ok: false, error: 'This system gives no shortcuts for all windows.' }),

  clipboard: {
    async readText() {
      const { out } = await run('pbpaste', [], { env: UTF8, timeoutMs: ANSWER_MS })
      return { ok: true, text: out }
    },
    async writeText(text) {
      await handOver('pbcopy', [], text, ANSWER_MS, UTF8)
      return { ok: true }
    },
    async readImage() {
      const { out } = await run('osascript', ['-e', 'the clipboard as «class PNGf»'], {
        timeoutMs: ANSWER_MS,
      })
      const digits = /«data PNGf([0-9A-F]+)»/i.exec(out)?.[1]
      return { ok: true, png: digits ? Buffer.from(digits, 'hex') : null }
    },
  },

  async capture({ bounds: { x, y, width, height } }) {
    const file = join(tmpdir(), `vavedi-screen-${process.pid}-${Date.now()}.png`)
    try {
      const taken = await done('screencapture', ['-x', '-t', 'png', `-R${x},${y},${width},${height}`, file], {
        timeoutMs: ANSWER_MS,
      })
      if (!taken.ok) throw new Error(taken.error)
      return await readFile(file)
    } finally {
      await rm(file, { force: true })
    }
  },

  async launch(app) {
    const started = await launch('open', ['-a', app])
    return started.ok ? { ok: true, how: 'open -a' } : started
  },

  async memoryOf(pids) {
    const { out } = await run('ps', ['-o', 'rss=', '-p', pids.join(',')], { timeoutMs: ANSWER_MS })
    return out.split('\n').reduce((sum, kilobytes) => sum + Number(kilobytes) * 1024, 0)
  },

  hideWindow: async () => false,
  showWindow: async () => false,
}
