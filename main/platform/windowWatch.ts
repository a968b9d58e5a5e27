/*
 * Follows one browser window over its debugging session by asking, since moves and hangs are not
 * announced. While the window has the focus, a pulse each second reads its bounds and sends the
 * page a trivial script; resizes and `look` trigger extra readings. Changes go out through
 * `events`, and the closure's variables hold what was last seen, so that each change is told once.
 * The functions below the watcher read and place the window and list the screens, and the watcher
 * builds on them too.
 */
import type { Session } from './chromium/cdp.ts'
import type { Bounds, Display, WindowEvents, WindowOptions } from './types.ts'

const SETTLED_MS = 300
const PULSE_MS = 1000
const HUNG_MS = 5000

export interface WindowWatch {
  /** The window may have moved. */
  look(): void
  resized(): void
  focused(has: boolean): void
  stop(): void
}

/** What the browser tells nobody: where the window stands, and whether its page still answers. */
export function watchWindow(session: Session, options: WindowOptions, events: WindowEvents): WindowWatch {
  // The last bounds seen in the normal state, as JSON. Empty until the first reading, which is
  // therefore stored without an event.
  let known = ''
  let settling: NodeJS.Timeout | undefined
  let pulse: NodeJS.Timeout | undefined
  let askedAt: number | null = null
  let hung = false
  // A question of the page, such as `confirm`, holds its scripts until the user has answered.
  let questions = 0
  session.on('Page.javascriptDialogOpening', () => void questions++)
  session.on('Page.javascriptDialogClosed', () => void questions--)
  // What the last page was asked may never be answered.
  session.on('Page.frameNavigated', answered)

  async function readBounds(): Promise<void> {
    const window = await readWindow(session).catch(() => null)
    // Minimised, maximised and full-screen bounds are passed over, so `known` keeps the normal
    // ones to compare with later.
    if (window?.state !== 'normal') return
    const now = JSON.stringify(window.bounds)
    if (known && now !== known) events.boundsChanged(window.bounds)
    known = now
  }

  /** The browser knows no smallest size, so a window that was made too small grows back, as far as its screen goes. */
  async function keepSize(): Promise<void> {
    const window = await readWindow(session).catch(() => null)
    if (window?.state !== 'normal') return
    const screen = await mainScreen(session).catch(() => null)
    // With a minimum of 900, a window 600 wide grows to 900, but only to 800 on a screen with 800
    // free. An unknown screen sets no limit.
    const width = Math.max(window.bounds.width, Math.min(options.minWidth, screen?.availWidth ?? Infinity))
    const height = Math.max(
      window.bounds.height,
      Math.min(options.minHeight, screen?.availHeight ?? Infinity),
    )
    if (width === window.bounds.width && height === window.bounds.height) return
    session.tell('Browser.setWindowBounds', { windowId: window.id, bounds: { width, height } })
  }

  async function askPage(): Promise<void> {
    // One question at a time: `askedAt` keeps the time of the oldest unanswered one, from which
    // the hang is measured.
    if (askedAt !== null || questions > 0) return
    askedAt = Date.now()
    // A failed call counts as an answer too.
    await session.send('Runtime.evaluate', { expression: '0' }).catch(() => {})
    answered()
  }

  function answered(): void {
    askedAt = null
    if (hung) events.answers(true)
    hung = false
  }

  function beat(): void {
    void readBounds()
    void askPage()
    // `askPage` sets `askedAt` before it first waits, so a new question is already counted here.
    // `hung` keeps later beats from reporting the same hang again.
    if (hung || questions > 0 || askedAt === null || Date.now() - askedAt < HUNG_MS) return
    hung = true
    events.answers(false)
  }

  return {
    look: () => void readBounds(),
    resized() {
      void readBounds()
      // Each resize starts the wait anew, so the size is corrected only after 300 ms of rest, not
      // during the drag.
      clearTimeout(settling)
      settling = setTimeout(keepSize, SETTLED_MS)
    },
    focused(has) {
      // Cleared first in both cases, or a second "has focus" in a row would leave an interval that
      // nothing can stop.
      clearInterval(pulse)
      if (has) pulse = setInterval(beat, PULSE_MS)
    },
    stop() {
      clearTimeout(settling)
      clearInterval(pulse)
    },
  }
}

export interface WindowPlace {
  id: number
  bounds: Bounds
  state: 'normal' | 'minimized' | 'maximized' | 'fullscreen'
}

export async function readWindow(session: Session): Promise<WindowPlace> {
  const { windowId, bounds } = await session.send('Browser.getWindowForTarget', {})
  const { left = 0, top = 0, width = 0, height = 0, windowState = 'normal' } = bounds
  return { id: windowId, bounds: { x: left, y: top, width, height }, state: windowState }
}

/** In the middle of the main screen, and no larger than that. */
export async function centre(session: Session): Promise<void> {
  const [window, screen] = await Promise.all([readWindow(session), mainScreen(session)])
  if (!screen) return
  const { availLeft, availTop, availWidth, availHeight } = screen
  const width = Math.min(window.bounds.width, availWidth)
  const height = Math.min(window.bounds.height, availHeight)
  // A window 1200 wide on a free width of 1920 starting at 0 gets left = 360.
  const left = Math.round(availLeft + (availWidth - width) / 2)
  const top = Math.round(availTop + (availHeight - height) / 2)
  await session.send('Browser.setWindowBounds', { windowId: window.id, bounds: { left, top, width, height } })
}

/** The main one comes first. */
export async function readDisplays(session: Session): Promise<Display[]> {
  const { screenInfos } = await session.send('Emulation.getScreenInfos')
  return screenInfos
    .sort((a, b) => Number(b.isPrimary) - Number(a.isPrimary))
    .map(({ left, top, width, height, availLeft, availTop, availWidth, availHeight, devicePixelRatio }) => ({
      bounds: { x: left, y: top, width, height },
      workArea: { x: availLeft, y: availTop, width: availWidth, height: availHeight },
      scale: devicePixelRatio,
    }))
}

/**
 * Undefined when no screen is marked as primary; both callers allow for that.
 */
async function mainScreen(session: Session) {
  const { screenInfos } = await session.send('Emulation.getScreenInfos')
  return screenInfos.find(({ isPrimary }) => isPrimary)
}
