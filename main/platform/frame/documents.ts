import type { Protocol } from 'devtools-protocol/types/protocol.d.ts'
import type { Session } from '../chromium/cdp.ts'

/** Who shows documents of others in the window's page. */
export interface Shown {
  /** The number of the preview that a frame belongs to; null for any other frame, also for those inside a preview. */
  find(frameId: string): Promise<number | null>
  failed(preview: number, url: string, text: string): void
}

/**
 * Looks at what comes back for documents. A preview is told why it has none, and shows also those that forbid frames:
 * the user looks at a page of their own there, as in a window of a browser.
 */
export function readDocuments(root: Session, mainFrame: string, { find, failed }: Shown): void {
  root.on('Fetch.requestPaused', async (paused) => {
    if (!isAnswer(paused)) return
    const { requestId, frameId, request, responseErrorReason: reason, responseHeaders = [] } = paused
    const preview = frameId === mainFrame ? null : await find(frameId)
    // "Aborted" means that another page was asked for meanwhile.
    if (preview !== null && reason && reason !== 'Aborted') failed(preview, request.url, errorName(reason))

    const headers = preview === null || isRedirect(paused) ? null : framable(responseHeaders)
    const body = headers && (await root.send('Fetch.getResponseBody', { requestId }).catch(() => null))
    if (!headers || !body) return root.tell('Fetch.continueRequest', { requestId })
    root.tell('Fetch.fulfillRequest', {
      requestId,
      responseCode: paused.responseStatusCode ?? 200,
      responseHeaders: headers,
      body: body.base64Encoded ? body.body : Buffer.from(body.body).toString('base64'),
    })
  })
}

const isRedirect = ({ responseStatusCode = 0 }: Protocol.Fetch.RequestPausedEvent): boolean =>
  responseStatusCode >= 300 && responseStatusCode < 400

/** Whether a request is held up on its way back. */
export const isAnswer = (paused: Protocol.Fetch.RequestPausedEvent): boolean =>
  paused.responseStatusCode !== undefined || paused.responseErrorReason !== undefined

/** "ERR_CONNECTION_REFUSED" for "ConnectionRefused". */
const errorName = (reason: string): string => `ERR${reason.replace(/[A-Z]/g, '_$&').toUpperCase()}`

/** The headers without those that forbid frames; null when there are none of these. */
export function framable(
  headers: readonly Protocol.Fetch.HeaderEntry[],
): Protocol.Fetch.HeaderEntry[] | null {
  const kept = headers
    .filter(({ name }) => name.toLowerCase() !== 'x-frame-options')
    .map(({ name, value }) => ({
      name,
      value: /^content-security-policy$/i.test(name)
        ? value.replace(/frame-ancestors\b[^;,]*;?/gi, '')
        : value,
    }))
  const isSame = kept.length === headers.length && kept.every(({ value }, at) => value === headers[at]?.value)
  return isSame ? null : kept
}
