import type { Session } from './chromium/cdp.ts'
import { isAnswer } from './frame/documents.ts'
import { isPageAddress } from './origin.ts'

interface Ways {
  /** Whether an address may take the place of the page. */
  belongs(url: string): boolean
  openElsewhere(url: string): void
  comeBack(): void
}

/**
 * Keeps the page in its window. A link in a frame may ask for the whole window, and what the page was doing would be
 * gone: such a request ends on its way out, before the page has been left.
 */
export function keepPage(root: Session, session: Session, mainFrame: string, ways: Ways): void {
  root.on('Fetch.requestPaused', (paused) => {
    const { requestId, request, frameId } = paused
    const { url } = request
    if (isPageAddress(url) || isAnswer(paused)) return
    if (frameId !== mainFrame || ways.belongs(url)) return root.tell('Fetch.continueRequest', { requestId })
    root.tell('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
    ways.openElsewhere(url)
  })
  // Some addresses, such as "about:blank", are asked of nobody. The way back is open once they have loaded.
  let hasStrayed = false
  session.on('Page.frameNavigated', ({ frame }) => {
    if (frame.id === mainFrame) hasStrayed = !frame.unreachableUrl && !ways.belongs(frame.url)
  })
  session.on('Page.frameStoppedLoading', ({ frameId }) => {
    if (frameId === mainFrame && hasStrayed) ways.comeBack()
  })
}
