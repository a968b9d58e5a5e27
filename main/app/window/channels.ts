/*
 * Takes requests from the page, checks what they carry and passes them on to the platform. A
 * picked folder is entered among the allowed roots before its path goes back to the page; if that
 * fails, the failure is logged and the page still gets the path.
 */
import { messageOf } from '../../../shared/base/messageOf.ts'
import type { MODELS } from '../../../shared/bridge/models.ts'
import type { WINDOW } from '../../../shared/bridge/window.ts'
import type { Forwards } from '../../ipc/forwards.ts'
import { textOf } from '../../ipc/hub.ts'
import { type MainWindow, platform } from '../../platform/index.ts'
import { addAllowedRoot, confineActive, setConfineRoot } from '../../services/files/roots.ts'
import { logFromPage } from '../../services/log/forPage.ts'
import { logLine } from '../../services/log/log.ts'
import { programFigures } from '../../services/metrics.ts'
import { isTrayActive } from '../tray.ts'

/** What the page asks of its own window, and of the program around it. */
export const windowHandlers: Forwards<typeof WINDOW & Pick<typeof MODELS, 'appMetrics'>> = {
  async win(action) {
    const window = platform().window()
    if (!window) return false
    // An unknown action is skipped without an error. True means that there was a window, not that
    // something was done.
    await ACTIONS.get(action)?.(window)
    return true
  },

  async openFolderDialog() {
    const folder = await platform().pickFolder()
    if (folder) allowFolder(folder)
    return folder
  },

  log: logFromPage,

  appMetrics: async () => ({ ...(await programFigures()), tray: isTrayActive() }),

  async openExternal(url) {
    const text = textOf(url)
    // `new URL` throws on text it can't parse, so this check has to come first.
    if (!URL.canParse(text)) return false
    const { protocol, href } = new URL(text)
    return /^https?:$/.test(protocol) && (await platform().openExternal(href)).ok
  },
}

/**
 * A map finds nothing under inherited names such as `constructor`, as a plain object would.
 */
const ACTIONS = new Map<unknown, (window: MainWindow) => unknown>([
  ['min', (window) => window.minimize()],
  ['max', async (window) => ((await window.status()).maximized ? window.restore() : window.maximize())],
  ['close', (window) => window.close()],
])

/** The first folder becomes the workspace. A later one, such as the target of a clone, must not lock it out. */
function allowFolder(folder: string): void {
  try {
    if (confineActive()) {
      addAllowedRoot(folder)
    } else {
      setConfineRoot(folder)
      logLine('info', 'security', `confine root set to ${folder}`)
    }
  } catch (error) {
    logLine('warn', 'security', `confine root failed: ${messageOf(error)}`)
  }
}
