/*
 * Sends a single HTTP request for the agent and reports the exchange as text. Address, host and
 * method are checked first, then approval is sought, and only after that does guardedFetch go out.
 * The reply is read up to a byte cap and joined with its status and type. A failed fetch or read
 * comes back as a failed outcome with a message.
 */
import { isRecord } from '../../../shared/base/isRecord.ts'
import { readField } from '../../../shared/settings/field.ts'
import { fields } from '../../../shared/settings/fields.ts'
import { getSettings } from '../../services/settings/store.ts'
import { asString } from '../toolkit/args.ts'
import { denied, fail, type ToolArgs, type ToolContext, type ToolOutcome } from '../toolkit/context.ts'
import { embedPathArg } from '../toolkit/quoting.ts'
import { type CappedBody, readBodyCapped } from './body.ts'
import { classifyFetchError, explainHttpStatus } from './fetchErrors.ts'
import { blockedHost, guardedFetch, httpHeaders, unlistedHost } from './guardedFetch.ts'

/**
 * guardedFetch applies this to each hop and follows up to three redirects, so a whole call can
 * last longer than 15 seconds.
 */
const HTTP_TIMEOUT_MS = 15_000
const HTTP_OUTPUT_CAP = 8_192

/** One exchange as it is: status, type and the beginning of the body. */
export async function httpRequest(args: ToolArgs, ctx: ToolContext): Promise<ToolOutcome> {
  const address = asString(args.url).trim()
  if (!/^https?:\/\//i.test(address)) return fail('Only http/https URLs are supported.')
  if (!URL.canParse(address)) return fail(`Invalid URL: ${address}`)
  const url = new URL(address)
  const allowedHosts = readField(fields.networkAllowlist, getSettings())
  // Checked ahead of the approval, so that nobody is asked about a request that would be refused
  // anyway. guardedFetch checks again at each hop, since a redirect can lead to another host.
  const refusal = blockedHost(url, ctx) ?? unlistedHost(url, allowedHosts)
  if (refusal) return fail(refusal)
  const method = asString(args.method).trim().toUpperCase() || 'GET'
  if (!/^[A-Z]{3,10}$/.test(method) || ['CONNECT', 'TRACE'].includes(method))
    return fail(`Unsupported method: ${method}`)

  const isAllowed = await ctx.approve({
    kind: 'command',
    title: 'HTTP request',
    detail: `${method} ${url.host}${url.pathname}${url.search}`,
    // Standing rules read it as a shell would.
    payload: { command: `${method} ${embedPathArg(url.href)}`, cwd: ctx.workspace },
  })
  if (!isAllowed) return denied(ctx)

  // fetch throws when GET or HEAD comes with a body, so a body given with them is dropped.
  const carriesBody = !['GET', 'HEAD'].includes(method) && args.body !== undefined && args.body !== null
  const request = {
    method,
    headers: headersWith(args.headers),
    ...(carriesBody && { body: asString(args.body) }),
  }
  const fetched = await guardedFetch(address, request, { timeoutMs: HTTP_TIMEOUT_MS, allowedHosts }, ctx)
  if (!fetched.ok) return fail(`Request failed: ${fetched.error}`)
  const { response } = fetched
  let body: CappedBody
  try {
    body = await readBodyCapped(response, HTTP_OUTPUT_CAP)
  } catch (error) {
    return fail(`Body read failed: ${classifyFetchError(error, address, HTTP_TIMEOUT_MS)}`)
  }

  const { ok, status, statusText } = response
  const output = [
    `HTTP ${status} ${statusText}`.trim(),
    `content-type: ${response.headers.get('content-type') ?? '(none)'}`,
    ...(ok ? [] : [`NOTE: ${explainHttpStatus(status, statusText, address)}`]),
    '',
    body.text,
    body.truncated ? `\n… [body capped at ${HTTP_OUTPUT_CAP} bytes of the response]` : '',
  ]
  // The outcome follows the status: a 404 gives `ok` false, yet its status line, note and body are
  // still handed back.
  return { ok, output: output.join('\n') }
}

/** The connection's own business. */
const KEPT_OUT = ['host', 'content-length', 'connection']

/** The usual headers, with those of the caller in their place or beside them. */
function headersWith(given: unknown): Record<string, string> {
  const headers = httpHeaders('*/*')
  for (const [key, value] of Object.entries(isRecord(given) ? given : {})) {
    // Lower case lets a caller's `User-Agent` replace the default `user-agent` instead of standing
    // beside it. A blank value is skipped, which leaves the default in place.
    const [name, text] = [key.trim().toLowerCase(), asString(value).trim()]
    if (name && text && !KEPT_OUT.includes(name)) headers[name] = text
  }
  return headers
}
