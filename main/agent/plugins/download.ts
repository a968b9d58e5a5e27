import { messageOf } from '../../../shared/base/messageOf.ts'
import { isBlockedHost } from '../../services/net/address.ts'
import { MAX_PLUGIN_BYTES } from './manifest.ts'

const LIMIT_MS = 20_000
const TOO_LARGE = 'PLUGIN_TOO_LARGE: manifest exceeds 2MB'

/**
 * Asks the web, and is handed in from above. It follows redirects, but neither to plain http nor into the network of
 * this machine, whatever a name leads to; `refused` is the address that it has not asked for that reason.
 */
export type PluginRequest = (address: string, signal: AbortSignal) => Promise<PluginAnswer>

export type PluginAnswer =
  { ok: true; response: PluginResponse } | { ok: false; error: string; refused?: string }

/** As much of a response as is needed here. */
export interface PluginResponse {
  status: number
  statusText: string
  headers: { get(name: string): string | null }
  body: AsyncIterable<Uint8Array> | null
}

/** The text behind the address of a manifest. */
export async function downloadManifest(address: unknown, request: PluginRequest): Promise<string> {
  const url = manifestAddress(address)
  const signal = AbortSignal.timeout(LIMIT_MS)
  try {
    const answer = await request(url.href, signal)
    if (answer.ok) return await textOf(answer.response)
    if (answer.refused === url.href) throw new PluginError(PRIVATE)
    if (answer.refused) throw new PluginError('PLUGIN_URL_BLOCKED: manifest redirected to a blocked endpoint')
    throw new Error(answer.error)
  } catch (error) {
    if (error instanceof PluginError) throw error
    const said = messageOf(error)
    if (signal.aborted || /abort|time.?out|timed out/i.test(said))
      throw new PluginError('TIMEOUT: plugin manifest download took too long')
    throw new PluginError(`PLUGIN_FETCH_FAILED: ${said}`)
  }
}

const PRIVATE = 'PLUGIN_URL_BLOCKED: loopback/private network URLs are not allowed'

function manifestAddress(address: unknown): URL {
  const text = String(address ?? '').trim()
  if (!URL.canParse(text))
    throw new PluginError('PLUGIN_URL_INVALID: enter a full https:// plugin manifest URL')
  const url = new URL(text)
  if (url.protocol !== 'https:')
    throw new PluginError('PLUGIN_URL_BLOCKED: only https:// plugin URLs are allowed')
  if (isPrivateHost(url.hostname)) throw new PluginError(PRIVATE)
  return url
}

/** This machine and its network, where a single name before ".local" is a neighbour. */
const isPrivateHost = (host: string): boolean => isBlockedHost(host) || /^[a-z\d-]+\.local$/i.test(host)

async function textOf({ status, statusText, headers, body }: PluginResponse): Promise<string> {
  if (status < 200 || status > 299)
    throw new PluginError(`PLUGIN_FETCH_FAILED: HTTP ${status}${statusText && ` (${statusText})`}`)
  if (Number(headers.get('content-length')) > MAX_PLUGIN_BYTES) throw new PluginError(TOO_LARGE)
  const parts: Uint8Array[] = []
  let size = 0
  for await (const part of body ?? []) {
    size += part.length
    // Leaving the loop ends the transfer.
    if (size > MAX_PLUGIN_BYTES) throw new PluginError(TOO_LARGE)
    parts.push(part)
  }
  return Buffer.concat(parts).toString()
}

/** Says all that the user has to know. */
class PluginError extends Error {}
