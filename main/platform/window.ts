import { withTimeout } from '../../shared/base/async.ts'
import { messageOf } from '../../shared/base/messageOf.ts'
import { type BridgeTransport, openBridge } from './bridge.ts'
import type { Connection, Session } from './chromium/cdp.ts'
import { errorCodeOf } from './chromium/netCodes.ts'
import { type Browser, startBrowser } from './chromium/process.ts'
import { prepareProfile } from './chromium/profile.ts'
import { FRAME_CHANNELS, previewFrames } from './frame/previewFrame.ts'
import { keepPage } from './keepPage.ts'
import { answerRequests, hasOrigin, PAGE_ORIGIN, toBrowser, toProgram } from './origin.ts'
import type { SystemSurroundings } from './system/types.ts'
import type {
  Display,
  Log,
  MainWindow,
  PageHandler,
  RequestHandler,
  WindowEvents,
  WindowOptions,
} from './types.ts'
import { keepOneWindow, reportPage } from './windowEvents.ts'
import {
  centre,
  readDisplays,
  readWindow,
  type WindowPlace,
  type WindowWatch,
  watchWindow,
} from './windowWatch.ts'

const LEAVE_MS = 1000

/** What a window needs of the program around it. */
export interface WindowHost {
  log: Log
  executable: string | null
  /** The browser's own folder. One browser at a time can use it. */
  profile: string
  handlers: ReadonlyMap<string, RequestHandler>
  pageHandler(): PageHandler | undefined
  openExternal(url: string): void
  /** There is no browser, or it ended before there was a window. */
  startFailed(said: string): void
  surroundings(): Promise<Pick<SystemSurroundings, 'hideWindow' | 'showWindow'>>
  /** The browser ended with its window still open. Settles when the user knows. */
  browserDied(): Promise<void>
}

export interface BrowserWindow extends MainWindow {
  displays(): Promise<Display[]>
  /** The browser's processes, with the seconds of work that each has done. */
  processes(): Promise<{ id: number; cpuTime: number }[]>
  send(channel: string, payload: unknown): void
  /** Closes it without a question, once its page has had a moment to save what it has. */
  leave(): Promise<void>
  /** The browser's process is gone, and its folder free. */
  ended: Promise<void>
  kill(): void
}

interface Page {
  session: Session
  bridge: BridgeTransport
}

/** Opens the window in a browser of its own, as soon as `free` says that its folder is. */
export function openWindow(
  options: WindowOptions,
  given: WindowEvents,
  host: WindowHost,
  free: Promise<void>,
): BrowserWindow {
  let browser: Browser | undefined
  let bridge: BridgeTransport | undefined
  let address = ''
  /** What the program has asked for. The window shows nothing else. */
  let home = ''
  let leaving = false
  let destroyed = false
  let hidden = false
  let focused = false
  let watch: WindowWatch | undefined
  /** Hiding and showing, one after the other. */
  let placed: Promise<unknown> = Promise.resolve()

  let tellGone = () => {}
  const gone = new Promise<void>((resolve) => {
    tellGone = resolve
  })

  const events: WindowEvents = {
    ...given,
    closeAsked() {
      // Where it stands now is where it should open again.
      watch?.look()
      return leaving || given.closeAsked()
    },
    loaded(url) {
      address = url
      given.loaded(url)
    },
  }
  const opening = free.then(open)
  const ended = opening.then(
    () => browser?.ended.then(() => {}),
    () => {},
  )

  async function open(): Promise<Page> {
    if (destroyed) throw new Error('WINDOW_GONE')
    if (!host.executable) return fail('')
    try {
      prepareProfile(host.profile, options.background)
    } catch (error) {
      return fail(messageOf(error))
    }
    browser = startBrowser(host.executable, host.profile, windowArgs(options))
    const { connection, ended } = browser
    const root = connection.browser
    const first = new Promise<{ session: Session; id: string }>((resolve) => {
      root.on('Target.attachedToTarget', ({ sessionId, targetInfo: { targetId: id } }) =>
        resolve({ session: connection.session(sessionId), id }),
      )
    })
    root.tell('Target.setAutoAttach', {
      autoAttach: true,
      waitForDebuggerOnStart: false,
      flatten: true,
      filter: [{ type: 'page' }],
    })
    const opened = await Promise.race([first, ended])
    if (typeof opened === 'string') return fail(opened)
    void ended.then(async (said) => {
      if (destroyed) return
      host.log('error', 'desktop', `the browser died: ${said}`)
      given.pageLeft()
      await host.browserDied()
      closed()
    })
    return furnish(connection, opened.session, opened.id)
  }

  /** Not a word of `closed`: the program would end before the user has read why. */
  function fail(said: string): never {
    destroyed = true
    host.startFailed(said)
    throw new Error('BROWSER_GONE')
  }

  /** Everything here goes out in one go, ahead of the first page. */
  function furnish(connection: Connection, session: Session, id: string): Page {
    const root = connection.browser
    session.tell('Page.enable')
    session.tell('Runtime.enable')
    session.tell('Log.enable')
    session.tell('Inspector.enable')
    session.tell('Page.setLifecycleEventsEnabled', { enabled: true })
    keepOneWindow(root, id, openElsewhere)
    root.on('Target.targetDestroyed', ({ targetId }) => {
      if (targetId === id) closed()
    })
    root.on('Target.targetCrashed', ({ targetId, status, errorCode }) => {
      if (targetId === id) events.pageGone(status, errorCode)
    })
    reportPage(session, id, events)
    const watching = watchWindow(session, options, events)
    watch = watching
    const frames = previewFrames({
      connection,
      session,
      mainFrame: id,
      accelerators: Object.keys(options.accelerators),
      tell: (message) => bridge?.push(FRAME_CHANNELS.told, message),
      log: host.log,
    })
    bridge = openBridge(
      session,
      id,
      options,
      { get: (channel) => (channel === FRAME_CHANNELS.asked ? frames : host.handlers.get(channel)) },
      {
        menu: (key) => events.menu(options.accelerators[key] ?? ''),
        open: openElsewhere,
        resize: watching.resized,
        focus(has) {
          focused = has
          watching.focused(has)
        },
        failed: (error) => events.bridgeFailed('page/bridge.js', error),
      },
      events.pageLeft,
    )
    answerRequests(root, id, bridge.prepared, host.pageHandler, host.log)
    keepPage(root, session, id, {
      belongs: (url) => home === '' || hasOrigin(url, toBrowser(home)),
      openElsewhere,
      comeBack: () => load(home),
    })
    for (const name of GRANTED)
      root.tell('Browser.setPermission', { permission: { name }, setting: 'granted', origin: PAGE_ORIGIN })
    if (!options.position) void centre(session).catch(() => {})
    return { session, bridge }
  }

  function openElsewhere(url: string): void {
    if (/^https?:/i.test(url) && !url.startsWith(PAGE_ORIGIN)) host.openExternal(url)
    else host.log('warn', 'security', `blocked window.open to ${url.slice(0, 120)}`)
  }

  function closed(): void {
    if (destroyed) return
    destroyed = true
    tellGone()
    watch?.stop()
    void browser?.end()
    given.closed()
  }

  async function leave(): Promise<void> {
    if (destroyed) return
    leaving = true
    withPage(({ session }) => session.tell('Page.close'))
    // A page that hangs has nothing more to say.
    await withTimeout(gone, LEAVE_MS, 'TIMEOUT').catch(closed)
  }

  function load(url: string): void {
    address = url
    home = url
    withPage(async ({ session, bridge }) => {
      if (toBrowser(url) === url) await bridge.prepared
      const { errorText } = await session.send('Page.navigate', { url: toBrowser(url) })
      // "Aborted" means that another page was asked for meanwhile.
      if (!errorText || errorText === 'net::ERR_ABORTED') return
      const description = errorText.replace('net::', '')
      events.loadFailed({ code: errorCodeOf(description), description, url })
    })
  }

  const withPage = (work: (page: Page) => unknown): void => {
    void opening.then((page) => (destroyed ? null : work(page))).catch(() => {})
  }
  const setState = (windowState: WindowPlace['state']) =>
    withPage(async ({ session }) => {
      const { id: windowId } = await readWindow(session)
      await session.send('Browser.setWindowBounds', { windowId, bounds: { windowState } })
    })

  /** By the system, which alone can take a window away; else by the browser, which can make it small. */
  function place(how: 'hideWindow' | 'showWindow', otherwise: () => void): void {
    placed = placed
      .then(async () => {
        const browser = (await processes()).find(({ type }) => type === 'browser')
        return browser && (await (await host.surroundings())[how](browser.id))
      })
      .catch((error) => host.log('debug', 'desktop', `${how}: ${messageOf(error)}`))
      .then((done) => done || otherwise())
  }
  async function processes() {
    await opening
    return (await browser?.connection.browser.send('SystemInfo.getProcessInfo'))?.processInfo ?? []
  }
  const bringToFront = () => withPage(({ session }) => session.tell('Page.bringToFront'))

  return {
    load,
    reload: (ignoreCache) => withPage(({ session }) => session.tell('Page.reload', { ignoreCache })),
    url: () => toProgram(address),
    show() {
      if (hidden) place('showWindow', () => setState('normal'))
      hidden = false
      bringToFront()
    },
    hide() {
      if (hidden) return
      hidden = true
      place('hideWindow', () => {
        // Then it waits in the list of windows, from where the user may take it back without us.
        hidden = false
        setState('minimized')
      })
    },
    focus: () => place('showWindow', bringToFront),
    centre: () => withPage(({ session }) => centre(session)),
    minimize: () => setState('minimized'),
    maximize: () => setState('maximized'),
    restore: () => setState('normal'),
    close() {
      if (!destroyed && given.closeAsked()) void leave()
    },
    destroy: closed,
    isDestroyed: () => destroyed,
    async displays() {
      return readDisplays((await opening).session)
    },
    processes,
    async status() {
      const { session } = await opening
      const { bounds, state } = await readWindow(session)
      return {
        bounds,
        minimized: state === 'minimized',
        maximized: state === 'maximized',
        visible: !hidden,
        // A page whose window was taken away still believes that it has the focus.
        focused: focused && !hidden,
      }
    },
    async evaluate(expression, asGesture = false) {
      const { session } = await opening
      const { result, exceptionDetails } = await session.send('Runtime.evaluate', {
        expression,
        userGesture: asGesture,
        awaitPromise: true,
        returnByValue: true,
      })
      if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
      return result.value
    },
    async capturePng() {
      const { session } = await opening
      const { data } = await session.send('Page.captureScreenshot', { format: 'png' })
      return Buffer.from(data, 'base64')
    },
    send: (channel, payload) => bridge?.push(channel, payload),
    leave,
    ended,
    kill: () => browser?.kill(),
  }
}

/** An application window has no address bar as long as it is opened with an address. Its title shows this one. */
function windowArgs({ width, height, position }: WindowOptions): string[] {
  return [
    '--app=data:VAVEDI,',
    // The page's answer asks for a process of its own. Known before, it need not move into another one.
    '--enable-features=OriginKeyedProcessesByDefault',
    '--class=VAVEDI',
    `--window-size=${width},${height}`,
    ...(position ? [`--window-position=${position.x},${position.y}`] : []),
  ]
}

/** The live preview and the page's own connections go to local servers; voice input needs the microphone. */
const GRANTED = ['local-network-access', 'loopback-network', 'local-network', 'microphone', 'camera']
