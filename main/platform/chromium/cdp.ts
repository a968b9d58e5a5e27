import type { Readable, Writable } from 'node:stream'
import type { ProtocolMapping } from 'devtools-protocol/types/protocol-mapping.d.ts'

type Commands = ProtocolMapping.Commands
type Events = ProtocolMapping.Events

/** One page, or with no id the browser itself, as the DevTools protocol speaks to it. */
export interface Session {
  send<M extends keyof Commands>(
    method: M,
    ...params: Commands[M]['paramsType']
  ): Promise<Commands[M]['returnType']>
  /** For commands whose failure can only mean that the page is gone. */
  tell<M extends keyof Commands>(method: M, ...params: Commands[M]['paramsType']): void
  /** A page hears "Inspector.detached" when it ends, however that came. */
  on<E extends keyof Events>(event: E, listener: (...params: Events[E]) => void): void
}

export interface Connection {
  browser: Session
  session(id: string): Session
}

interface Message {
  id?: number
  method?: string
  params?: unknown
  result?: unknown
  error?: { message: string }
  sessionId?: string
}

interface Waiting {
  sessionId: string | undefined
  resolve(result: never): void
  reject(error: Error): void
}

/** Speaks the DevTools protocol over a pair of streams: JSON, each message ended by a zero byte. */
export function connect(toBrowser: Writable, fromBrowser: Readable): Connection {
  const waiting = new Map<number, Waiting>()
  const listeners = new Map<string, ((...params: never) => void)[]>()
  let lastId = 0
  let open = true

  function session(sessionId?: string): Session {
    const send: Session['send'] = (method, ...[params]) =>
      new Promise((resolve, reject) => {
        if (!open) return reject(new Error('BROWSER_GONE'))
        const id = ++lastId
        waiting.set(id, { sessionId, resolve, reject })
        toBrowser.write(`${JSON.stringify({ id, method, params, sessionId })}\0`)
      })
    return {
      send,
      tell: (method, ...params) => void send(method, ...params).catch(() => {}),
      on(event, listener) {
        const key = `${sessionId ?? ''} ${event}`
        listeners.set(key, [...(listeners.get(key) ?? []), listener])
      },
    }
  }

  function receive({ id, method, params, result, error, sessionId }: Message): void {
    if (id === undefined) {
      if (method === 'Target.detachedFromTarget') detach((params as { sessionId: string }).sessionId)
      for (const listener of listeners.get(`${sessionId ?? ''} ${method}`) ?? [])
        listener(...([params] as never))
      return
    }
    const call = waiting.get(id)
    waiting.delete(id)
    if (error) call?.reject(new Error(error.message))
    else call?.resolve(result as never)
  }

  /** What a page was still asked gets no answer from the browser once it has gone. */
  function detach(gone: string): void {
    for (const [id, { sessionId, reject }] of waiting) {
      if (sessionId !== gone) continue
      waiting.delete(id)
      reject(new Error('PAGE_GONE'))
    }
    const last = listeners.get(`${gone} Inspector.detached`) ?? []
    for (const key of listeners.keys()) if (key.startsWith(`${gone} `)) listeners.delete(key)
    for (const listener of last) listener(...([{ reason: 'PAGE_GONE' }] as never))
  }

  function close(): void {
    open = false
    for (const { reject } of waiting.values()) reject(new Error('BROWSER_GONE'))
    waiting.clear()
    for (const key of [...listeners.keys()])
      if (key.endsWith(' Inspector.detached')) detach(key.split(' ')[0] ?? '')
  }

  readMessages(fromBrowser, (text) => receive(JSON.parse(text) as Message))
  fromBrowser.on('close', close)
  fromBrowser.on('error', close)
  toBrowser.on('error', close)
  return { browser: session(), session }
}

/** Every chunk is searched once: a picture of 30 MB comes in hundreds of them. */
function readMessages(stream: Readable, receive: (text: string) => void): void {
  let parts: Buffer[] = []
  stream.on('data', (chunk: Buffer) => {
    let start = 0
    for (let end = chunk.indexOf(0); end >= 0; end = chunk.indexOf(0, start)) {
      const text = Buffer.concat([...parts, chunk.subarray(start, end)]).toString()
      parts = []
      start = end + 1
      receive(text)
    }
    if (start < chunk.length) parts.push(chunk.subarray(start))
  })
}
