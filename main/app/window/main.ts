/*
 * Creates the window and reacts to what happens to it: closing, failed loads, a dead page, a first
 * paint that doesn't come. `createWindow` only prepares the window; the page comes with a separate
 * call of `loadPage`, which the retries and revivals use again. Failed loads are counted per
 * window and dead pages for the whole run, and when either count is used up the user gets a
 * message instead of another attempt.
 */
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { PUSHES, QUIET, QUIET_PUSHES, REQUESTS } from '../../../shared/bridge/index.ts'
import { readField } from '../../../shared/settings/field.ts'
import { fields } from '../../../shared/settings/fields.ts'
import { type LoadFailure, type MainWindow, platform } from '../../platform/index.ts'
import { logLine } from '../../services/log/log.ts'
import { getSettings } from '../../services/settings/store.ts'
import { keepVersion } from '../../services/updates/folder.ts'
import { pageFolder } from '../page/serve.ts'
import { readSwitches } from '../switches.ts'
import { isTrayActive } from '../tray.ts'
import { pageAddress } from './address.ts'
import { effectsOff, turnEffectsOff } from './effects.ts'
import { MENU_KEYS, sendMenuAction } from './menu.ts'
import { watchShot, watchSmoke } from './smoke.ts'
import { boundsKeeper, keepOnScreen, loadWindowState } from './state.ts'

const OPTIONS = { minWidth: 1100, minHeight: 680, background: '#232A2E' }
const MAX_RETRIES = 3
/**
 * Multiplied by the number of the attempt, so the waits are 600, 1200 and 1800 ms.
 */
const RETRY_STEP_MS = 600
const FIRST_PAINT_MS = 20_000
/** How often a dead page is brought back before the user is told instead. */
const MAX_REVIVALS = 2

/**
 * Kept outside `createWindow` and never set back, so a page that keeps dying can't be reloaded for
 * ever.
 */
let revivals = 0

/**
 * Opens the one window, empty at first, and keeps its page alive. The program ends with it. `pageLeft` is told when a
 * page has gone, whatever comes in its place; `firstLoad` when the first one has loaded.
 */
export async function createWindow(pageLeft: () => void, firstLoad: () => void): Promise<void> {
  const index = join(pageFolder(), 'index.html')
  // Checked before the window exists, so that a missing page leads to a message and not to an
  // empty window.
  if (!existsSync(index)) return refuseToStart(index)

  const switches = readSwitches()
  const state = loadWindowState()
  const keeper = boundsKeeper()
  let shown = false
  let loads = 0
  let retries = 0
  let retry: NodeJS.Timeout | undefined

  // Uses `window`, which is assigned below, so it must not run before the platform has returned
  // the window.
  const show = () => {
    shown = true
    window.show()
  }
  const window: MainWindow = platform().createWindow(
    {
      ...OPTIONS,
      ...state,
      bridge: { requests: REQUESTS, quiet: QUIET, pushes: PUSHES, quietPushes: QUIET_PUSHES },
      accelerators: MENU_KEYS,
    },
    {
      closeAsked() {
        // The window is hidden only if there is a tray icon to bring it back and the setting asks
        // for it. Otherwise the close goes ahead.
        const closes = !isTrayActive() || !closesToTray()
        if (!closes) window.hide()
        return closes
      },
      closed() {
        // Bounds changed in the last moments may still be waiting for their timer, so they are
        // written before the program quits.
        keeper.save()
        clearTimeout(retry)
        // A timer left running would try to show a window that is gone.
        clearTimeout(watchdog)
        smoke?.stop()
        platform().quit()
      },
      boundsChanged: keeper.changed,
      pageLeft,
      firstPaint() {
        show()
        // Follows a real first paint only; the forced show of the watchdog doesn't come through
        // here.
        keepVersion()
      },
      loaded(url) {
        logLine('info', 'load', `did-finish-load ${url}`)
        // Loads after a retry or a revival finish here too, but must not count as the first.
        if (loads++ === 0) firstLoad()
        if (switches.shot) void watchShot(window, switches.shot)
      },
      loadFailed(failure) {
        logLine('error', 'load', `did-fail-load ${failure.code} ${failure.description} ${failure.url}`)
        if (retries === MAX_RETRIES) return tellLoadFailed(failure)
        // Raised before the wait is worked out, so the first retry waits 600 ms and not zero.
        retries++
        retry = setTimeout(loadPage, RETRY_STEP_MS * retries)
      },
      pageGone(reason, exitCode) {
        logLine('error', 'renderer', `render-process-gone: ${reason} exitCode=${exitCode}`)
        if (reason === 'clean-exit') return
        if (revivals === MAX_REVIVALS) return tellPageGone(reason)
        revivals++
        // The revived page gets its full number of load attempts again.
        retries = 0
        // Must come before the load, because the address is built from the state of the effects.
        breakEffects()
        loadPage()
      },
      answers: (responsive) =>
        responsive
          ? logLine('info', 'renderer', 'renderer responsive')
          : logLine('warn', 'renderer', 'renderer unresponsive'),
      console: ({ level, text, source, line }) => logLine(level, 'renderer', `${text} (${source}:${line})`),
      bridgeFailed: (script, error) => logLine('error', 'renderer', `${script} ${error}`),
      menu: sendMenuAction,
    },
  )
  // Without a first paint the window would stay hidden, with nothing for the user to see or close.
  const watchdog = setTimeout(() => {
    if (shown) return
    logLine('error', 'boot', `ready-to-show did not fire within 20s — forcing show. url=${window.url()}`)
    show()
  }, FIRST_PAINT_MS)
  const smoke = switches.smoke ? watchSmoke(window) : null
  // Not awaited: the window needn't wait for the list of displays and is moved afterwards if
  // necessary.
  void keepOnScreen(state)
}

function closesToTray(): boolean {
  try {
    return readField(fields.closeToTray, getSettings())
  } catch {
    // If the setting can't be read, closing really closes, so the program doesn't stay behind in
    // the tray unasked.
    return false
  }
}

/** Only when the hub is there to answer what the page asks first. */
export function loadPage(): void {
  // The address is built anew on each load, so a page revived after a crash gets `fx=off`. Without
  // a window nothing happens.
  platform().window()?.load(pageAddress(readSwitches(), effectsOff()))
}

async function refuseToStart(index: string): Promise<void> {
  logLine('error', 'boot', `bundle incomplete — missing ${index}`)
  // Awaited, so that the exit doesn't cut the message off.
  await platform().errorBox(
    'VAVEDI — installation problem',
    `The app bundle is incomplete (missing ${index}). Please reinstall VAVEDI.`,
  )
  platform().exit(1)
}

/** A graphics driver is the usual reason for a page's death; without effects it has less to stumble over. */
function breakEffects(): void {
  // A second crash finds the effects off already and neither writes the marker nor logs again.
  if (effectsOff()) return
  turnEffectsOff()
  logLine('warn', 'renderer', 'visual effects disabled after renderer crash (fx circuit breaker, persisted)')
}

function tellLoadFailed({ code, description }: LoadFailure): void {
  // Not awaited, as an event handler has no use for the answer. The program keeps running.
  void platform().errorBox(
    'Varova — failed to load the interface',
    `The interface failed to start (${code} ${description}). Restart the app; if the problem persists, reinstall Varova.`,
  )
}

function tellPageGone(reason: string): void {
  void platform().errorBox(
    'Varova — the interface restarted',
    `The renderer process exited unexpectedly (${reason}). Visual effects are now disabled for stability; start Varova with VAROVA_FX_OFF=0 removed or reinstall the app if this persists.`,
  )
}
