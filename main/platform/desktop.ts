/*
 * Builds the desktop's Platform from the system's own services, a browser that draws the window
 * and a hidden browser for other pages. The closure holds the state they share: the data folder,
 * the handlers, the current window, the end of its browser and whether the program is quitting.
 * Dialogs go to the system first and to the window if that fails. An orderly end runs through
 * quit, which lets the page leave, stops browsers and steps within a time limit and then exits;
 * the exit listener kills what is left.
 */
import { spawn } from 'node:child_process'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { withTimeout } from '../../shared/base/async.ts'
import { messageOf } from '../../shared/base/messageOf.ts'
import { findBrowser } from './chromium/find.js'
import { addHandler } from './headless.ts'
import { hiddenBrowser } from './hidden/browser.ts'
import { singleInstance } from './instance.ts'
import { pageDialogs } from './pageDialogs.ts'
import { commonPaths } from './paths.ts'
import { createKeystore } from './system/keystore.ts'
import { linux } from './system/linux.ts'
import { mac } from './system/mac.ts'
import { windows } from './system/windows.ts'
import { systemSurroundings } from './systemSurroundings.ts'
import type { Done, Log, PageHandler, Platform, QuitSteps, RequestHandler } from './types.ts'
import { type BrowserWindow, openWindow } from './window.ts'

/**
 * Counted from when the page has been left; the browsers and the `stops` steps share it.
 */
const QUIT_MS = 4000
const LOGOUT_MS = 1000
const PROBLEM = 'VAVEDI — installation problem'

/** The desktop: a browser that draws the window, and the system's own dialogs, folders and keystore. */
export function createDesktopPlatform(log: Log): Platform {
  // Any system other than macOS and Windows is treated as Linux.
  const system = { darwin: mac, win32: windows }[process.platform as 'darwin' | 'win32'] ?? linux
  const handlers = new Map<string, RequestHandler>()
  const quitSteps: QuitSteps[] = []
  // Read anew at each use, so a folder set later counts for whatever starts after that.
  let userData = join(commonPaths.appData(), 'varova')
  let pageHandler: PageHandler | undefined
  let window: BrowserWindow | null = null
  // Resolved from the start: before the first window there is no browser to wait for.
  let browserEnded = Promise.resolve()
  let quitting = false

  // A destroyed window counts as none.
  const openWindowNow = () => (window?.isDestroyed() === false ? window : null)
  const plain = pageDialogs(openWindowNow)
  const hidden = hiddenBrowser(findBrowser, () => join(userData, 'agent-browser'))

  /** Without a program for dialogs the window asks by itself. What fails there too counts as cancelled. */
  async function attempt<T>(dialog: Promise<T>, instead: () => Promise<T>, cancelled: T): Promise<T> {
    try {
      // `dialog` is already running, while `instead` is called only if it fails. A dialog that
      // resolves, even to a cancelled choice, doesn't open the second one.
      return await dialog.catch(instead)
    } catch (error) {
      log('warn', 'desktop', `no dialog: ${messageOf(error)}`)
      return cancelled
    }
  }

  async function errorBox(title: string, text: string): Promise<void> {
    log('error', 'desktop', `${title}: ${text}`)
    await attempt(system.errorBox(title, text), () => plain.errorBox(title, text), undefined)
  }

  async function refuseToStart(reason: string): Promise<void> {
    await errorBox(PROBLEM, reason)
    process.exit(1)
  }

  /** When the user logs out, the browser may go first. That is no news. */
  async function tellBrowserDied(): Promise<void> {
    await sleep(LOGOUT_MS)
    // A logout usually signals this program as well, and quit has then set the flag during the
    // sleep.
    if (quitting) return
    await errorBox(
      'VAVEDI — the window is gone',
      'The browser that draws the window has ended unexpectedly. Your conversations are saved: start VAVEDI again to go on.',
    )
  }

  async function openExternal(url: string): Promise<Done> {
    const outcome = await system.open(url)
    if (!outcome.ok) log('warn', 'desktop', `can't open ${url.slice(0, 120)}: ${outcome.error}`)
    return outcome
  }

  async function quit(): Promise<void> {
    if (quitting) return
    // Set before the first await, so a second signal or call returns above and the steps run once.
    quitting = true
    // Not awaited, but the part of each step before its first await has run before the page is
    // asked to leave.
    for (const { begins } of quitSteps) void guarded(begins)
    // First the page: what it says last goes to the disk, and a run that ends behind it leaves no word in it.
    await window?.leave()
    const ended = [browserEnded, hidden.end()]
    // All stops run side by side. Each is guarded because Promise.all would give up waiting at the
    // first failure.
    const stopped = Promise.all([...ended, ...quitSteps.map(({ stops }) => guarded(stops))])
    await withTimeout(stopped, QUIT_MS, 'TIMEOUT').catch(() => log('warn', 'desktop', 'quit took too long'))
    process.exit(0)
  }

  async function guarded(step: (() => void | Promise<void>) | undefined): Promise<void> {
    try {
      await step?.()
    } catch (error) {
      log('warn', 'desktop', `quit: ${messageOf(error)}`)
    }
  }

  // A listener replaces Node's default of ending at once, so these signals get the orderly quit
  // too.
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, () => void quit())
  // An exit listener can't wait for anything, hence kill and not end. It also covers exits that
  // bypass quit, such as the one in refuseToStart.
  process.on('exit', () => {
    window?.kill()
    hidden.kill()
  })

  return {
    paths: { ...commonPaths, userData: () => userData },
    setUserData(folder) {
      userData = folder
    },
    singleInstance: (onSecond) => singleInstance(userData, onSecond),

    serve(handler) {
      pageHandler = handler
    },
    createWindow(options, events) {
      window?.destroy()
      const executable = findBrowser()
      const host = {
        log,
        executable,
        profile: join(userData, 'browser'),
        handlers,
        // A function, so that a handler given to `serve` after the window was made is still found.
        pageHandler: () => pageHandler,
        openExternal: (url: string) => void openExternal(url),
        startFailed: (said: string) => void refuseToStart(whyNoWindow(executable, said)),
        browserDied: tellBrowserDied,
        surroundings: system.surroundings,
      }
      // Takes the end of the previous window's browser, which the next line replaces with that of
      // the new one. Both use the same profile folder.
      window = openWindow(options, events, host, browserEnded)
      browserEnded = window.ended
      return window
    },
    window: openWindowNow,
    // Without an open window the message is dropped.
    send: (channel, payload) => openWindowNow()?.send(channel, payload),
    handle: (channel, handler) => addHandler(handlers, channel, handler),

    onQuit: (steps) => void quitSteps.push(steps),
    quit: () => void quit(),
    exit: (code) => process.exit(code),

    keystore: createKeystore(system.secrets, log),
    pickFolder: () => attempt(system.pickFolder(), plain.pickFolder, null),
    saveFile: (...about) => attempt(system.saveFile(...about), () => plain.saveFile(...about), null),
    // If neither dialog can be shown, the answer is the question's own cancel choice.
    ask: (question) => attempt(system.ask(question), () => plain.ask(question), question.cancelId),
    errorBox,
    openExternal,
    openPath: system.open,
    reveal: system.reveal,
    trash: system.trash,
    canOpenPages: () => true,
    openPage: hidden.open,
    ...systemSurroundings(system, openWindowNow, log),
    relaunch() {
      // At the very end: the next launch must not find this one still there.
      process.on('exit', () => startAnew())
      void quit()
      return { ok: true }
    },
  }
}

/**
 * Repeats the command line of this process. Node's own flags are not in argv and must stand before
 * the script: `node --flag main.js x` has the argv `node main.js x` and gets `--flag` back from
 * execArgv. Detached, without shared streams and unreferenced, the child outlives this process.
 */
function startAnew(): void {
  const [program, ...args] = process.argv
  spawn(program ?? process.execPath, [...process.execArgv, ...args], {
    detached: true,
    stdio: 'ignore',
  }).unref()
}

/**
 * Goes from the plainest cause to the least certain: no browser, then on Linux no screen, and only
 * then the browser's own last words. One of the two display variables is enough; an empty one
 * counts as unset.
 */
function whyNoWindow(executable: string | null, said: string): string {
  const { DISPLAY, WAYLAND_DISPLAY } = process.env
  if (!executable)
    return 'No Chromium-type browser was found. Install Chromium, Chrome or Edge, or name one in VAROVA_BROWSER.'
  if (process.platform === 'linux' && !DISPLAY && !WAYLAND_DISPLAY)
    return 'There is no screen for the window: neither DISPLAY nor WAYLAND_DISPLAY is set.'
  return `The browser could not be started.\n${said}`
}
