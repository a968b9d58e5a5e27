import type { Response } from 'undici'
import { isBlockedHost, isListedHost } from '../../services/net/address.ts'
import { isRefusedAddress, judgedLookup, type LookUp } from '../../services/net/judgedLookup.ts'
import { timeLimit } from '../../services/net/timeLimit.ts'
import type { ToolContext } from '../toolkit/context.ts'
import { classifyFetchError } from './fetchErrors.ts'

export interface WebRequest {
  /** GET when absent. */
  method?: string
  headers: Record<string, string>
  body?: string
}

export interface FetchLimits {
  /** For each hop, and for reading what the last one answers. */
  timeoutMs: number
  /** The only hosts that may be reached; all of them when there are none. */
  allowedHosts?: readonly string[]
  /** Neither the address nor a redirect may go over plain http. */
  httpsOnly?: boolean
  lookUp?: LookUp
}

/** `refused` is the address that was not asked, because it may not be reached. */
export type Fetched = { ok: true; response: Response } | { ok: false; error: string; refused?: string }

const REDIRECT_MAX_HOPS = 3

/**
 * The one road by which a model's requests reach the web. Without full access they reach neither this machine nor its
 * network, whatever a name or a redirect leads to. It never throws; a response of any status is one.
 */
export async function guardedFetch(
  address: string,
  request: WebRequest,
  { timeoutMs, allowedHosts = [], httpsOnly = false, lookUp }: FetchLimits,
  ctx: Pick<ToolContext, 'fullAccess' | 'signal'>,
): Promise<Fetched> {
  // Read when it is needed: most runs never ask the web.
  const { Agent, fetch } = await import('undici')
  const lookup = judgedLookup((address) => !ctx.fullAccess && isBlockedHost(address), lookUp)
  // A connection that nobody waits for any more is given up, but never before the request itself.
  const dispatcher = new Agent({ connect: { lookup, timeout: timeoutMs + 1_000 } })

  let current = address
  let { headers } = request
  for (let hop = 0; ; hop++) {
    if (!URL.canParse(current)) return failed(`Invalid URL: ${current}`)
    const url = new URL(current)
    const refusal = refusedScheme(url, httpsOnly) ?? unlistedHost(url, allowedHosts) ?? blockedHost(url, ctx)
    if (refusal) return failed(refusal, url.href)

    const signal = timeLimit(timeoutMs, ctx.signal)
    let response: Response
    try {
      response = await fetch(url, { ...request, headers, redirect: 'manual', signal, dispatcher })
    } catch (error) {
      return isRefusedAddress(error)
        ? failed(blockedName(url), url.href)
        : failed(classifyFetchError(error, current, timeoutMs))
    }
    if (response.status < 300 || response.status > 399) return { ok: true, response }

    const target = response.headers.get('location')
    response.body?.cancel().catch(() => {})
    if (target === null) return { ok: true, response }
    if (hop === REDIRECT_MAX_HOPS) return failed(`Too many redirects (> ${REDIRECT_MAX_HOPS}).`)
    if (!URL.canParse(target, current)) return failed(`Invalid redirect target: ${target}`)
    const next = new URL(target, current)
    if (next.origin !== url.origin) headers = withoutSecrets(headers)
    current = next.href
  }
}

const failed = (error: string, refused?: string): Fetched => ({
  ok: false,
  error,
  ...(refused && { refused }),
})

function refusedScheme({ protocol }: URL, httpsOnly: boolean): string | null {
  if (httpsOnly) return protocol === 'https:' ? null : 'Only https URLs are supported.'
  return /^https?:$/.test(protocol) ? null : 'Only http/https URLs are supported.'
}

/** Why a host must not be reached without full access, for tools that tell so before they ask. */
export const blockedHost = ({ hostname }: URL, { fullAccess }: Pick<ToolContext, 'fullAccess'>) =>
  !fullAccess && isBlockedHost(hostname)
    ? `Blocked host (SSRF guard): ${hostname}. Loopback/link-local/private addresses require fullAccess mode.`
    : null

/** Why a host must not be reached when the user keeps a list. */
export const unlistedHost = ({ hostname }: URL, allowed: readonly string[]): string | null =>
  allowed.length === 0 || isListedHost(hostname, allowed)
    ? null
    : `Blocked by network allowlist: "${hostname}" is not on the allowed hosts (${allowed.join(', ')}). Ask the user to add it in Settings → Agent if this request is legitimate.`

const blockedName = ({ hostname }: URL): string =>
  `Blocked host (SSRF guard, resolved IP): ${hostname}. Private/loopback/link-local targets require fullAccess mode.`

const SECRETS = ['authorization', 'cookie', 'proxy-authorization']

const withoutSecrets = (headers: Record<string, string>): Record<string, string> =>
  Object.fromEntries(Object.entries(headers).filter(([name]) => !SECRETS.includes(name.toLowerCase())))

/** Many pages answer nobody but a browser. */
const WEB_HTTP_UA =
  'Mozilla/5.0 (Windows NT 10.0; Win64; x64) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/126.0.0.0 Safari/537.36'

export const httpHeaders = (accept: string): Record<string, string> => ({
  'user-agent': WEB_HTTP_UA,
  accept,
  'accept-language': 'en-US,en;q=0.9',
})
