/*
 * Speaks the Debug Adapter Protocol with an adapter over a local TCP socket. A request goes out
 * under a number, and the response that names this number settles its promise; events go to the
 * listeners of their name, and requests from the adapter are answered at once. `connect` has to
 * succeed before a request, but listeners may be added earlier.
 */
import { connect, type Socket } from 'node:net'
import type { DebugProtocol } from '@vscode/debugprotocol'
import { isRecord } from '../../../../shared/base/isRecord.ts'
import { messageOf } from '../../../../shared/base/messageOf.ts'
import { logLine } from '../../../services/log/log.ts'
import { FrameReader, frame } from '../../rpc/framing.ts'
import { PendingRequests } from '../../rpc/pending.ts'

const DAP_TIMEOUT_MS = 15_000
const CONNECT_MS = 10_000

/** An event of the adapter; "__disconnected" when the connection has ended, which every listener hears. */
export type DapEvent = Pick<DebugProtocol.Event, 'event' | 'body'>

/** A connection with one debug adapter on this machine. It knows nothing of programs and breakpoints. */
export class DapClient {
  #socket: Socket | null = null
  readonly #requests = new PendingRequests()
  readonly #listeners = new Map<string, ((event: DapEvent) => void)[]>()

  /** May be tried again until it succeeds. */
  connect(port: number, timeoutMs = CONNECT_MS): Promise<void> {
    return new Promise((resolve, reject) => {
      const socket = connect(port, '127.0.0.1')
      const reader = new FrameReader()
      // Destroying the socket with an error raises its `error` event, and that is what rejects the
      // promise.
      const late = () => socket.destroy(new Error(`DAP connect timeout on 127.0.0.1:${port}`))
      const timer = setTimeout(late, timeoutMs)
      socket.on('connect', () => {
        clearTimeout(timer)
        // The socket is kept, and its close listened to, only once it is connected. A failed
        // attempt thus leaves the client as it was and tells no listener of a disconnection.
        this.#socket = socket
        socket.on('close', () => this.#closed())
        resolve()
      })
      // After the connection the rejection has no effect, but without this handler a later socket
      // error would be thrown as uncaught.
      socket.on('error', (error) => {
        clearTimeout(timer)
        reject(error)
      })
      socket.on('data', (chunk) => this.#read(reader, chunk))
    })
  }

  on(event: string, listener: (event: DapEvent) => void): void {
    // A new array is stored each time, so a listener that adds another does not lengthen the round
    // in progress.
    this.#listeners.set(event, [...(this.#listeners.get(event) ?? []), listener])
  }

  /** The body of the answer. Fails with the adapter's own words. */
  async request<Body = unknown>(
    command: string,
    args: object = {},
    timeoutMs = DAP_TIMEOUT_MS,
  ): Promise<Partial<Body>> {
    if (!this.#socket) throw new Error('DAP client not connected')
    const late = `DAP ${command} timed out after ${timeoutMs}ms`
    const { id, answer } = this.#requests.open<DebugProtocol.Response>(timeoutMs, late)
    this.#socket.write(frame({ seq: id, type: 'request', command, arguments: args }))
    const { success, message, body } = await answer
    // Only an explicit `false` counts as a refusal.
    if (success === false) throw new Error(`DAP ${command}: ${message || 'failed'}`)
    return isRecord(body) ? (body as Partial<Body>) : {}
  }

  destroy(): void {
    // Later requests fail at once, while those still open are rejected when the socket's close
    // event arrives.
    this.#socket?.destroy()
    this.#socket = null
  }

  #read(reader: FrameReader, chunk: Buffer): void {
    // Listeners run inside this block too, so one that throws ends the connection just as an
    // unreadable message does.
    try {
      for (const message of reader.read(chunk)) if (isRecord(message)) this.#take(message)
    } catch (error) {
      logLine('warn', 'debug', `the debug adapter was cut off: ${messageOf(error)}`)
      this.destroy()
    }
  }

  #take(message: Record<string, unknown>): void {
    const { type, event, seq, request_seq, command } = message
    if (type === 'response' && typeof request_seq === 'number') this.#requests.resolve(request_seq, message)
    else if (type === 'event' && typeof event === 'string') this.#tell(event, { event, body: message.body })
    else if (type === 'request' && typeof seq === 'number') {
      // Adapters wait for the answer, and need no more than one.
      const body = command === 'runInTerminal' ? { processId: process.pid } : {}
      const reply = { type: 'response', request_seq: seq, command, success: true, body }
      this.#socket?.write(frame({ seq: this.#requests.next(), ...reply }))
    }
  }

  #tell(event: string, message: DapEvent): void {
    for (const listener of this.#listeners.get(event) ?? []) listener(message)
  }

  #closed(): void {
    // Cleared first, so that a listener which sends a request on hearing of the end gets a plain
    // error.
    this.#socket = null
    this.#requests.rejectAll(new Error('DAP connection closed'))
    for (const event of this.#listeners.keys()) this.#tell(event, { event: '__disconnected' })
  }
}
