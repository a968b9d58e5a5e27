/*
 * Checks the address and the destination, then leaves asking, receiving and writing to
 * `saveDownload`. The callback given to it opens the answer and reads the body, and leaves the
 * type and the byte count in variables out here, since `saveDownload` itself returns nothing but a
 * failure. When the file stands, its size on disk is compared with that count before the library
 * hears of it.
 */
import { stat } from 'node:fs/promises'
import { noteLibraryItem } from '../../../services/library/library.ts'
import { asString } from '../../toolkit/args.ts'
import { fail, ok, type ToolArgs, type ToolContext, type ToolOutcome } from '../../toolkit/context.ts'
import { isInsideWorkspace, writeTarget } from '../../toolkit/paths.ts'
import { classifyFetchError, explainHttpStatus } from '../fetchErrors.ts'
import { blockedHost, httpHeaders } from '../guardedFetch.ts'
import {
  type Download,
  isFile,
  lengthOf,
  networkFixHint,
  openDownload,
  readDownload,
  saveDownload,
} from './steps.ts'

/**
 * 100 × 1024 × 1024 bytes.
 */
const DOWNLOAD_MAX_BYTES = 104_857_600
const DOWNLOAD_TIMEOUT_MS = 60_000

/** Saves what an address answers, of any type. */
export async function downloadFile(args: ToolArgs, ctx: ToolContext): Promise<ToolOutcome> {
  const url = asString(args.url).trim()
  if (!/^https?:\/\//i.test(url)) return fail('Only http/https URLs are supported.')
  if (!URL.canParse(url)) return fail(`Invalid URL: ${url}`)
  const refusal = blockedHost(new URL(url), ctx)
  if (refusal) return fail(refusal)
  const path = await writeTarget(asString(args.dest).trim(), ctx)
  if (path === '') return fail('Missing required parameter: dest')

  const download = downloadOf(url)
  // Both are set while the callback runs and may be read only after `saveDownload` has returned
  // null.
  let type: string | null = null
  let received = 0
  const failure = await saveDownload(
    path,
    {
      title: (await isFile(path)) ? 'Overwrite file (download)' : 'Download file',
      detail: `${url} → ${path}`,
      oldText: '(existing file will be replaced by the download)',
      newText: `[binary content downloaded from ${url}]`,
    },
    async () => {
      // A string in place of a response or of the pieces is the reason why there is none.
      // Returning it makes `saveDownload` fail with these words before it writes anything.
      const response = await openDownload(download, ctx)
      if (typeof response === 'string') return response
      type = response.headers.get('content-type')
      const pieces = await readDownload(response, download)
      if (typeof pieces !== 'string') received = lengthOf(pieces)
      return pieces
    },
    ctx,
  )
  if (failure) return failure

  // This has to come after the write. A file of another size is answered as a failure and is not
  // noted in the library.
  const { size } = await stat(path)
  if (size !== received)
    return fail(
      `Download verification failed: ${path} is ${size} byte(s) on disk but ${received} byte(s) were received. Nothing trustworthy was saved — retry with web_download (which also reports sha256).`,
    )
  noteLibraryItem({ kind: 'download', path, size, sessionId: ctx.sessionId, origin: 'download_file' })
  const place = isInsideWorkspace(path, ctx) ? ' inside the workspace' : ''
  return ok(
    [
      `Downloaded ${received} bytes → ${path}`,
      `content-type: ${type ?? '(not provided)'}`,
      `verified: ${received} byte(s) present on disk${place}`,
    ].join('\n'),
  )
}

/**
 * Everything that `openDownload` and `readDownload` need to know about this tool: the request, its
 * limits and the wording of each failure.
 */
const downloadOf = (url: string): Download => ({
  url,
  headers: httpHeaders('text/css,text/plain,application/octet-stream,application/json,*/*;q=0.8'),
  timeoutMs: DOWNLOAD_TIMEOUT_MS,
  cap: DOWNLOAD_MAX_BYTES,
  faults: {
    unreachable: (error) => `Download failed: ${error}${networkFixHint}`,
    // Called for a success without a body as well, such as a 204, where explaining the status
    // would mislead; hence the look at `ok`.
    status: ({ ok, status, statusText }) =>
      ok
        ? `Download failed: the server returned no response body for ${url}. Nothing was written. Try a different URL.`
        : explainHttpStatus(status, statusText, url),
    // This one goes by the announced `content-length`, before any of the body is read; `endless`
    // is for a body that passes the cap while it is read.
    tooLarge: (length) => `File too large (${length} bytes; cap ${DOWNLOAD_MAX_BYTES}).`,
    endless: `Aborted mid-download: exceeded the ${DOWNLOAD_MAX_BYTES}-byte cap.`,
    // The timeout is passed along so that a body which stalls is reported as timed out after 60000
    // ms.
    broken: (error) =>
      `Download failed mid-stream: ${classifyFetchError(error, url, DOWNLOAD_TIMEOUT_MS)}${networkFixHint}`,
  },
})
