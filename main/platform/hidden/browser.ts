import { messageOf } from '../../../shared/base/messageOf.ts'
import { type Browser, startBrowser } from '../chromium/process.ts'
import { prepareProfile } from '../chromium/profile.ts'
import { openHiddenPage } from './page.ts'
import type { HiddenPage, PageOptions, PageReports } from './types.ts'

/** Whoever closes a page often opens another one soon. */
const IDLE_MS = 60_000

/** Without the second switch an empty page of its own would run along. */
const WITHOUT_WINDOW = ['--headless=new', '--no-startup-window']

/** The browser of all pages that nobody sees. */
export interface HiddenBrowser {
  open(options: PageOptions, reports?: PageReports): Promise<HiddenPage>
  /** In good order, so that cookies are kept. */
  end(): Promise<void>
  kill(): void
}

/**
 * Starts with the first page and ends a minute after the last. The window's own browser can't do it: a tab there that
 * isn't seen never draws.
 */
export function hiddenBrowser(find: () => string | null, profile: () => string): HiddenBrowser {
  let browser: Browser | null = null
  /** One browser at a time can use the folder. */
  let ended: Promise<unknown> = Promise.resolve()
  let pages = 0
  let idle: NodeJS.Timeout | undefined

  async function running(): Promise<Browser> {
    if (!browser) await ended
    browser ??= start()
    return browser
  }

  function start(): Browser {
    const executable = find()
    if (!executable) throw new Error('No Chromium-type browser was found.')
    prepareProfile(profile())
    const started = startBrowser(executable, profile(), WITHOUT_WINDOW)
    ended = started.ended
    const root = started.connection.browser
    root.on('Inspector.detached', () => {
      if (browser === started) browser = null
    })
    root.tell('Browser.setDownloadBehavior', { behavior: 'deny' })
    // Nobody would ever see what a page opens, nor close it.
    root.on('Target.targetCreated', ({ targetInfo: { targetId, openerId } }) => {
      if (openerId) root.tell('Target.closeTarget', { targetId })
    })
    root.tell('Target.setDiscoverTargets', { discover: true, filter: [{ type: 'page' }] })
    return started
  }

  async function end(): Promise<void> {
    clearTimeout(idle)
    const last = browser
    browser = null
    await last?.end()
  }

  function release(): void {
    pages--
    if (pages === 0) idle = setTimeout(end, IDLE_MS).unref()
  }

  return {
    async open(options, reports = {}) {
      clearTimeout(idle)
      pages++
      let used: Browser | undefined
      let isOpen = false
      const gone = () => {
        if (!isOpen) return
        release()
        reports.gone?.()
      }
      try {
        used = await running()
        const page = await openHiddenPage(used.connection, options, { ...reports, gone })
        isOpen = true
        return page
      } catch (error) {
        release()
        if (!used || !messageOf(error).endsWith('_GONE')) throw error
        throw new Error(`The browser ended at once. ${(await used.ended).trim().slice(-300)}`)
      }
    },
    end,
    kill: () => browser?.kill(),
  }
}
