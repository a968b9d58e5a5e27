/*
 * Fetches one http(s) address and returns its content as fenced text under a short head with type
 * and size. The address is checked before anything is sent, then the body is read up to a cap and
 * HTML is turned into plain text. Content that is left after this is scanned and recorded for the
 * run before it is handed back. Expected failures along the way come back as `fail` outcomes with
 * a reason.
 */
import { scanUntrustedText } from '../gates/injectionScan.ts'
import { asString } from '../toolkit/args.ts'
import { fail, ok, type ToolArgs, type ToolContext, type ToolOutcome } from '../toolkit/context.ts'
import { type CappedBody, readBodyCapped } from './body.ts'
import { EXAMPLE_PAGE } from './endpoints.ts'
import { fenceUntrusted, markWebRead } from './fence.ts'
import { classifyFetchError, explainHttpStatus } from './fetchErrors.ts'
import { guardedFetch, httpHeaders } from './guardedFetch.ts'
import { htmlToText, looksLikeHtmlDocument } from './htmlText.ts'
import { contentTypeId } from './mediaTypes.ts'

const TIMEOUT_MS = 15_000
/**
 * Counts bytes of the raw body. It is higher than the output cap because markup falls away when
 * HTML becomes text.
 */
const WEBFETCH_HTML_CAP = 30_000
export const WEBFETCH_OUTPUT_CAP = 12_000
const SCANNED_CHARS = 40_000

const HEADERS = httpHeaders(
  'text/html,application/xhtml+xml,text/css,text/plain,application/json,application/xml,*/*;q=0.8',
)

/** Reads one page, document or small answer as text. */
export async function webFetch(args: ToolArgs, ctx: ToolContext): Promise<ToolOutcome> {
  const url = asString(args.url).trim()
  if (!URL.canParse(url))
    return fail(`Invalid URL: ${url || '(empty)'} — pass an absolute http(s) URL (e.g. ${EXAMPLE_PAGE}).`)
  const { protocol } = new URL(url)
  // `ftp:` and `file:` addresses parse well, so the check above lets them pass and this one has to
  // stop them.
  if (!/^https?:$/.test(protocol))
    return fail(`web_fetch refuses "${protocol}" URLs — only http and https are supported.`)

  const fetched = await guardedFetch(url, { headers: HEADERS }, { timeoutMs: TIMEOUT_MS }, ctx)
  if (!fetched.ok) return fail(`Fetch failed: ${fetched.error}`)
  const { response } = fetched
  if (!response.ok) {
    // Nobody reads this body, so it is cancelled to free the connection. The empty `catch` keeps a
    // failed cancel from becoming an unhandled rejection.
    response.body?.cancel().catch(() => {})
    return fail(explainHttpStatus(response.status, response.statusText, url))
  }
  let body: CappedBody
  // The headers may arrive and the body still break off or run out of time, hence a second place
  // for failures.
  try {
    body = await readBodyCapped(response, WEBFETCH_HTML_CAP)
  } catch (error) {
    return fail(`Download failed: ${classifyFetchError(error, url, TIMEOUT_MS)}`)
  }

  const type = response.headers.get('content-type')
  const cut = body.truncated
    ? ` (capped at ${WEBFETCH_HTML_CAP} bytes — use web_download for the full file)`
    : ''
  const head = `content-type: ${type ?? '(not provided)'}\nbytes read: ${body.bytes}${cut}`
  const content = isHtml(contentTypeId(type), body.text) ? htmlToText(body.text) : body.text.trim()
  // Blank content ends here, neither scanned nor marked as read.
  if (content === '') return ok(`${head}\n(no readable text content)`)
  noteContent(ctx, url, content)
  return ok(fenceUntrusted('WEB PAGE', url, `${head}\n\n${content}`, WEBFETCH_OUTPUT_CAP))
}

function isHtml(type: string, text: string): boolean {
  if (type === 'text/html' || type === 'application/xhtml+xml') return true
  // HTML may come without a type or under a generic one, so for these three the text itself
  // decides. JSON that contains tags stays as it is.
  return ['', 'text/plain', 'application/octet-stream'].includes(type) && looksLikeHtmlDocument(text)
}

/** Planted instructions are told to the user, and the run remembers them. */
function noteContent(ctx: ToolContext, url: string, content: string): void {
  const findings = scanUntrustedText(content.slice(0, SCANNED_CHARS))
  // Recorded even without findings; only the notice to the user depends on them.
  markWebRead(
    ctx,
    url,
    content,
    findings.map(({ rule }) => rule),
  )
  if (findings.length === 0) return
  const shown = findings.slice(0, 5).map(({ rule, label, line }) => ({ rule, label, line }))
  ctx.emit({ type: 'taint_notice', origin: url, kind: 'web', findings: shown })
}
