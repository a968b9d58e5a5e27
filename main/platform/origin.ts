import type { Protocol } from 'devtools-protocol/types/protocol.d.ts'
import type { Session } from './chromium/cdp.ts'
import { isAnswer } from './frame/documents.ts'
import type { Log, PageAnswer, PageHandler } from './types.ts'

/**
 * Where the browser believes the page to be; it loads no scheme of our own. Nothing listens there: every request is
 * caught on its way out. It has to be 127.0.0.1, or a local server in the live preview would lose its cookies. The
 * port lies outside the range from which systems hand out free ones.
 */
export const PAGE_ORIGIN = 'http://127.0.0.1:21947'
const BUNDLE = 'varova://bundle'

export const isPageAddress = (url: string): boolean => url.startsWith(`${PAGE_ORIGIN}/`)

/** The program's name for an address of the browser. */
export function toProgram(url: string): string {
  return isPageAddress(url) ? BUNDLE + url.slice(PAGE_ORIGIN.length) : url
}

export function toBrowser(url: string): string {
  return url.toLowerCase().startsWith(`${BUNDLE}/`) ? PAGE_ORIGIN + url.slice(BUNDLE.length) : url
}

/** Whether an address has the origin of another. */
export const hasOrigin = (url: string, other: string): boolean =>
  URL.canParse(url) && URL.canParse(other) && new URL(url).origin === new URL(other).origin

/**
 * Answers what is asked of the page's address. Caught at the browser, not at the page: a frame in a process of its own
 * would otherwise reach whatever local program listens there, and get it into the page's origin. The first answer waits
 * until the page is `prepared`; its process starts meanwhile.
 */
export function answerRequests(
  browser: Session,
  mainFrame: string,
  prepared: Promise<unknown>,
  handler: () => PageHandler | undefined,
  log: Log,
): void {
  browser.on('Fetch.requestPaused', async (paused) => {
    const { requestId, request, frameId } = paused
    if (!isPageAddress(request.url) || isAnswer(paused)) return
    // A page in the preview would read the user's files. Workers of the window carry its own id.
    if (frameId !== mainFrame) {
      log('warn', 'security', `blocked a frame that asked for ${request.url.slice(0, 120)}`)
      return browser.tell('Fetch.failRequest', { requestId, errorReason: 'BlockedByClient' })
    }
    const { status, headers, body } = await answer(handler(), toProgram(request.url))
    await prepared
    browser.tell('Fetch.fulfillRequest', {
      requestId,
      responseCode: status,
      // Frames run in a process of their own then, out of reach of the bridge.
      responseHeaders: Object.entries({ ...headers, 'origin-agent-cluster': '?1' }).map(([name, value]) => ({
        name,
        value,
      })),
      body: Buffer.from(body).toString('base64'),
    })
  })
  // Other documents are caught for `keepPage`, and once more on their way back for `readDocuments`.
  const patterns: Protocol.Fetch.RequestPattern[] = [
    { urlPattern: `${PAGE_ORIGIN}/*` },
    { urlPattern: '*', resourceType: 'Document' },
    { urlPattern: '*', resourceType: 'Document', requestStage: 'Response' },
  ]
  browser.tell('Fetch.enable', { patterns })
}

async function answer(handler: PageHandler | undefined, url: string): Promise<PageAnswer> {
  try {
    if (handler) return await handler(url)
    return { status: 404, headers: {}, body: 'not found' }
  } catch {
    return { status: 500, headers: {}, body: 'internal error' }
  }
}
