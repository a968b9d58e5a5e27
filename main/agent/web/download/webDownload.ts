/*
 * Saves a file under limits that the caller may set: size, time and accepted media types. The
 * address is judged first, then the destination, and `downloadOf` turns the limits into the
 * description that the shared steps work from. The callback handed to `saveDownload` fetches,
 * checks and hashes the bytes, leaving type, count and hash in variables that the report reads
 * once the file stands. Any failure on the way is returned before the library is told.
 */
import { createHash } from 'node:crypto'
import { messageOf } from '../../../../shared/base/messageOf.ts'
import { noteLibraryItem } from '../../../services/library/library.ts'
import { asString, asWholeNumber } from '../../toolkit/args.ts'
import { fail, ok, type ToolArgs, type ToolContext, type ToolOutcome } from '../../toolkit/context.ts'
import { writeTarget } from '../../toolkit/paths.ts'
import { EXAMPLE_PDF } from '../endpoints.ts'
import { blockedHost } from '../guardedFetch.ts'
import { contentTypeId, matchesAccept, RUNNABLE_TYPES } from '../mediaTypes.ts'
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
 * Serves as the default and as the upper bound of `max_bytes`, so a caller can ask for less than
 * 100 MiB but not for more.
 */
const WEB_DOWNLOAD_MAX_BYTES = 104_857_600
const WEB_DOWNLOAD_DEFAULT_TIMEOUT_MS = 60_000
const WEB_DOWNLOAD_MAX_TIMEOUT_MS = 120_000

/** Saves a file of the types that are wanted, and tells its hash. */
export async function webDownload(args: ToolArgs, ctx: ToolContext): Promise<ToolOutcome> {
  const url = asString(args.url).trim()
  const refusal = refusedUrl(url, ctx)
  if (refusal) return fail(refusal)
  const dest = asString(args.dest).trim()
  if (dest === '')
    return fail('Missing required parameter: dest (absolute, ~/..., or workspace-relative file path).')
  // Invisible format characters such as the zero-width space U+200B are not white space to `trim`,
  // so a name made of nothing else gets past the test for an empty one.
  if (/^\p{Cf}+$/u.test(dest)) return fail(`Invalid destination path: ${dest}`)
  let path: string
  try {
    // A refused path comes as an exception; caught here, it becomes an answer that also tells the
    // model about the workspace rule.
    path = await writeTarget(dest, ctx)
  } catch (error) {
    // The sentence below sets its own full stop after the reason.
    const reason = messageOf(error).replace(/\.$/, '')
    return fail(
      `Destination refused: ${reason}. Downloads are jailed to the workspace unless fullAccess mode is on.`,
    )
  }

  const cap = asWholeNumber(args.max_bytes, WEB_DOWNLOAD_MAX_BYTES, 1, WEB_DOWNLOAD_MAX_BYTES)
  const timeoutMs = asWholeNumber(
    args.timeout_ms,
    WEB_DOWNLOAD_DEFAULT_TIMEOUT_MS,
    1_000,
    WEB_DOWNLOAD_MAX_TIMEOUT_MS,
  )
  // "Application/PDF, ,image/png" becomes `['application/pdf', 'image/png']`. An empty list means
  // that no type was asked for, and `head` then skips the comparison.
  const accepted = asString(args.accept)
    .split(',')
    .map((type) => type.trim().toLowerCase())
    .filter(Boolean)
  // Only the boolean `true` lifts the ban on runnable types; the string "true" does not.
  const download = downloadOf({ url, cap, timeoutMs, accepted, takesAny: args.allow_unsafe_content === true })

  // These three are filled by the callback and hold for the file only after `saveDownload` has
  // returned null.
  let type = ''
  let received = 0
  const hash = createHash('sha256')
  const failure = await saveDownload(
    path,
    {
      title: (await isFile(path)) ? 'Overwrite downloaded file' : 'Download file from the internet',
      detail: [
        `${url} → ${path}`,
        `cap: ${cap} bytes · timeout: ${timeoutMs}ms`,
        ...(accepted.length > 0 ? [`accept: ${accepted.join(', ')}`] : []),
      ].join('\n'),
      oldText: '(existing file will be replaced by the download)',
      newText: `[binary content downloaded from ${url}]`,
    },
    async () => {
      const response = await openDownload(download, ctx)
      if (typeof response === 'string') return response
      // Kept for the report only; `head` has already judged the type by the time `openDownload`
      // gives a response.
      type = contentTypeId(response.headers.get('content-type'))
      const pieces = await readDownload(response, download)
      if (typeof pieces === 'string') return pieces
      // Fed in order, the pieces give the same hash as the whole file would. It is taken from the
      // bytes received, not read back from the disk.
      for (const piece of pieces) hash.update(piece)
      received = lengthOf(pieces)
      return pieces
    },
    ctx,
  )
  if (failure) return failure
  noteLibraryItem({
    kind: 'download',
    path,
    size: received,
    sessionId: ctx.sessionId,
    origin: 'web_download',
  })
  // `digest` can be called once on a hash, so it waits until the file is saved. Backslashes are
  // doubled to keep a Windows path intact inside the quoted example: `C:\a` is shown as `C:\\a`.
  return ok(
    [
      `Downloaded ${received} bytes → ${path}`,
      `content-type: ${type || '(not provided)'}`,
      `sha256: ${hash.digest('hex')}`,
      `Cap ${cap} bytes · timeout ${timeoutMs}ms · verify with: hash_file { path: "${path.replaceAll('\\', '\\\\')}", algorithm: "sha256" }`,
    ].join('\n'),
  )
}

/**
 * Null means that the address may be asked. The order matters: `new URL` throws on what can't be
 * parsed, and the host is looked at only once the scheme is known to be http or https.
 */
function refusedUrl(url: string, ctx: ToolContext): string | null {
  if (url === '')
    return `Missing required parameter: url. Example: web_download { url: "${EXAMPLE_PDF}", dest: "downloads/a.pdf" }`
  if (!URL.canParse(url)) return `Invalid URL: ${url}. Pass an absolute http(s) URL.`
  const parsed = new URL(url)
  if (!/^https?:$/.test(parsed.protocol))
    return `web_download refuses "${parsed.protocol}" URLs — only http and https are supported (no file:, data:, ftp:, javascript:, …). Nothing was written.`
  const refusal = blockedHost(parsed, ctx)
  return refusal && `${refusal} Nothing was written.`
}

interface Wish {
  url: string
  cap: number
  timeoutMs: number
  accepted: string[]
  /** Programs and scripts too. */
  takesAny: boolean
}

/**
 * The accepted types go out as the `accept` header, but a server is free to ignore that, which is
 * why `head` compares the answer with them again.
 */
const downloadOf = ({ url, cap, timeoutMs, accepted, takesAny }: Wish): Download => ({
  url,
  cap,
  timeoutMs,
  headers: {
    'user-agent': 'Mozilla/5.0 (compatible; VAVEDI/11.15)',
    accept: accepted.join(', ') || '*/*',
  },
  faults: {
    unreachable: (error) => `web_download failed: ${error}${networkFixHint}`,
    status: ({ status, statusText }) =>
      `web_download failed: ${`HTTP ${status} ${statusText}`.trim()}. Check the URL (404/403 means wrong or protected address).${networkFixHint}`,
    // Runs after the status has been found good and before the announced length is looked at.
    // Naming a type in `accept` does not make it allowed: one that is in `RUNNABLE_TYPES` is still
    // refused unless `takesAny` is set.
    head({ headers }) {
      const type = contentTypeId(headers.get('content-type'))
      if (accepted.length > 0 && !matchesAccept(type, accepted))
        return `Content-Type refused: got "${type || '(none)'}" but accept was "${accepted.join(', ')}". Nothing was written. Re-run with a matching accept (or omit accept).`
      if (!takesAny && RUNNABLE_TYPES.has(type))
        return `Content-Type refused: "${type}" is an executable/script type. Nothing was written. Only set allow_unsafe_content:true if the user explicitly approved this binary.`
      return null
    },
    tooLarge: (length) => `File too large (content-length ${length} bytes; cap ${cap}). Nothing was written.`,
    endless: `Aborted mid-download: exceeded the ${cap}-byte cap. Nothing was written.`,
    // The body is read before anything is written, so a break in the middle leaves the destination
    // as it was.
    broken: (error) =>
      `Download failed mid-stream: ${messageOf(error)} (timeout ${timeoutMs}ms). Nothing was written.${networkFixHint}`,
  },
})
