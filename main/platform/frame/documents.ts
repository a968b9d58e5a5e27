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

    const headers = preview === null || !isPage(paused) ? null : framable(responseHeaders)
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

/** A redirect has no body, and a download may have one of any size. */
const isPage = ({ responseStatusCode: status = 0, responseHeaders }: Protocol.Fetch.RequestPausedEvent) =>
  (status < 300 || status >= 400) &&
  !responseHeaders?.some(
    ({ name, value }) => /^content-disposition$/i.test(name) && /^attachment/i.test(value),
  )

/** Whether a request is held up on its way back. */
export const isAnswer = (paused: Protocol.Fetch.RequestPausedEvent): boolean =>
  paused.responseStatusCode !== undefined || paused.responseErrorReason !== undefined

/** "ERR_CONNECTION_REFUSED" for "ConnectionRefused". */
const errorName = (reason: string): string => `ERR${reason.replace(/[A-Z]/g, '_$&').toUpperCase()}`

/** The headers for the body as it was read, without those that forbid frames; null when there are none of these. */
function framable(headers: readonly Protocol.Fetch.HeaderEntry[]): Protocol.Fetch.HeaderEntry[] | null {
  const forbids = ({ name, value }: Protocol.Fetch.HeaderEntry) =>
    /^x-frame-options$/i.test(name) || (isPolicy(name) && ANCESTORS.test(value))
  if (!headers.some(forbids)) return null
  return headers
    .filter(({ name }) => !/^(?:x-frame-options|content-(?:encoding|length))$/i.test(name))
    .map(({ name, value }) => ({ name, value: isPolicy(name) ? value.replace(ANCESTORS, '') : value }))
}

const isPolicy = (name: string): boolean => /^content-security-policy$/i.test(name)
/** In one header there may be several policies, with commas between them. */
const ANCESTORS = /frame-ancestors\b[^;,]*;?/i
