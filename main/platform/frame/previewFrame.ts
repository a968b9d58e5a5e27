import { connect as connectSocket } from 'node:net'
import { withTimeout } from '../../../shared/base/async.ts'
import type { Connection, Session } from '../chromium/cdp.ts'
import { hearConsole } from '../chromium/console.ts'
import { errorCodeOf } from '../chromium/netCodes.ts'
import { isPageAddress } from '../origin.ts'
import frameKeysScript from '../page/frameKeys.js?raw'
import keysScript from '../page/keys.js?raw'
import { pageScript } from '../pageScript.ts'
import type { Log, Sender } from '../types.ts'
import { readDocuments } from './documents.ts'

/** What the page's elements ask for, and what they are told. No member of the bridge leads there. */
export const FRAME_CHANNELS = { asked: 'plm:frame:asked', told: 'plm:frame:told' }

/** A world of our own in the page that is shown. */
const WORLD = 'varova'
const BINDING = 'varovaKey'
const LOOK_MS = 500

/** What the browser knows of one `<preview-frame>`. */
interface Preview {
  /** Null until its first page has come. */
  session: Session | null
  /** What it shows, or was to show. */
  address: string
  hasFailed: boolean
}

export interface FrameHost {
  connection: Connection
  /** The window's page. */
  session: Session
  mainFrame: string
  /** Keys of the window's menu. */
  accelerators: readonly string[]
  tell(message: unknown): void
  log: Log
}

/** Looks after the pages that the window shows of others. Returns what answers their elements. */
export function previewFrames({ connection, session, mainFrame, accelerators, tell, log }: FrameHost) {
  const previews = new Map<number, Preview>()

  const keys = pageScript(
    [keysScript, frameKeysScript],
    `handOnKeys(${JSON.stringify({ binding: BINDING, accelerators })})`,
  )

  session.on('Target.attachedToTarget', async ({ sessionId, targetInfo: { targetId } }) => {
    const id = await find(targetId)
    const preview = id === null ? undefined : previews.get(id)
    if (id !== null && preview) join(id, preview, connection.session(sessionId), targetId)
  })
  session.tell('Target.setAutoAttach', { autoAttach: true, ...FRAMES_ALONE })
  readDocuments(connection.browser, mainFrame, {
    find,
    failed(id, url, text) {
      const preview = previews.get(id)
      if (!preview) return
      Object.assign(preview, { address: url, hasFailed: true })
      tell([id, 'failed', { code: errorCodeOf(text), text, mainFrame: true }])
    },
  })

  /** The number of the element that holds a frame. */
  async function find(frameId: string): Promise<number | null> {
    try {
      const { backendNodeId } = await session.send('DOM.getFrameOwner', { frameId })
      const { attributes = [] } = (await session.send('DOM.describeNode', { backendNodeId })).node
      const at = attributes.indexOf('data-preview')
      return at < 0 ? null : Number(attributes[at + 1])
    } catch {
      // A frame inside of another page.
      return null
    }
  }

  function join(id: number, preview: Preview, inner: Session, frame: string): void {
    preview.session = inner
    inner.on('Inspector.detached', () => {
      if (preview.session === inner) preview.session = null
    })
    inner.on('Page.frameStartedLoading', ({ frameId }) => {
      if (frameId === frame) tell([id, 'loading'])
    })
    inner.on('Page.frameStoppedLoading', ({ frameId }) => {
      if (frameId === frame) tell([id, 'stopped'])
    })
    // Told again for a document that was there before anybody listened.
    inner.on('Page.lifecycleEvent', ({ frameId, name }) => {
      if (frameId !== frame) return
      if (name === 'DOMContentLoaded') tell([id, 'ready'])
      if (name === 'load') tell([id, 'stopped'])
    })
    inner.on('Page.frameNavigated', ({ frame: { id: frameId, url, urlFragment = '', unreachableUrl } }) => {
      if (frameId === frame && !unreachableUrl)
        Object.assign(preview, { address: url + urlFragment, hasFailed: false })
    })
    inner.on('Page.navigatedWithinDocument', ({ frameId, url }) => {
      if (frameId === frame) preview.address = url
    })
    hearConsole(inner, ({ level, text }) => tell([id, 'console', { level, text }]))
    inner.tell('Log.enable')
    hearKeys(inner, (key) => tell(key === 'reload' ? [id, 'reload'] : [id, 'key', JSON.parse(key)]))
  }

  /** Also in the frames of the page that come from elsewhere: they have a process of their own, too. */
  function hearKeys(inner: Session, hear: (key: string) => void): void {
    inner.on('Runtime.bindingCalled', ({ name, payload }) => {
      if (name === BINDING) hear(payload)
    })
    inner.on('Target.attachedToTarget', ({ sessionId }) => hearKeys(connection.session(sessionId), hear))
    inner.tell('Page.enable')
    inner.tell('Runtime.enable')
    inner.tell('Page.setLifecycleEventsEnabled', { enabled: true })
    inner.tell('Runtime.addBinding', { name: BINDING, executionContextName: WORLD })
    inner.tell('Page.addScriptToEvaluateOnNewDocument', {
      source: keys,
      worldName: WORLD,
      runImmediately: true,
    })
    inner.tell('Target.setAutoAttach', { autoAttach: true, ...FRAMES_ALONE })
  }

  /** The address that its element has to load anew, when the page can't do it by itself. */
  async function reload({ session, address, hasFailed }: Preview): Promise<string | null> {
    if (!session || hasFailed) return address
    void wake(session)
    await session.send('Runtime.evaluate', { expression: 'location.reload()' })
    return null
  }

  /** Where the frame is to go; null for an address that has no business there. */
  async function open(id: number, url: string, isFirst: boolean): Promise<string | null> {
    if (!isAllowed(url, isFirst)) {
      log('warn', 'security', `blocked a preview of ${url.slice(0, 120)}`)
      return null
    }
    const address = await withCookies(new URL(url))
    const old = isFirst ? null : previews.get(id)
    // The next page may get the same process.
    if (old?.session) void wake(old.session)
    previews.set(id, { session: old?.session ?? null, address, hasFailed: false })
    return address
  }

  const answers = {
    open: (id: number, url: unknown, isFirst: unknown) => open(id, String(url), isFirst !== false),
    async reload(id: number) {
      const preview = previews.get(id)
      return preview ? reload(preview) : null
    },
    address: (id: number) => previews.get(id)?.address ?? '',
    async bodyLength(id: number) {
      const expression = 'document.body ? document.body.innerHTML.length : -1'
      const answer = await previews.get(id)?.session?.send('Runtime.evaluate', { expression })
      return answer?.result.value ?? -1
    },
  }
  return (_sender: Sender, id: unknown, question: unknown, ...args: unknown[]) =>
    answers[question as keyof typeof answers](Number(id), args[0], args[1])
}

/** Cuts an endless loop off: until then the page could neither be loaded again nor left. */
async function wake(page: Session): Promise<void> {
  const answer = page.send('Runtime.evaluate', { expression: '0' })
  await withTimeout(answer, LOOK_MS, 'HANGS').catch(() => page.tell('Runtime.terminateExecution'))
}

/** With `waitForDebuggerOnStart` every worker of the page would stand still for good, whatever the filter says. */
const FRAMES_ALONE = { waitForDebuggerOnStart: false, flatten: true, filter: [{ type: 'iframe' }] }

/** A preview begins with a server of this machine, or with a page that nobody on the way can change. */
function isAllowed(url: string, isFirst: boolean): boolean {
  if (!URL.canParse(url) || isPageAddress(url)) return false
  const { protocol, hostname } = new URL(url)
  return protocol === 'https:' || (protocol === 'http:' && (!isFirst || LOCAL.includes(hostname)))
}
const LOCAL = ['127.0.0.1', 'localhost']

/** The browser keeps the cookies of a frame only where it shares the host of the window's page. */
async function withCookies(url: URL): Promise<string> {
  if (url.protocol === 'http:' && url.hostname === 'localhost' && (await isListening(Number(url.port || 80))))
    url.hostname = '127.0.0.1'
  return url.href
}

function isListening(port: number): Promise<boolean> {
  return new Promise((resolve) => {
    const socket = connectSocket({ port, host: '127.0.0.1', timeout: LOOK_MS })
    const end = (answer: boolean) => {
      socket.destroy()
      resolve(answer)
    }
    socket.on('connect', () => end(true))
    socket.on('error', () => end(false))
    socket.on('timeout', () => end(false))
  })
}
