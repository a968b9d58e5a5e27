import type { Session } from '../chromium/cdp.ts'
import { hearConsole } from '../chromium/console.ts'
import type { PageReports } from './types.ts'

/** Turns what the browser tells of a page into the reports that its owner wants. */
export function reportTo(session: Session, mainFrame: string, reports: PageReports): void {
  session.on('Page.frameNavigated', ({ frame }) => {
    if (frame.id === mainFrame && !frame.unreachableUrl)
      reports.moved?.(frame.url + (frame.urlFragment ?? ''))
  })
  session.on('Page.navigatedWithinDocument', ({ frameId, url }) => {
    if (frameId === mainFrame) reports.moved?.(url)
  })

  session.on('Network.requestWillBeSent', ({ requestId: id, request: { method, url }, type }) =>
    reports.request?.({ id, method, url, ...(type && { type }) }),
  )
  session.on('Network.responseReceived', ({ requestId: id, type, response }) => {
    const { status, statusText, mimeType } = response
    reports.response?.({ id, status, statusText, mimeType, type })
  })
  session.on('Network.loadingFinished', ({ requestId: id, encodedDataLength }) =>
    reports.finished?.({ id, bytes: encodedDataLength }),
  )
  session.on('Network.loadingFailed', ({ requestId: id, errorText, blockedReason }) =>
    reports.failed?.({ id, error: errorText || blockedReason || 'failed' }),
  )

  const { console } = reports
  if (!console) return
  hearConsole(session, async (line) => {
    // The browser looks there by itself. No page would be free of errors if that counted.
    const isIcon = line.kind === 'error:network' && /^[^/]+\/\/[^/]+\/favicon\.ico$/.test(line.source)
    if (!isIcon || (await namesIcon(session, line.source))) console(line)
  })
}

async function namesIcon(session: Session, url: string): Promise<boolean> {
  const links = `[...document.querySelectorAll('link[rel~="icon" i]')]`
  const expression = `${links}.some(({ href }) => href === ${JSON.stringify(url)})`
  const answer = await session.send('Runtime.evaluate', { expression }).catch(() => null)
  return answer?.result.value === true
}
