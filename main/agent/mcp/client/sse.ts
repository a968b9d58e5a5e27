/*
 * Speaks MCP with a remote server over two channels: one long event stream brings messages in, and
 * separate posts carry messages out. `start` opens the stream, leaves it to be read in the
 * background, waits briefly for the address that messages go to, and then runs the handshake
 * through `call`. Answers from the stream and from the bodies of posts take the same way to the
 * pending requests. Once the stream ends, the open calls are rejected and the client stays closed.
 * Only the last event id and the retry delay outlive it, in a map keyed by server id.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import type { EventSourceMessage } from 'eventsource-parser'
import type { Response } from 'undici'
import type { MCPServerConfig } from '../../../../shared/mcp.ts'
import { PendingRequests } from '../../rpc/pending.ts'
import {
  describe,
  type McpClient,
  McpTransportError,
  probeTimeoutMs,
  type SessionInfo,
  sentOnce,
  startupTimeoutMs,
} from './contract.ts'
import { UNREACHED } from './errorText.ts'
import { initializeWithFallback } from './handshake.ts'
import { cancelledNotice, notice, parseMessages, request, takeMessage } from './incoming.ts'
import { causeOf, readEvents, readMessages, refusalText, refused, send } from './remote.ts'

/** For what nobody waits for. */
const POST_MS = 3000
/** Servers that name no address for messages take them at the stream's own. */
const ENDPOINT_MS = 5000

interface Stream {
  body: AsyncIterable<Uint8Array>
  /** Where it was found, after redirects. */
  url: string
}

/** Where each server's stream has stopped, for the next one. */
const resumeState = new Map<string, { lastEventId?: string; retryMs?: number }>()

/** How long a server wants to be left alone after its stream has ended. */
export const sseRetryDelayMs = (serverId: string): number | undefined => resumeState.get(serverId)?.retryMs

/** A remote server of the older kind: messages are posted to it, and the answers come on one long stream. */
export class McpSseClient implements McpClient {
  sessionInfo: SessionInfo | undefined
  onClosed: ((reason: Error) => void) | undefined
  readonly #server: MCPServerConfig
  readonly #label: string
  readonly #pending = new PendingRequests()
  readonly #stream = new AbortController()
  #endpoint: string | undefined
  /**
   * Does nothing until `start` puts its resolver here, so `#close` may call it at any time.
   */
  #foundEndpoint = () => {}
  #closed: Error | undefined

  constructor(server: MCPServerConfig) {
    this.#server = server
    this.#label = describe(server)
  }

  async start(): Promise<void> {
    const stream = await this.#connect()
    // The resolver has to be in place before `#read` begins, or an early `endpoint` event would
    // wake nobody and the whole wait would be spent.
    const found = new Promise<void>((resolve) => {
      this.#foundEndpoint = resolve
    })
    // Not awaited, because it lasts as long as the stream, and the answer to `initialize` may come
    // over that same stream.
    void this.#read(stream)
    const patience = Math.min(ENDPOINT_MS, probeTimeoutMs(this.#server))
    // Running out of time is no failure: messages then go to the configured address until an
    // `endpoint` event names another. `#close` ends the wait too, and `call` then throws its
    // reason.
    await Promise.race([found, sleep(patience, undefined, { ref: false })])
    this.sessionInfo = await initializeWithFallback(this.#server, (params) =>
      this.call('initialize', params, startupTimeoutMs(this.#server)),
    )
    // `#post` swallows failures, so losing this notice can't undo a finished handshake.
    await this.#post(notice('notifications/initialized'))
  }

  async #connect(): Promise<Stream> {
    const doing = 'MCP SSE connect failed'
    // Left behind by an earlier client for the same server id; without one, or with an empty one,
    // the header is not sent.
    const { lastEventId } = resumeState.get(this.#server.id) ?? {}
    // The id's UTF-8 bytes become one character each: `é` (C3 A9) turns into two characters, which
    // latin1 writes as the same two bytes.
    const headers = {
      before: { accept: 'text/event-stream' },
      // Headers carry bytes.
      after: { ...(lastEventId && { 'last-event-id': Buffer.from(lastEventId).toString('latin1') }) },
    }
    // The stream's own signal, so `#close` also breaks off a connection that is still being made.
    const outgoing = { url: this.#url, headers, signal: this.#stream.signal }
    const response = await send(this.#server, outgoing).catch((failure) => {
      if (failure instanceof McpTransportError) throw failure
      const cause = causeOf(this.#server, failure)
      throw new McpTransportError(`${doing} for ${this.#label}: ${cause} — ${UNREACHED}.`)
    })
    if (!response.ok)
      throw refused(this.#server, doing, response.status, await refusalText(this.#server, response))
    if (response.body) return { body: response.body, url: response.url }
    throw new McpTransportError(`${doing} for ${this.#label}: the server returned no event stream`)
  }

  get #url(): string {
    return this.#server.url?.trim() ?? ''
  }

  /** Follows the stream to its end, which is the client's too. */
  async #read({ body, url }: Stream): Promise<void> {
    let reason = new Error(`MCP SSE stream closed for ${this.#label}.`)
    try {
      await readEvents(this.#server, body, {
        onEvent: (event) => this.#take(event, url),
        onRetry: (retryMs) => this.#remember({ retryMs }),
      })
    } catch (failure) {
      // Broken off is ended; only our own refusals say more.
      if (failure instanceof McpTransportError) reason = failure
    }
    this.#close(reason)
  }

  #take({ event = 'message', data, id }: EventSourceMessage, streamUrl: string): void {
    // Stored before the event is handled. An event without an id leaves the earlier one in place.
    if (id !== undefined) this.#remember({ lastEventId: id })
    if (event === 'endpoint') {
      this.#endpoint = this.#endpointAt(data.trim(), streamUrl)
      this.#foundEndpoint()
    } else if (event === 'message') for (const message of parseMessages(data)) this.#takeMessage(message)
  }

  /**
   * Merges, so that news of one kind keeps the other: `{ lastEventId: '7' }` followed by `{
   * retryMs: 2000 }` leaves both.
   */
  #remember(news: { lastEventId?: string; retryMs?: number }): void {
    resumeState.set(this.#server.id, { ...resumeState.get(this.#server.id), ...news })
  }

  /** The user's keys go where the messages go: to the host that they were entered for, and no other. */
  #endpointAt(endpoint: string, streamUrl: string): string {
    // Relative addresses are resolved against the stream's: `/messages?s=1` replaces the path
    // `/sse`. What can't be parsed falls back to the stream's own address.
    const url = URL.canParse(endpoint, streamUrl) ? new URL(endpoint, streamUrl) : new URL(streamUrl)
    // An origin is scheme, host and port together, so the same host on another port is refused as
    // well.
    if (url.origin === new URL(streamUrl).origin) return url.href
    throw new McpTransportError(
      `MCP server ${this.#label} wants its messages at another address (${url.origin}); the connection was closed.`,
      { retryable: false },
    )
  }

  #takeMessage(message: Record<string, unknown>): void {
    const post = (reply: object) => void this.#post(reply)
    takeMessage(message, { server: this.#server, pending: this.#pending, post })
  }

  async call(method: string, params: object, timeoutMs: number): Promise<unknown> {
    // Nothing has been sent yet, so the reason is thrown as it is, without `sentOnce`.
    if (this.#closed) throw this.#closed
    let isPosting = true
    const { id, answer } = this.#pending.open(timeoutMs, (late) => {
      if (isPosting) void this.#post(cancelledNotice(late, `timed out after ${timeoutMs}ms`))
      return new McpTransportError(
        `MCP ${method} timed out after ${timeoutMs}ms (${this.#label}) — the server did not answer; check its availability.`,
      )
    })
    const posting = new AbortController()
    // Not awaited, since the answer may come over the stream before the post is done. A failed
    // post rejects this one request; a post that succeeds without an answer in its body leaves it
    // open.
    this.#deliver(method, request(id, method, params), posting.signal)
      .catch((failure) => {
        const isOurs = failure instanceof McpTransportError
        this.#pending.reject(id, isOurs ? failure : new Error(causeOf(this.#server, failure)))
      })
      .finally(() => {
        isPosting = false
      })
    try {
      return await answer
    } catch (failure) {
      throw sentOnce(method, failure)
    } finally {
      // The request is settled by now, so a post still under way is dropped. If that makes
      // `#deliver` fail, its rejection names an id that is already settled.
      posting.abort()
    }
  }

  /** Some servers answer in the response after all. */
  async #deliver(method: string, message: object, signal: AbortSignal): Promise<void> {
    const response = await this.#send(message, signal)
    if (!response.ok) {
      const text = await refusalText(this.#server, response)
      throw refused(this.#server, `MCP ${method} failed`, response.status, text)
    }
    await readMessages(this.#server, response, (incoming) => this.#takeMessage(incoming))
  }

  /** For what nobody waits for. Never fails. */
  async #post(message: object): Promise<void> {
    try {
      // Has its own time limit instead of the stream's signal, so the notices that `kill` sends
      // are not cut off when `#close` aborts the stream.
      const response = await this.#send(message, AbortSignal.timeout(POST_MS))
      // Nobody reads this body; cancelling it lets go of the connection.
      await response.body?.cancel()
    } catch {
      // The server finds out by itself.
    }
  }

  #send(message: object, signal: AbortSignal): Promise<Response> {
    const headers = { before: { 'content-type': 'application/json' } }
    return send(this.#server, { url: this.#endpoint ?? this.#url, message, headers, signal })
  }

  /**
   * The first reason wins. `#closed` is set before the abort because the abort ends `#read`, which
   * calls `#close` again. Waking `#foundEndpoint` frees a `start` that is still waiting.
   */
  #close(reason: Error): void {
    if (this.#closed) return
    this.#closed = reason
    this.#stream.abort()
    this.#foundEndpoint()
    this.#pending.rejectAll(reason)
    this.onClosed?.(reason)
  }

  alive(): boolean {
    return !this.#closed
  }

  async kill(): Promise<void> {
    // Cleared first, so that an end we asked for is not reported as a loss.
    this.onClosed = undefined
    // The ids have to be used before `#close`, which rejects the requests they belong to.
    const farewells = this.#closed ? [] : this.#pending.ids
    for (const id of farewells) void this.#post(cancelledNotice(id, 'client shutting down'))
    this.#close(new Error(`MCP client for ${this.#label} was closed.`))
  }
}
