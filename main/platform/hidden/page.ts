import type { ProtocolMapping } from 'devtools-protocol/types/protocol-mapping.d.ts'
import { withTimeout } from '../../../shared/base/async.ts'
import { messageOf } from '../../../shared/base/messageOf.ts'
import type { Connection, Session } from '../chromium/cdp.ts'
import { reportTo } from './reports.ts'
import type { HiddenPage, PageOptions, PageReports } from './types.ts'

type Commands = ProtocolMapping.Commands

const COMMAND_MS = 8000
const TYPE_MS = 6000
const PICTURE_MS = 10_000
const PRINT_MS = 20_000
const WRITE_MS = 15_000
/** A page that leaves the simplest question open for so long runs in circles. */
const HUNG_MS = 5000

const DOMAINS = ['Page.enable', 'Runtime.enable', 'Log.enable', 'Network.enable', 'Inspector.enable'] as const

/** Opens an empty page in a browser without a window. */
export async function openHiddenPage(
  connection: Connection,
  { width, height, userAgent, scripts = true, stayPut = false }: PageOptions,
  reports: PageReports,
): Promise<HiddenPage> {
  const root = connection.browser
  const { targetId } = await root.send('Target.createTarget', {
    url: 'about:blank',
    // A tab behind another one would never draw.
    newWindow: true,
    width,
    height,
  })
  const { sessionId } = await root.send('Target.attachToTarget', { targetId, flatten: true })
  const session = connection.session(sessionId)
  const loads = hearLoads(session, targetId, stayPut)
  let isSent = false
  let closed = false

  reportTo(session, targetId, reports)
  answerQuestions(session)
  if (stayPut) keepAddress(session, targetId, () => isSent)
  session.on('Inspector.targetCrashed', close)
  session.on('Inspector.detached', close)

  for (const domain of DOMAINS) session.tell(domain, {})
  session.tell('Page.setLifecycleEventsEnabled', { enabled: true })
  session.tell('Emulation.setScrollbarsHidden', { hidden: true })
  if (userAgent) session.tell('Emulation.setUserAgentOverride', { userAgent })
  if (!scripts) session.tell('Emulation.setScriptExecutionDisabled', { value: true })
  await resize(width, height)

  async function command<M extends keyof Commands>(
    method: M,
    params: Commands[M]['paramsType'][0],
    withinMs = COMMAND_MS,
  ): Promise<Commands[M]['returnType']> {
    const late = `timed out after ${Math.round(withinMs / 1000)}s`
    try {
      return await withTimeout(session.send(method, ...([params] as never)), withinMs, late)
    } catch (error) {
      const said = messageOf(error)
      if (said === late) {
        await closeIfHung(method === 'Page.navigate')
        throw new Error(`CDP ${method} ${late}`)
      }
      throw new Error(`CDP ${method}: ${closed ? GONE : said}`)
    }
  }

  /** While another address is on its way, the browser hands nothing to the page. It may answer yet. */
  async function closeIfHung(hasGivenUp: boolean): Promise<void> {
    if (hasGivenUp) session.tell('Page.stopLoading')
    else if (loads.isMoving()) return
    await withTimeout(session.send('Runtime.evaluate', { expression: '0' }), HUNG_MS, 'HUNG').catch(close)
  }

  async function resize(width: number, height: number): Promise<void> {
    await command('Emulation.setDeviceMetricsOverride', {
      width,
      height,
      deviceScaleFactor: 1,
      mobile: false,
    })
  }

  function close(): void {
    if (closed) return
    closed = true
    root.tell('Target.closeTarget', { targetId })
    loads.end()
    reports.gone?.()
  }

  return {
    get closed() {
      return closed
    },
    async navigate(url, withinMs) {
      isSent = true
      const loaded = loads.next(withinMs)
      try {
        const { errorText, loaderId } = await command('Page.navigate', { url }, withinMs)
        if (errorText) {
          // The browser puts a page of its own there. A page that is left before that answers nothing any more.
          if (errorText !== 'net::ERR_ABORTED') await withTimeout(loaded, HUNG_MS, 'HUNG').catch(() => {})
          throw new Error(errorText)
        }
        // Without a new document it was a jump inside the page.
        const timedOut = loaderId !== undefined && !(await loaded)
        if (closed) throw new Error(`CDP Page.navigate: ${GONE}`)
        return { timedOut }
      } finally {
        loads.end()
      }
    },
    async write(html) {
      const loaded = loads.next(WRITE_MS, true)
      await command('Page.setDocumentContent', { frameId: targetId, html }, WRITE_MS)
      await loaded
    },
    async evaluate(expression, withinMs) {
      const options = { expression, awaitPromise: true, returnByValue: true, userGesture: true }
      const { result, exceptionDetails } = await command('Runtime.evaluate', options, withinMs)
      if (!exceptionDetails) return result.value
      const { exception, text } = exceptionDetails
      throw new Error(`page JS error: ${exception?.description || exception?.value || text || 'unknown'}`)
    },
    async insertText(text) {
      await command('Input.insertText', { text }, TYPE_MS)
    },
    resize,
    async capture(format, withinMs = PICTURE_MS) {
      const options = { format, ...(format === 'jpeg' && { quality: 55 }), captureBeyondViewport: false }
      const { data } = await command('Page.captureScreenshot', options, withinMs)
      if (!data) throw new Error('screenshot returned no data')
      return Buffer.from(data, 'base64')
    },
    async print({ background = true, landscape = false, cssPageSize = false, margins }) {
      const options = {
        printBackground: background,
        landscape,
        preferCSSPageSize: cssPageSize,
        ...A4,
        ...(margins && {
          marginTop: margins.top,
          marginBottom: margins.bottom,
          marginLeft: margins.left,
          marginRight: margins.right,
        }),
      }
      const { data } = await command('Page.printToPDF', options, PRINT_MS)
      if (!data)
        throw new Error('Page.printToPDF returned no data (some pages — e.g. chrome:// — refuse printing).')
      return Buffer.from(data, 'base64')
    },
    close,
  }
}

const GONE = 'the page is gone'
const A4 = { paperWidth: 8.27, paperHeight: 11.69 }

/** Tells when the document that was asked for is there. Frames, and the document before it, have loads of their own. */
function hearLoads(session: Session, mainFrame: string, stayPut: boolean) {
  let current = ''
  let old = ''
  let moving = false
  let end = (_hasLoaded = false) => {}
  session.on('Page.lifecycleEvent', ({ name, frameId, loaderId }) => {
    if (frameId !== mainFrame) return
    if (name === 'init') current = loaderId
    if (name === 'load' && loaderId !== old) end(true)
  })
  session.on('Page.frameStartedNavigating', ({ frameId, navigationType }) => {
    if (frameId === mainFrame) moving = !/sameDocument$/i.test(navigationType)
  })
  session.on('Page.frameNavigated', ({ frame }) => {
    if (frame.id === mainFrame) moving = false
  })
  session.on('Page.frameStoppedLoading', ({ frameId }) => {
    if (frameId !== mainFrame) return
    moving = false
    // A document that tries to leave before it has loaded never tells of its load.
    if (stayPut && current !== old) end(true)
  })
  return {
    /** False when it takes longer. With `sameDocument` its content is replaced, which counts as a load. */
    next(withinMs: number, sameDocument = false): Promise<boolean> {
      end()
      old = sameDocument ? '' : current
      return new Promise((resolve) => {
        const timer = setTimeout(() => resolve(false), withinMs)
        end = (hasLoaded = false) => {
          clearTimeout(timer)
          resolve(hasLoaded)
        }
      })
    },
    /** Nobody waits any longer. */
    end: () => end(),
    /** Whether the page is being left for another. */
    isMoving: () => moving,
  }
}

/** One `alert` would hold up everything behind it. Nobody is there to answer a question, so the answer is no. */
function answerQuestions(session: Session): void {
  session.on('Page.javascriptDialogOpening', ({ type }) =>
    session.tell('Page.handleJavaScriptDialog', { accept: type === 'alert' || type === 'beforeunload' }),
  )
}

/** Lets through what was asked for first, with its redirects, and nothing that the page wants instead. */
function keepAddress(session: Session, mainFrame: string, isSent: () => boolean): void {
  let allowed: string | undefined
  session.on('Fetch.requestPaused', ({ requestId, frameId, networkId }) => {
    if (frameId === mainFrame && isSent()) allowed ??= networkId
    if (frameId === mainFrame && networkId !== allowed)
      session.tell('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
    else session.tell('Fetch.continueRequest', { requestId })
  })
  session.tell('Fetch.enable', { patterns: [{ urlPattern: '*', resourceType: 'Document' }] })
}
