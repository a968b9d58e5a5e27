/*
 * Turns a failed request into one sentence that a model can act on. For a thrown error,
 * `classifyFetchError` gathers the codes and messages along its chain of causes and takes the
 * first entry of `FAULTS` whose sign occurs in them. For an HTTP status, `explainHttpStatus` looks
 * for a text of that very number and falls back to its range. Neither throws for an address that
 * can't be parsed; it is quoted as it stands.
 */
import { isRecord } from '../../../shared/base/isRecord.ts'
import { messageOf } from '../../../shared/base/messageOf.ts'

/* Why a request to the network failed, as a model can act on it. */

interface FaultClass {
  /** Looked for in all that the error says, in capitals. */
  sign: RegExp
  /**
   * Begins the sentence; `classifyFetchError` adds the full stop and the fix after it.
   */
  what(host: string, timeoutMs: number): string
  fix: string
}

/** The first that fits. */
const FAULTS: FaultClass[] = [
  {
    sign: /ENOTFOUND|EAI_AGAIN|EAI_NONAME|ENODATA|GETADDRINFO|DNS/,
    what: (host) =>
      `DNS resolution failed for "${host}" — the hostname does not exist or this machine has no working DNS`,
    fix: 'Check the URL spelling and your connection/DNS (e.g. try 1.1.1.1), or use web_fetch with a known, resolvable URL.',
  },
  {
    sign: /TIMEOUTERROR|ABORTERROR|ETIMEDOUT|TIMEDOUT|ABORTED DUE TO TIMEOUT|THE OPERATION WAS ABORTED/,
    // Also fits a request that was aborted for another reason than its time limit, since
    // `ABORTERROR` is among the signs.
    what: (_host, timeoutMs) => `timed out after ${timeoutMs} ms — the server did not respond in time`,
    fix: 'Check the site is up and retry; for a large file use download_file with a longer timeout.',
  },
  {
    sign: /CERT_|SELF_SIGNED|UNABLE_TO_VERIFY|DEPTH_ZERO|SSL_|EPROTO|WRONG VERSION NUMBER|ERR_TLS/,
    what: (host) =>
      `TLS certificate verification failed for "${host}" — the site presents an invalid, expired or self-signed certificate`,
    fix: 'Verify you are using the official https URL; for a private host install its CA certificate. Never disable TLS verification.',
  },
  {
    sign: /ECONNREFUSED|CONNECTION REFUSED/,
    what: (host) => `connection refused by "${host}" — no service is listening on that host/port`,
    fix: 'Check the scheme/port and that the server is running, then retry.',
  },
  {
    sign: /ENETUNREACH|EHOSTUNREACH|NETWORK IS UNREACHABLE/,
    what: () => 'network unreachable — this machine has no route to the host',
    fix: 'Check your network/VPN connection, then retry with a known URL.',
  },
  {
    sign: /ECONNRESET|ECONNABORTED|SOCKET HANG UP|CONNECTION RESET/,
    what: (host) => `connection reset while talking to "${host}"`,
    fix: 'Transient network fault — retry once; if it persists use web_fetch with a known URL.',
  },
  {
    sign: /(?:)/,
    // The empty pattern of this entry fits any text, so it has to stay last: an entry below it
    // would not be reached, and without it an unknown error would find no entry at all.
    what: (host) => `network request to "${host}" failed`,
    fix: 'Check the URL and connectivity, then retry with web_fetch (page text) or web_download (save to disk).',
  },
]

/** One sentence for a request that failed: what happened, what to do, and the error itself. */
export function classifyFetchError(error: unknown, url: string, timeoutMs: number): string {
  const outer = messageOf(error)
  const { code, message } = fetchErrorCause(error)
  // Codes alone are not enough: the `DOMException` of a timeout has the number 23 for its code,
  // and it is the words "aborted due to timeout" that fit. Everything is in capitals because the
  // signs are, and they ignore no case.
  const said = `${code} ${message} ${outer}`.toUpperCase()
  const fault = FAULTS.find(({ sign }) => sign.test(said))
  // The inner message is left out when it repeats the outer one. "fetch failed" caused by
  // `ENOTFOUND` thus ends in `fetch failed | code: ENOTFOUND`.
  const raw = [outer, message && message !== outer && `cause: ${message}`, code && `code: ${code}`]
  return `${fault?.what(hostOf(url) || url, timeoutMs)}. Fix: ${fault?.fix} (raw error: ${raw.filter(Boolean).join(' | ')})`
}

/**
 * Empty for an address that can't be parsed; the caller then names the whole address instead.
 */
const hostOf = (url: string): string => (URL.canParse(url) ? new URL(url).hostname : '')

/**
 * Bounds the walk along the causes, which would not end for an error that is its own cause.
 */
const MAX_LINKS = 6

/** The first code and the first message of an error and of those that caused it. */
function fetchErrorCause(error: unknown): { code: string; message: string } {
  const found = { code: '', message: '' }
  let link = error
  // The walk also stops at the first link that is no record, such as a thrown string or a missing
  // cause.
  for (let links = 0; links < MAX_LINKS && isRecord(link); links++) {
    const { code, name, message, cause } = link
    // `||=` keeps what an outer link has given. A name counts only for timeouts and aborts,
    // because one like `TypeError` would fill the place and hide the real code further in.
    found.code ||= code ? String(code) : name === 'TimeoutError' || name === 'AbortError' ? name : ''
    found.message ||= message ? String(message) : ''
    link = cause
  }
  return found
}

const REFUSED =
  'access refused by the server (authentication or bot/User-Agent block). Fix: open the URL in a normal browser and copy the canonical/direct file URL, or use a public CDN mirror, then retry.'
const GONE =
  'not found (the page/file does not exist, moved, or was removed). Fix: verify the exact path/case and retry; use web_search to find the current URL.'

/**
 * Looking up a number that is not here gives undefined, whatever the type says; the caller relies
 * on that to fall back to `textOfClass`.
 */
const STATUS_TEXTS: Record<number, string> = {
  400: 'bad request. Fix: check the URL/query parameters and retry.',
  401: REFUSED,
  403: REFUSED,
  404: GONE,
  405: 'method not allowed. Fix: this URL only accepts a different HTTP method; use web_fetch or web_download instead.',
  410: GONE,
  429: 'rate limited. Fix: wait a few seconds and retry, or use a different mirror.',
}

/** One sentence for a status that is no success. */
export function explainHttpStatus(status: number, statusText: string, url: string): string {
  // Servers may send no reason, and then no gap is left: 404 with "" reads "HTTP 404 from …", 403
  // with "Forbidden " reads "HTTP 403 Forbidden from …".
  const reason = statusText.trim() && ` ${statusText.trim()}`
  return `HTTP ${status}${reason} from ${url} — ${STATUS_TEXTS[status] ?? textOfClass(status)}`
}

/**
 * Gets only statuses without a text of their own: 503 is a server error, 302 a redirect, and 418
 * falls through to the last line.
 */
function textOfClass(status: number): string {
  if (status >= 500)
    return 'server-side error. Fix: retry later or use a mirror; the URL itself may be valid.'
  if (status >= 300 && status < 400)
    return 'redirect could not be resolved. Fix: pass the final URL directly.'
  return 'unexpected response. Fix: check the URL and retry web_fetch or web_download.'
}
