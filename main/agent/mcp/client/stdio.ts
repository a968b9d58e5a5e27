/*
 * Runs an MCP server as a child process and exchanges one JSON message a line with it. `start`
 * launches the program and runs the handshake through `call`, which opens a pending request,
 * writes it to stdin and waits. Pieces of stdout are joined into lines, and each message found
 * there settles a request or is otherwise dealt with by `takeMessage`. A watcher waits for the
 * process to end and then rejects what is still open. Two flags keep the ways of ending apart: the
 * process has gone, or we asked it to go.
 */
import { once } from 'node:events'
import { setTimeout as sleep } from 'node:timers/promises'
import { messageOf } from '../../../../shared/base/messageOf.ts'
import type { MCPServerConfig } from '../../../../shared/mcp.ts'
import { programPath } from '../../../services/shell/programPath.ts'
import { endPeer, type Peer, type PeerEnd, startPeer } from '../../rpc/peer.ts'
import { PendingRequests } from '../../rpc/pending.ts'
import { mcpChildEnv, prepareRunner, resolveServerCwd, resolveSpawnTarget } from './child.ts'
import {
  describe,
  MAX_MESSAGE_BYTES,
  type McpClient,
  McpTransportError,
  type SessionInfo,
  sentOnce,
  startupTimeoutMs,
} from './contract.ts'
import { withoutOwnSecrets } from './errorText.ts'
import { initializeWithFallback } from './handshake.ts'
import { cancelledNotice, notice, parseMessages, request, takeMessage } from './incoming.ts'
import { LineReader } from './lines.ts'

/**
 * Both limits count characters: `stderrTail` returns at most the last 8192, and the reason for an
 * end quotes at most the last 300 of those.
 */
const KEPT_STDERR = 8192
const QUOTED_STDERR = 300
/** What a program wrote last may come after the news of its end. */
const LAST_WORDS_MS = 250
/** A server that is told of the end of its input can still read what was sent, and go by itself. */
const FAREWELL_MS = 250

/** A server that runs as our child: one message a line on its standard streams. */
export class McpStdioClient implements McpClient {
  sessionInfo: SessionInfo | undefined
  onClosed: ((reason: Error) => void) | undefined
  readonly #server: MCPServerConfig
  readonly #label: string
  readonly #pending = new PendingRequests()
  /**
   * Keeps the unfinished line between two pieces of output.
   */
  readonly #lines = new LineReader()
  #peer: Peer | undefined
  #hasExited = false
  #isKilled = false

  constructor(server: MCPServerConfig) {
    this.#server = server
    this.#label = describe(server)
  }

  async start(): Promise<void> {
    await this.#launch()
    this.sessionInfo = await initializeWithFallback(this.#server, (params) =>
      this.call('initialize', params, startupTimeoutMs(this.#server)),
    )
    this.#post(notice('notifications/initialized'))
  }

  async #launch(): Promise<void> {
    try {
      const target = resolveSpawnTarget(this.#server)
      // The later spread wins: where both set a name, the server's own environment replaces what
      // the runner was given.
      const env = { ...(await prepareRunner(target)), ...mcpChildEnv(this.#server.env) }
      // `kill` may come during the await above, when there is no process to end. Without this
      // check one would be started after it, with nobody left to stop it.
      if (this.#isKilled) throw new Error('it was closed')
      const options = { cwd: resolveServerCwd(this.#server), env }
      this.#peer = startPeer(programPath(target.program), target.args, options)
      this.#peer.child.stdout.on('data', (piece: Buffer) => this.#read(piece))
      void this.#watch(this.#peer)
    } catch (failure) {
      throw new Error(`Failed to launch MCP server ${this.#label}: ${messageOf(failure)}`)
    }
  }

  async #watch(peer: Peer): Promise<void> {
    // Listened for before waiting on the end, as `close` could otherwise fire unnoticed.
    const closed = once(peer.child, 'close').catch(() => {})
    const end = await peer.ended
    // Set before the wait for last words, so that calls made meanwhile are turned away instead of
    // written to a dead process.
    this.#hasExited = true
    // A program that never started has no last words. For the others `close` means that the output
    // has been read to its end; the time limit covers pipes that something else holds open.
    if (!('error' in end)) await Promise.race([closed, sleep(LAST_WORDS_MS, undefined, { ref: false })])
    this.#fail(this.#reasonOf(end))
  }

  #fail(reason: Error): void {
    this.#pending.rejectAll(reason)
    if (!this.#isKilled) this.onClosed?.(reason)
  }

  #reasonOf(end: PeerEnd): McpTransportError {
    if ('error' in end)
      return new McpTransportError(
        `Failed to launch MCP server ${this.#label}: ${end.error}. Check that the command is installed and on PATH, and that its arguments are valid.`,
        { retryable: false },
      )
    const words = this.stderrTail().trim().slice(-QUOTED_STDERR)
    return new McpTransportError(
      `MCP server ${this.#label} stopped unexpectedly (exit code ${end.code ?? '?'})${words && `: ${words}`}. It will be restarted automatically; check the command/args and server stderr above if it keeps stopping.`,
      // Whoever has closed it wants no new one.
      { retryable: !this.#isKilled },
    )
  }

  async call(method: string, params: object, timeoutMs: number): Promise<unknown> {
    const stdin = this.#peer?.child.stdin
    // These two checks come before `open`, so a refused call leaves no pending request and no
    // timer behind.
    if (!this.#peer || this.#hasExited)
      throw new McpTransportError(
        `MCP server ${this.#label} is not running; it is being restarted — retry the call.`,
      )
    if (!stdin?.writable)
      throw new McpTransportError(
        `MCP server ${this.#label} has no writable stdin; the connection is being restarted.`,
      )
    const { id, answer } = this.#pending.open(timeoutMs, (late) => {
      this.#post(cancelledNotice(late, `timed out after ${timeoutMs}ms`))
      return new McpTransportError(
        `MCP ${method} timed out after ${timeoutMs}ms (${this.#label}) — the server may be slow or stuck; check its stderr.`,
      )
    })
    try {
      this.#write(request(id, method, params))
    } catch (failure) {
      // The request was not sent, so this error reaches the caller without passing through
      // `sentOnce`.
      const text = `MCP write failed for ${this.#label}: ${messageOf(failure)} — the connection is being restarted.`
      this.#pending.reject(id, new McpTransportError(text))
      return answer
    }
    try {
      return await answer
    } catch (failure) {
      throw sentOnce(method, failure)
    }
  }

  #write(message: object): void {
    // `JSON.stringify` escapes line breaks inside strings, so a message can't spill over into a
    // second line.
    this.#peer?.child.stdin.write(`${JSON.stringify(message)}\n`)
  }

  /** For what nobody waits for. */
  #post(message: object): void {
    if (this.#peer?.child.stdin.writable) this.#write(message)
  }

  #read(piece: Buffer): void {
    const conversation = {
      server: this.#server,
      pending: this.#pending,
      post: (message: object) => this.#post(message),
    }
    try {
      // One piece may finish several lines or none, and one line may hold a batch, hence the
      // flattening.
      const messages = this.#lines.read(piece).flatMap(parseMessages)
      for (const message of messages) takeMessage(message, conversation)
    } catch {
      this.#giveUp()
    }
  }

  /** Nobody can say where the next message of this stream would begin. */
  #giveUp(): void {
    // Turns bytes into megabytes for the text: 16777216 / 1024 / 1024 = 16.
    const limit = MAX_MESSAGE_BYTES / 1024 / 1024
    const reason = new McpTransportError(
      `MCP server ${this.#label} sent a message of more than ${limit} MB; the connection was closed.`,
      { retryable: false },
    )
    // No more output is parsed from here on. `#fail` has to run before `kill`, which sets the flag
    // that silences `onClosed`; when the watcher fails the client again later, nobody is told
    // twice.
    this.#peer?.child.stdout.destroy()
    this.#fail(reason)
    void this.kill()
  }

  alive(): boolean {
    return this.#peer !== undefined && !this.#hasExited && !this.#isKilled
  }

  stderrTail(): string {
    // Keys are taken out before the cut, since a key cut in half would no longer be recognised.
    return withoutOwnSecrets(this.#server, this.#peer?.complaint() ?? '').slice(-KEPT_STDERR)
  }

  async kill(): Promise<void> {
    // A second call sends no farewells again, but still waits until the process has ended.
    const isFirst = !this.#isKilled
    // Set even when there is no process yet, because `#launch` looks at it before starting one.
    this.#isKilled = true
    if (!this.#peer || this.#hasExited) return
    if (isFirst) {
      // Has to come before `end()`, after which nothing more can be written.
      for (const id of this.#pending.ids) this.#post(cancelledNotice(id, 'client shutting down'))
      this.#peer.child.stdin.end()
    }
    // A server that goes by itself ends the wait early; `endPeer` sees to the rest.
    await Promise.race([this.#peer.ended, sleep(FAREWELL_MS, undefined, { ref: false })])
    await endPeer(this.#peer)
  }
}
