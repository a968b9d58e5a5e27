import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { messageOf } from '../../shared/base/messageOf.ts'
import { platform, type Removable } from '../platform/index.ts'
import { logLine } from '../services/log/log.ts'
import { showWindow } from '../services/showWindow.ts'

let tray: Removable | null = null
let active = false

const log = (level: 'debug' | 'info' | 'warn', text: string) => logLine(level, 'tray', text)

/** Whether an icon is there by which a hidden window comes back. */
export const isTrayActive = (): boolean => active

/** Puts the icon into the desktop's panel, as soon and as long as there is one. */
export async function initTray(): Promise<void> {
  if (tray) return
  const made = await platform().tray({
    icon: trayIcon(),
    tooltip: 'Varova',
    menu: [
      { label: 'Show Varova', run: () => void showWindow() },
      null,
      {
        label: 'Quit',
        run() {
          log('info', 'menu: Quit')
          platform().quit()
        },
      },
    ],
    onClick: () =>
      void toggleWindow().catch((error) => log('warn', `click toggle failed: ${messageOf(error)}`)),
    shown(isShown) {
      active = isShown
      log('info', isShown ? 'initialised' : 'the icon is gone')
      if (!isShown) void showHidden()
    },
  })
  if (!made.ok) return log('warn', `disabled: ${made.error}`)
  tray = made
  if (!active) log('warn', 'no panel of this desktop shows icons: closing the window ends the program')
}

/** Comes first when the program quits: the window must close then, not hide. */
export function destroyTray(): void {
  tray?.remove()
  tray = null
  active = false
}

function trayIcon(): string | null {
  const resources = platform().paths.resources()
  const build = join(resources, '..', 'build')
  const candidates = [join(resources, 'icon.png'), join(build, 'icon.png'), join(build, 'icon.ico')]
  const found = candidates.find((path) => existsSync(path))
  if (!found) log('debug', 'no tray icon file found — using empty placeholder')
  return found ?? null
}

async function toggleWindow(): Promise<void> {
  const window = platform().window()
  if (!window) return log('debug', 'click: no live window')
  const { visible, minimized } = await window.status()
  if (visible && !minimized) window.hide()
  else await showWindow()
}

/** Without the icon a hidden window would have no way back. */
async function showHidden(): Promise<void> {
  const status = await platform()
    .window()
    ?.status()
    .catch(() => null)
  if (status && !status.visible) await showWindow()
}
