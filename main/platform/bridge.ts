import { messageOf } from '../../shared/base/messageOf.ts'
import type { Session } from './chromium/cdp.ts'
import { FRAME_CHANNELS } from './frame/previewFrame.ts'
import { toProgram } from './origin.ts'
import bridgeScript from './page/bridge.js?raw'
import keysScript from './page/keys.js?raw'
import previewFrameScript from './page/previewFrame.js?raw'
import { pageScript } from './pageScript.ts'
import type { RequestHandler, Sender, WindowOptions } from './types.ts'

/** What the page's script reports besides requests. */
export interface PageNotes {
  menu(key: string): void
  /** Something would have opened another window. */
  open(url: string): void
  resize(): void
  focus(has: boolean): void
  failed(error: string): void
}

export interface BridgeTransport {
  /** From now on every new document gets the bridge. */
  prepared: Promise<unknown>
  push(channel: string, payload: unknown): void
}

/** A document of the window's top frame. It ends with the next one, and answers to it end there too. */
interface Document {
  context: number
  /** The page's function that takes what is sent to it; null until it has been fetched. */
  receiver: string | null
  outbox: string[]
}

const BINDING = '__varova'
/** Answered here: only the browser knows where a file of the page lies. */
const FILE_PATH = 'plm:file:path'

/** Carries requests and pushes between the page and the handlers. */
export function openBridge(
  session: Session,
  mainFrame: string,
  { bridge, accelerators }: WindowOptions,
  handlers: Pick<ReadonlyMap<string, RequestHandler>, 'get'>,
  notes: PageNotes,
  pageLeft: () => void,
): BridgeTransport {
  let current: Document | null = null
  let url = ''

  session.on('Page.frameNavigated', ({ frame }) => {
    if (frame.id === mainFrame) url = toProgram(frame.url)
  })
  session.on('Runtime.executionContextCreated', ({ context: { id, auxData } }) => {
    if (auxData.frameId !== mainFrame || !auxData.isDefault) return
    leave()
    current = { context: id, receiver: null, outbox: [] }
  })
  session.on('Runtime.executionContextDestroyed', ({ executionContextId }) => {
    if (executionContextId === current?.context) leave()
  })
  session.on('Inspector.targetCrashed', leave)
  session.on('Runtime.bindingCalled', ({ name, payload, executionContextId }) => {
    // Frames of the same process get the binding too. Only the page itself is heard.
    if (name !== BINDING || !current || executionContextId !== current.context) return
    const [target, ...rest] = JSON.parse(payload) as [number | string, ...unknown[]]
    if (typeof target === 'number') void answer(current, target, String(rest[0]), rest.slice(1))
    else if (target === 'ready') void fetchReceiver(current)
    else notes[target as keyof PageNotes]?.(rest[0] as never)
  })

  const options = {
    binding: BINDING,
    ...bridge,
    filePathChannel: FILE_PATH,
    accelerators: Object.keys(accelerators),
  }
  const source = pageScript(
    [keysScript, bridgeScript, previewFrameScript],
    `const transport = installBridge(${JSON.stringify(options)})
    if (transport) definePreviewFrame(transport, ${JSON.stringify(FRAME_CHANNELS)})`,
  )
  session.tell('Runtime.addBinding', { name: BINDING })
  const prepared = session.send('Page.addScriptToEvaluateOnNewDocument', { source }).catch(() => {})

  function leave(): void {
    const hadBridge = current?.receiver
    current = null
    if (hadBridge) pageLeft()
  }

  async function answer(from: Document, id: number, channel: string, args: unknown[]): Promise<void> {
    try {
      const handler =
        channel === FILE_PATH ? (_: Sender, file: unknown) => pathOf(from, file) : handlers.get(channel)
      if (!handler) throw new Error(`No handler is registered for '${channel}'`)
      const value = await handler({ url, topFrame: true }, ...args)
      post(from, JSON.stringify(value === undefined ? [id, true] : [id, true, value]))
    } catch (error) {
      post(from, JSON.stringify([id, false, messageOf(error)]))
    }
  }

  /** Empty for a file that the page has made itself. */
  async function pathOf({ receiver }: Document, number: unknown): Promise<string> {
    const { result } = await session.send('Runtime.callFunctionOn', {
      ...(receiver && { objectId: receiver }),
      functionDeclaration: 'function (number) { return this.file(number) }',
      arguments: [{ value: number }],
    })
    const { objectId = '' } = result
    try {
      return (await session.send('DOM.getFileInfo', { objectId })).path
    } finally {
      session.tell('Runtime.releaseObject', { objectId })
    }
  }

  async function fetchReceiver(page: Document): Promise<void> {
    try {
      const taken = await session.send('Runtime.evaluate', { expression: BINDING, contextId: page.context })
      page.receiver = taken.result.objectId ?? null
      flush(page)
    } catch {
      // The page has been left again.
    }
  }

  /** What is sent within one turn of the event loop goes out together, in its order. */
  function post(page: Document, text: string): void {
    page.outbox.push(text)
    if (page.outbox.length === 1) setImmediate(flush, page)
  }

  function flush(page: Document): void {
    if (!page.receiver || page.outbox.length === 0) return
    session.tell('Runtime.callFunctionOn', {
      objectId: page.receiver,
      functionDeclaration: 'function (text) { this(text) }',
      arguments: [{ value: `[${page.outbox.join(',')}]` }],
    })
    page.outbox = []
  }

  return {
    prepared,
    push(channel, payload) {
      if (current) post(current, JSON.stringify([channel, payload]))
    },
  }
}
