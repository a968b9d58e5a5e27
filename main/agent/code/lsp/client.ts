import { once } from 'node:events'
import { fileURLToPath } from 'node:url'
import { withTimeout } from '../../../../shared/base/async.ts'
import { isRecord } from '../../../../shared/base/isRecord.ts'
import { messageOf } from '../../../../shared/base/messageOf.ts'
import { FrameReader, frame } from '../../rpc/framing.ts'
import { endPeer, type Peer, startPeer } from '../../rpc/peer.ts'
import { PendingRequests } from '../../rpc/pending.ts'
import { visible } from '../visible.ts'
import type { ServerStart } from './servers.ts'

const INITIALIZE_MS = 15_000
/** Before its first answer a server reads the project. */
const FIRST_ANSWER_MS = 30_000
const ANSWER_MS = 8000
const LAST_WORDS_MS = 2000

interface Published {
  /** The text that the server speaks of. Not every server names it. */
  version: unknown
  diagnostics: unknown[]
}

/** One language server: its process, the questions that wait for it, and what it says of documents unasked. */
export class LspClient {
  readonly #peer: Peer
  readonly #reader = new FrameReader()
  readonly #requests = new PendingRequests()
  readonly #published = new Map<string, Published>()
  readonly #listeners = new Set<() => void>()
  #alive = true
  #hasAnswered = false
  #unanswered = 0

  constructor({ program, args }: ServerStart, cwd: string, env: NodeJS.ProcessEnv) {
    this.#peer = startPeer(program, args, { cwd, env })
    this.#peer.child.stdout.on('data', (piece: Buffer) => this.#read(piece))
    void this.#peer.ended.then((end) =>
      this.#lose(new Error('error' in end ? end.error : 'language server exited')),
    )
  }

  get alive(): boolean {
    return this.#alive
  }

  /** The last line that it wrote to its standard error, for a server that was ended or has gone. */
  async lastWords(): Promise<string> {
    const { stderr } = this.#peer.child
    // They may arrive after the news of its end.
    if (!stderr.closed) await withTimeout(once(stderr, 'close'), LAST_WORDS_MS, 'LATE').catch(() => {})
    return this.#peer.complaint().trim().split('\n').at(-1) ?? ''
  }

  /** Answers with what the server can do. */
  async initialize(params: object): Promise<Record<string, unknown>> {
    const result = await this.#ask('initialize', params, INITIALIZE_MS)
    this.notify('initialized', {})
    return isRecord(result) && isRecord(result.capabilities) ? result.capabilities : {}
  }

  request(method: string, params: object): Promise<unknown> {
    return this.#ask(method, params, this.#hasAnswered ? ANSWER_MS : FIRST_ANSWER_MS)
  }

  notify(method: string, params: object): void {
    this.#write({ method, params })
  }

  /**
   * What the server publishes of this version of a document, or a later one, as soon as it does; null when it has not
   * in time. A server that names no version may mean any since `forget`.
   */
  published(path: string, version: number, timeoutMs: number): Promise<unknown[] | null> {
    return new Promise((resolve, reject) => {
      const settle = (end: () => void) => {
        clearTimeout(timer)
        this.#listeners.delete(look)
        end()
      }
      const look = () => {
        const latest = this.#published.get(documentKey(path))
        if (latest && Number(latest.version ?? version) >= version) settle(() => resolve(latest.diagnostics))
        else if (!this.#alive) settle(() => reject(new Error('language server exited')))
      }
      const timer = setTimeout(() => settle(() => resolve(null)), timeoutMs).unref()
      this.#listeners.add(look)
      look()
    })
  }

  /** What was published of a document is no longer true. */
  forget(path: string): void {
    this.#published.delete(documentKey(path))
  }

  kill(): void {
    this.#lose(new Error('language server exited'))
    void endPeer(this.#peer)
  }

  async #ask(method: string, params: object, timeoutMs: number): Promise<unknown> {
    if (!this.#alive) throw new Error('language server not running')
    const { id, answer } = this.#requests.open(timeoutMs, () => {
      this.#unanswered += 1
      // One that hangs is ended, once this question knows its own reason; the next one starts another.
      if (this.#unanswered >= (this.#hasAnswered ? 2 : 1)) queueMicrotask(() => this.kill())
      return new Error(`LSP ${method} timed out`)
    })
    this.#write({ id, method, params })
    return answer
  }

  #write(message: object): void {
    if (this.#alive) this.#peer.child.stdin.write(frame({ jsonrpc: '2.0', ...message }))
  }

  #read(piece: Buffer): void {
    if (!this.#alive) return
    try {
      for (const message of this.#reader.read(piece)) if (isRecord(message)) this.#dispatch(message)
    } catch (error) {
      this.#lose(new Error(`LSP: ${messageOf(error)}`))
      this.kill()
    }
  }

  #dispatch({ id, method, params, result, error }: Record<string, unknown>): void {
    if (typeof method === 'string') {
      if (method === 'textDocument/publishDiagnostics') this.#publish(isRecord(params) ? params : {})
      // The window is ours, and there is nobody to ask.
      else if (id !== undefined && !method.startsWith('window/')) this.#write({ id, result: null })
    } else if (typeof id === 'number') {
      const reason =
        isRecord(error) && typeof error.message === 'string' ? visible(error.message) : 'request error'
      const isKnown = error
        ? this.#requests.reject(id, new Error(`LSP: ${reason}`))
        : this.#requests.resolve(id, result)
      // The first answer is that to `initialize`, which says nothing of how long the project takes.
      if (isKnown && id > 1) [this.#hasAnswered, this.#unanswered] = [true, 0]
    }
  }

  #publish({ uri, version, diagnostics }: Record<string, unknown>): void {
    const path = typeof uri === 'string' ? localPath(uri) : null
    if (path === null) return
    this.#published.set(documentKey(path), {
      version,
      diagnostics: Array.isArray(diagnostics) ? diagnostics : [],
    })
    this.#tell()
  }

  #lose(error: Error): void {
    this.#alive = false
    this.#requests.rejectAll(error)
    this.#tell()
  }

  #tell(): void {
    for (const listener of this.#listeners) listener()
  }
}

/** The path behind an address; null when it is none of this machine. */
export function localPath(uri: string): string | null {
  try {
    return fileURLToPath(uri)
  } catch {
    return null
  }
}

/** Servers spell addresses in their own ways, and drives too. */
const documentKey = (path: string): string => (process.platform === 'win32' ? path.toLowerCase() : path)
