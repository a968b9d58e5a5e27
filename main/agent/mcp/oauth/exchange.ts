import { isRecord } from '../../../../shared/base/isRecord.ts'
import { messageOf } from '../../../../shared/base/messageOf.ts'
import { addressKind, isPrivateAddress } from '../../../services/net/address.ts'
import { isRefusedAddress, judgedLookup, type LookUp } from '../../../services/net/judgedLookup.ts'
import { readBodyCapped } from '../../web/body.ts'

/*
 * Signing in means asking addresses that a server names. Whatever it names, no request reaches the user's network.
 */

const HTTP_TIMEOUT_MS = 15_000
const MAX_BODY_BYTES = 1024 * 1024
const MAX_REDIRECTS = 3

export interface Exchange {
  method?: string
  headers?: Record<string, string>
  body?: string
}

export interface Answered {
  status: number
  /** Null when the body is no JSON. */
  json: unknown
  text: string
}

/** Any status is an answer. Fails for an address that must not be asked, and when nobody answers. */
export async function httpJson(
  address: string,
  { method = 'GET', headers, body }: Exchange = {},
  lookUp?: LookUp,
): Promise<Answered> {
  const { Agent, fetch } = await import('undici')
  const dispatcher = new Agent({ connect: { lookup: judgedLookup(isPrivateAddress, lookUp) } })
  const signal = AbortSignal.timeout(HTTP_TIMEOUT_MS)
  const init = { method, headers: { accept: 'application/json', ...headers }, signal, dispatcher }
  try {
    let url = assertSafeFetchTarget(address)
    for (let hop = 0; ; hop++) {
      const response = await fetch(url, { ...init, ...(body !== undefined && { body }), redirect: 'manual' })
      const location = response.headers.get('location')
      const isMoved = response.status >= 300 && response.status <= 399 && location !== null
      // A posted code or token goes where it was meant to go, or nowhere.
      if (!isMoved || method !== 'GET' || hop === MAX_REDIRECTS) {
        const { text } = await readBodyCapped(response, MAX_BODY_BYTES)
        return { status: response.status, json: parsed(text), text }
      }
      response.body?.cancel().catch(() => {})
      url = assertSafeFetchTarget(new URL(location, url).href)
    }
  } catch (failure) {
    if (isRefusedAddress(failure))
      throw new Error('Blocked unsafe OAuth endpoint: hostname resolves to a private network address.')
    if (signal.aborted) throw new Error(`no answer within ${HTTP_TIMEOUT_MS / 1000} seconds`)
    throw new Error(messageOf((isRecord(failure) && failure.cause) || failure))
  } finally {
    void dispatcher.destroy()
  }
}

function parsed(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return null
  }
}

/** An address that we ask. Servers on this machine are the user's own. */
export function assertSafeFetchTarget(address: string): URL {
  if (!URL.canParse(address)) throw new Error('OAuth endpoint URL is not a valid URL')
  const url = new URL(address)
  if (!/^https?:$/.test(url.protocol))
    throw new Error('Blocked unsafe OAuth endpoint: only http and https URLs are allowed.')
  if (isPrivateAddress(url.hostname))
    throw new Error(
      'Blocked unsafe OAuth endpoint: private and link-local network addresses are not allowed.',
    )
  return url
}

/** An address that the user's browser opens. */
export function assertSafeExternalUrl(address: string): URL {
  if (!URL.canParse(address)) throw new Error('OAuth authorization URL is not a valid URL')
  const url = new URL(address)
  if (url.protocol === 'https:') return url
  if (url.protocol !== 'http:')
    throw new Error(
      'Blocked unsafe OAuth authorization URL: only https:// and http:// (localhost) are allowed.',
    )
  if (addressKind(url.hostname) === 'loopback') return url
  throw new Error('Blocked unsafe OAuth authorization URL: http:// is only allowed on localhost/127.0.0.1.')
}

/** A form as token endpoints read it. */
const formEncode = (fields: Record<string, string>): string =>
  Object.entries(fields)
    .map((pair) => pair.map(encodeURIComponent).join('='))
    .join('&')

/** A request to a token endpoint. */
export const tokenRequest = (
  fields: Record<string, string>,
  { clientId, clientSecret }: { clientId: string; clientSecret?: string | undefined },
): Exchange => ({
  method: 'POST',
  headers: {
    'content-type': 'application/x-www-form-urlencoded',
    ...(clientSecret && {
      authorization: `Basic ${Buffer.from(`${clientId}:${clientSecret}`).toString('base64')}`,
    }),
  },
  body: formEncode(fields),
})
