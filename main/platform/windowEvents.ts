import type { Protocol } from 'devtools-protocol/types/protocol.d.ts'
import type { Session } from './chromium/cdp.ts'
import { hearConsole } from './chromium/console.ts'
import { toProgram } from './origin.ts'
import type { WindowEvents } from './types.ts'

/** Turns what the browser reports of the page into the window's events. */
export function reportPage(session: Session, mainFrame: string, events: WindowEvents): void {
  // The document that counts: neither the first, empty one nor the browser's own error page.
  let document: Protocol.Page.Frame | null = null
  let leaving = false

  session.on('Page.frameNavigated', ({ frame }) => {
    if (frame.id !== mainFrame) return
    document = frame.unreachableUrl || frame.url.startsWith('data:') ? null : frame
    leaving = false
    // Nobody wants to go "back" to the empty document.
    session.tell('Page.resetNavigationHistory')
  })
  session.on('Page.lifecycleEvent', ({ name, loaderId }) => {
    if (name === 'firstPaint' && loaderId === document?.loaderId) events.firstPaint()
  })
  session.on('Page.loadEventFired', () => {
    if (!document) return
    // Without a gesture in the page the browser would close the window unasked.
    session.tell('Runtime.evaluate', { expression: '0', userGesture: true })
    events.loaded(toProgram(document.url))
  })

  session.on('Page.frameStartedNavigating', ({ frameId }) => {
    if (frameId === mainFrame) leaving = true
  })
  session.on('Page.frameStoppedLoading', ({ frameId }) => {
    if (frameId === mainFrame) leaving = false
  })
  // Questions are the user's to answer, but for the one that comes when a page is left for another, or closed.
  const isPestered = dialogCount(session)
  session.on('Page.javascriptDialogOpening', ({ type, frameId }) => {
    const isOurs = frameId === mainFrame
    if (type === 'beforeunload')
      session.tell('Page.handleJavaScriptDialog', { accept: !isOurs || leaving || events.closeAsked() })
    else if (isPestered() && !isOurs) session.tell('Page.handleJavaScriptDialog', { accept: false })
  })

  hearConsole(session, ({ level, text, source, line }) =>
    events.console({ level, text, source: toProgram(source), line }),
  )
}

const MAX_DIALOGS = 3
const PAUSE_MS = 1000

/** Tells at each dialog whether it is one too many: a page that asks without an end would hold the whole window. */
function dialogCount(session: Session): () => boolean {
  let inRow = 0
  let lastEnd = 0
  session.on('Page.javascriptDialogClosed', () => {
    lastEnd = performance.now()
  })
  return () => {
    inRow = performance.now() - lastEnd < PAUSE_MS ? inRow + 1 : 1
    return inRow > MAX_DIALOGS
  }
}

/** Closes whatever else the browser opens, such as a link's "open in new tab", and hands on its address. */
export function keepOneWindow(root: Session, mainTarget: string, openElsewhere: (url: string) => void): void {
  const known = new Set([mainTarget])
  root.on('Target.targetInfoChanged', ({ targetInfo: { type, targetId, url } }) => {
    if (type !== 'page' || known.has(targetId) || !url || url.startsWith('devtools:')) return
    known.add(targetId)
    root.tell('Target.closeTarget', { targetId })
    openElsewhere(url)
  })
  root.tell('Target.setDiscoverTargets', { discover: true })
}
