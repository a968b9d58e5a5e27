import type { Response } from 'undici'
import type { MCPServerConfig } from '../../../../shared/mcp.ts'
import { PendingRequests } from '../../rpc/pending.ts'
import {
  describe,
  McpAnswerError,
  type McpClient,
  McpTransportError,
  type SessionInfo,
  sentOnce,
  startupTimeoutMs,
} from './contract.ts'
import { UNREACHED } from './errorText.ts'
import { initializeWithFallback } from './handshake.ts'
import { cancelledNotice, notice, request, takeMessage } from './incoming.ts'
import { causeOf, readMessages, refusalText, refused, send } from './remote.ts'

/** For what nobody waits for. */
const POST_MS = 2000

/** A remote server that answers each message in the response to it. */
export class McpHttpClient implements McpClient {
  sessionInfo: SessionInfo | undefined
  readonly #server: MCPServerConfig
  readonly #label: string
  readonly #pending = new PendingRequests()
  #sessionId: string | undefined
  /** Runs while the server is told anew who we are. */
  #renewal: Promise<void> | undefined
  #isClosed = false

  constructor(server: MCPServerConfig) {
    this.#server = server
    this.#label = describe(server)
  }

  async start(): Promise<void> {
    await this.#shakeHands(startupTimeoutMs(this.#server))
  }

  async #shakeHands(timeoutMs: number): Promise<void> {
    this.#sessionId = undefined
    this.sessionInfo = undefined
    this.sessionInfo = await initializeWithFallback(this.#server, (params) =>
      this.#request('initialize', params, timeoutMs),
    )
    await this.#post(notice('notifications/initialized'), timeoutMs)
  }

  async call(method: string, params: object, timeoutMs: number): Promise<unknown> {
    await this.#renewal?.catch(() => {})
    const session = this.#sessionId
    try {
      return await this.#request(method, params, timeoutMs)
    } catch (failure) {
      const isForgotten = failure instanceof McpTransportError && failure.status === 404
      if (!session || !isForgotten) throw failure
      try {
        await this.#renew(session, timeoutMs)
        return await this.#request(method, params, timeoutMs)
      } catch (second) {
        throw second instanceof McpAnswerError ? second : failure
      }
    }
  }

  /** One handshake, however many calls have found the session forgotten. */
  async #renew(forgotten: string, timeoutMs: number): Promise<void> {
    if (!this.#renewal && this.#sessionId === forgotten)
      this.#renewal = this.#shakeHands(timeoutMs).finally(() => {
        this.#renewal = undefined
      })
    await this.#renewal
  }

  async #request(method: string, params: object, timeoutMs: number): Promise<unknown> {
    if (this.#isClosed) throw new Error(`MCP client for ${this.#label} is closed.`)
    const { id, answer } = this.#pending.open(timeoutMs, (late) => {
      void this.#post(cancelledNotice(late, `timed out after ${timeoutMs}ms`))
      return new McpTransportError(
        `MCP request to ${this.#label} timed out after ${timeoutMs}ms — the server did not respond. Check its availability and that the endpoint URL is correct.`,
      )
    })
    const exchange = new AbortController()
    this.#exchange(method, request(id, method, params), exchange.signal).then(
      () => this.#pending.reject(id, new Error(`MCP ${method}: no JSON-RPC response from ${this.#label}.`)),
      (failure) => this.#pending.reject(id, this.#onTheWay(failure)),
    )
    try {
      return await answer
    } catch (failure) {
      throw sentOnce(method, failure)
    } finally {
      // A server may keep the response open after the answer. Nobody reads on.
      exchange.abort()
    }
  }

  #onTheWay(failure: unknown): Error {
    if (failure instanceof McpTransportError) return failure
    const cause = causeOf(this.#server, failure)
    return new McpTransportError(`MCP request to ${this.#label} failed: ${cause} — ${UNREACHED}.`)
  }

  /** Sends one request, and takes what comes back while it comes: a server may ask something before it answers. */
  async #exchange(method: string, message: object, signal: AbortSignal): Promise<void> {
    const session = this.#sessionId
    const response = await this.#send(message, signal)
    if (!response.ok) {
      const text = await refusalText(this.#server, response)
      // Many servers say so when they have been started anew.
      const isForgotten = response.status === 400 && session !== undefined && /session/i.test(text)
      throw refused(this.#server, `MCP ${method} failed`, isForgotten ? 404 : response.status, text)
    }
    const issued = response.headers.get('mcp-session-id')
    // A late answer must not bring back a session that was given up meanwhile.
    if (issued && this.#sessionId === session) this.#sessionId = issued
    const post = (reply: object) => void this.#post(reply)
    const conversation = { server: this.#server, pending: this.#pending, post }
    await readMessages(this.#server, response, (incoming) => takeMessage(incoming, conversation))
  }

  /** For what nobody waits for. Never fails. */
  async #post(message: object, timeoutMs = POST_MS): Promise<void> {
    try {
      const response = await this.#send(message, AbortSignal.timeout(timeoutMs))
      await response.body?.cancel()
    } catch {
      // The server finds out by itself.
    }
  }

  #send(message: object, signal: AbortSignal): Promise<Response> {
    const version = this.sessionInfo?.protocolVersion
    const headers = {
      before: { 'content-type': 'application/json', accept: 'application/json, text/event-stream' },
      after: {
        ...(this.#sessionId && { 'mcp-session-id': this.#sessionId }),
        ...(version && { 'mcp-protocol-version': version }),
      },
    }
    return send(this.#server, { url: this.#server.url?.trim() ?? '', message, headers, signal })
  }

  alive(): boolean {
    return !this.#isClosed
  }

  /** Calls that are under way still get their answers. */
  async kill(): Promise<void> {
    this.#isClosed = true
  }
}
