import { messageOf } from '../../../shared/base/messageOf.ts'
import { platform } from '../../platform/index.ts'
import { pageScript } from '../../platform/pageScript.ts'
import type { HiddenPage, PrintOptions } from '../../platform/types.ts'
import { keepLogs, type PageLogs } from './logs.ts'
import { explainNavError } from './navErrors.ts'
import elementsScript from './pageScripts/elements.js?raw'

const SUMMARY_MS = 4000
const MAX_PICTURE_CHARS = 5_000_000

/** Sites give a browser that calls itself headless another page, or none. */
const BROWSER_UA =
  'Mozilla/5.0 (Windows NT 10.0; Win64; x64) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/126.0.0.0 Safari/537.36'

/** How long a page may load. */
export function navTimeoutMs(): number {
  return Math.max(100, Number(process.env.VAROVA_BROWSER_NAV_TIMEOUT_MS) || 25_000)
}

/** A page that the agent works on. It opens with the first thing that is asked of it. */
export class BrowserSession {
  url = 'about:blank'
  title = ''
  lastUsed = Date.now()
  readonly logs: PageLogs = keepLogs()
  #page: Promise<HiddenPage> | undefined
  #isClosed = false

  /** Closed, crashed, or gone with its browser. Nothing brings it back. */
  get isClosed(): boolean {
    return this.#isClosed
  }

  async navigate(url: string): Promise<{ url: string; title: string; loadTimedOut: boolean }> {
    const page = await this.#opened()
    const { timedOut } = await page.navigate(url, navTimeoutMs()).catch((error) => {
      const said = messageOf(error)
      throw said.startsWith('net::') ? new Error(explainNavError(said, url)) : error
    })
    return { ...(await this.summarize()), loadTimedOut: timedOut }
  }

  /** Where it is, as far as it tells. */
  async summarize(): Promise<{ url: string; title: string }> {
    const title = await this.call<string | null>('pageTitle', [], SUMMARY_MS).catch(() => null)
    if (title !== null) this.title = title
    return { url: this.url, title: this.title }
  }

  async evaluate(expression: string, withinMs?: number): Promise<unknown> {
    return (await this.#opened()).evaluate(expression, withinMs)
  }

  /** Calls one of our own functions in the page. */
  async call<Answer>(name: string, args: readonly unknown[], withinMs?: number): Promise<Answer> {
    const call = `return ${name}(${args.map((arg) => JSON.stringify(arg)).join(', ')})`
    return (await this.evaluate(pageScript([elementsScript], call), withinMs)) as Answer
  }

  async insertText(text: string): Promise<void> {
    await (await this.#opened()).insertText(text)
  }

  /** What the page shows, as a `data:` address that fits into a request to a model. */
  async screenshot(): Promise<string> {
    const page = await this.#opened()
    const png = (await page.capture('png')).toString('base64')
    if (png.length <= MAX_PICTURE_CHARS) return `data:image/png;base64,${png}`
    const jpeg = (await page.capture('jpeg')).toString('base64')
    if (jpeg.length <= MAX_PICTURE_CHARS) return `data:image/jpeg;base64,${jpeg}`
    throw new Error(`screenshot too large even after re-encode (${Math.round(jpeg.length / 1024)}KB)`)
  }

  async print(options: PrintOptions): Promise<Buffer> {
    return (await this.#opened()).print(options)
  }

  close(): void {
    this.#isClosed = true
    void this.#page?.then(
      (page) => page.close(),
      () => {},
    )
  }

  async #opened(): Promise<HiddenPage> {
    if (this.#isClosed) throw new Error('the page is gone')
    this.#page ??= this.#open()
    return this.#page
  }

  async #open(): Promise<HiddenPage> {
    try {
      return await platform().openPage(
        { width: 1280, height: 900, userAgent: BROWSER_UA },
        {
          ...this.logs.reports,
          moved: (url) => {
            this.url = url
          },
          gone: () => {
            this.#isClosed = true
          },
        },
      )
    } catch (error) {
      this.#isClosed = true
      throw error
    }
  }
}
