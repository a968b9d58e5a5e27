import { formatBytes } from '../../../../shared/base/formatBytes.ts'
import { messageOf } from '../../../../shared/base/messageOf.ts'
import { asString } from '../../toolkit/args.ts'
import { fail, ok, type ToolArgs, type ToolContext, type ToolOutcome } from '../../toolkit/context.ts'
import { writeTarget } from '../../toolkit/paths.ts'
import {
  type Download,
  isFile,
  lengthOf,
  openDownload,
  readDownload,
  saveDownload,
} from '../download/steps.ts'
import { contentTypeId } from '../mediaTypes.ts'

const BROWSER_DL_MAX_BYTES = 25 * 1024 * 1024
const BROWSER_DL_TIMEOUT_MS = 45_000
/** A transfer that has waited longer for the user is begun anew. */
const STALE_MS = 10_000

const BLOCKED =
  /application\/x-(?:msdownload|msi|sh|executable|dosexec|rpm|debian-package)|text\/(?:cmd|vbscript)/i

const ASSETS = [
  /^text\/(?:plain|html|css|csv|markdown|xml|javascript)/,
  /^application\/(?:json|xml|pdf|zip|gzip|x-tar|javascript|octet-stream|rss\+xml|atom\+xml|ld\+json)/,
  /^image\/(?:png|jpeg|gif|webp|svg\+xml|avif|bmp|ico|x-icon|tiff)/,
  /^font\/(?:woff2?|ttf|otf)/,
  /^audio\/(?:mpeg|wav|ogg|mp4|webm)/,
  /^video\/(?:mp4|webm|ogg|quicktime)/,
]

/** Saves something that pages are made of. The user is asked when its type and size are known. */
export async function browserDownload(args: ToolArgs, ctx: ToolContext): Promise<ToolOutcome> {
  const url = asString(args.url).trim()
  if (!/^https?:\/\//i.test(url)) return fail('Only http/https URLs are supported.')
  const path = await writeTarget(asString(args.dest).trim(), ctx)
  if (path === '') return fail('Missing required parameter: dest')

  const download = { ...DOWNLOAD, url }
  const first = await openDownload(download, ctx)
  if (typeof first === 'string') return fail(first)
  const opened = Date.now()
  const type = assetType(first.headers)
  const exists = await isFile(path)
  let received = 0
  const failure = await saveDownload(
    path,
    {
      title: exists ? 'Overwrite asset (browser_download)' : 'Download asset',
      detail: `${url}\n${type} → ${path}`,
      oldText: '(existing file will be replaced)',
      newText: `[asset from ${url}]`,
    },
    async () => {
      const response = Date.now() - opened < STALE_MS ? first : await openDownload(download, ctx)
      if (typeof response === 'string') return response
      const pieces = await readDownload(response, download)
      if (typeof pieces !== 'string') received = lengthOf(pieces)
      return pieces
    },
    ctx,
    '\nFix: check the destination parent folder is writable and the path stays inside the workspace (or enable fullAccess), then retry.',
  )
  if (!first.bodyUsed) first.body?.cancel().catch(() => {})
  return failure ?? ok(`Downloaded ${formatBytes(received)} (${type}) → ${path}`)
}

const assetType = (headers: { get(name: string): string | null }): string =>
  contentTypeId(headers.get('content-type')) || 'application/octet-stream'

const DOWNLOAD: Omit<Download, 'url'> = {
  headers: { 'user-agent': 'Mozilla/5.0 (X11; Linux x86_64) VAVEDI/11.10' },
  timeoutMs: BROWSER_DL_TIMEOUT_MS,
  cap: BROWSER_DL_MAX_BYTES,
  faults: {
    unreachable: (error) => `browser_download failed: ${error}`,
    status: ({ status, statusText }) => `HTTP ${status} ${statusText}`.trim(),
    head({ headers }) {
      const type = assetType(headers)
      if (BLOCKED.test(type))
        return `browser_download refused: content-type "${type}" is an executable/script type. Download it manually if you really want it, or use download_file with explicit user approval context.`
      if (!ASSETS.some((family) => family.test(type)))
        return `browser_download refused: content-type "${type}" is not on the asset allowlist (text, json/xml, pdf, zip/gzip, images, fonts, audio/video). Use download_file for other types.`
      return null
    },
    tooLarge: (length) => `Asset too large (${formatBytes(Number(length))}; cap 25.0MB).`,
    endless: 'Aborted: exceeded the 25.0MB cap mid-download.',
    broken: (error) => `browser_download failed mid-stream: ${messageOf(error)}`,
  },
}
