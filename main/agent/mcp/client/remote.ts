import { createParser, type EventSourceMessage } from 'eventsource-parser'
import type { Agent, Response } from 'undici'
import { isRecord } from '../../../../shared/base/isRecord.ts'
import { messageOf } from '../../../../shared/base/messageOf.ts'
import type { MCPServerConfig } from '../../../../shared/mcp.ts'
import { readBodyCapped, readBodyWithin } from '../../web/body.ts'
import { mcpAuthHeaders } from '../oauth/headers.ts'
import { describe, MAX_MESSAGE_BYTES, McpTransportError } from './contract.ts'
import { statusHint, withoutOwnSecrets } from './errorText.ts'
import { parseMessages } from './incoming.ts'

/*
 * One request to a remote server, whichever way the answers come back.
 */

const MAX_REDIRECTS = 3

export interface Outgoing {
  url: string
  /** Posted as JSON. Without one, the request is a GET. */
  message?: object
  /** What the transport itself says, before and after the headers that the user has set. */
  headers: { before: Record<string, string>; after?: Record<string, string> }
  signal: AbortSignal
}

let agent: Agent | undefined

/** The response, of whatever status. Fails with what has gone wrong on the way. */
export async function send(server: MCPServerConfig, outgoing: Outgoing): Promise<Response> {
  const { message, signal } = outgoing
  const { Agent, fetch } = await import('undici')
  // A server may think, or be silent, for as long as the caller waits.
  agent ??= new Agent({ headersTimeout: 0, bodyTimeout: 0 })
  const headers = joined(
    outgoing.headers.before,
    server.headers,
    outgoing.headers.after,
    await mcpAuthHeaders(server),
  )
  const init = {
    ...(message && { method: 'POST', body: JSON.stringify(message) }),
    headers,
    signal,
    redirect: 'manual' as const,
    dispatcher: agent,
  }
  let url = new URL(outgoing.url)
  for (let hop = 0; ; hop++) {
    const response = await fetch(url, init)
    const location = response.headers.get('location')
    if (response.status < 300 || response.status > 399 || location === null) return response
    response.body?.cancel().catch(() => {})
    const next = URL.canParse(location, url.href) ? new URL(location, url) : null
    if (!next || hop === MAX_REDIRECTS || !mayFollow(response.status, url, next))
      throw new McpTransportError(
        `MCP request to ${describe(server)} was redirected to ${next?.href ?? location} — if you trust that address, enter it as the server's URL.`,
        { retryable: false },
      )
    url = next
  }
}

/** The user's keys stay with the host that they were entered for, and a message is never turned into a question. */
const mayFollow = (status: number, from: URL, to: URL): boolean =>
  (status === 307 || status === 308) &&
  (to.origin === from.origin ||
    (from.protocol === 'http:' && to.protocol === 'https:' && to.host === from.host))

/** A later layer replaces what an earlier one has set, in whatever letter case. */
function joined(...layers: (Record<string, string> | undefined)[]): Record<string, string> {
  const headers = new Headers()
  for (const [name, value] of layers.flatMap((layer) => Object.entries(layer ?? {}))) headers.set(name, value)
  return Object.fromEntries(headers)
}

/** What has gone wrong on the way: `fetch` itself only says that it failed. */
export const causeOf = (server: MCPServerConfig, failure: unknown): string =>
  withoutOwnSecrets(server, messageOf((isRecord(failure) && failure.cause) || failure))

/** The events of a stream, each as soon as it is there. Ends with the stream. */
export async function readEvents(
  server: MCPServerConfig,
  body: AsyncIterable<Uint8Array>,
  take: { onEvent(event: EventSourceMessage): void; onRetry?(ms: number): void },
): Promise<void> {
  const decoder = new TextDecoder()
  const parser = createParser({
    ...take,
    maxBufferSize: MAX_MESSAGE_BYTES,
    onError({ type }) {
      if (type === 'max-buffer-size-exceeded') throw tooLong(server)
    },
  })
  for await (const piece of body) parser.feed(decoder.decode(piece, { stream: true }))
}

/** The messages in a response, each as soon as it is there. */
export async function readMessages(
  server: MCPServerConfig,
  response: Response,
  take: (message: Record<string, unknown>) => void,
): Promise<void> {
  const takeAll = (text: string) => {
    for (const message of parseMessages(text)) take(message)
  }
  if (response.body && /text\/event-stream/i.test(response.headers.get('content-type') ?? ''))
    return readEvents(server, response.body, { onEvent: ({ data }) => takeAll(data) })
  const pieces = await readBodyWithin(response, MAX_MESSAGE_BYTES)
  if (!pieces) throw tooLong(server)
  takeAll(new TextDecoder().decode(Buffer.concat(pieces)))
}

const tooLong = (server: MCPServerConfig): McpTransportError =>
  new McpTransportError(
    `MCP server ${describe(server)} sent a message of more than ${MAX_MESSAGE_BYTES / 1024 / 1024} MB; the connection was closed.`,
    { retryable: false },
  )

const MAX_REFUSAL_BYTES = 64 * 1024
const QUOTED_REFUSAL = 180

/** What a server says when it refuses, on one line and without the user's keys. */
export async function refusalText(server: MCPServerConfig, response: Response): Promise<string> {
  const { text } = await readBodyCapped(response, MAX_REFUSAL_BYTES).catch(() => ({ text: '' }))
  return withoutOwnSecrets(server, text).trim().replace(/\s+/g, ' ')
}

/** @param doing what was refused: `MCP tools/list failed` */
export function refused(
  server: MCPServerConfig,
  doing: string,
  status: number,
  text: string,
): McpTransportError {
  return new McpTransportError(`${doing} for ${describe(server)}: ${httpErr(status, text)}`, {
    retryable: status >= 500,
    status,
  })
}

function httpErr(status: number, text: string): string {
  const hint = statusHint(status)
  return `HTTP ${status}${hint ? ` ${hint}` : ''}${text ? ` — ${text.slice(0, QUOTED_REFUSAL)}` : ''}`
}
