/*
 * Carries out the tab actions of the browser tool and answers in plain text. browserTabs looks the
 * action up in ACTIONS, and the handler reads and changes the session's record from pagesOf, its
 * tab list and the active tab, while pages are opened and closed through the registry. The default
 * tab is not in that list: callers name it "default", the record and the page keys use an empty
 * string, and pageTab translates.
 */
import { addPage, closePage, emitUi, keyText, openPageOf, type PageKey, pagesOf } from './registry.ts'

const MAX_TABS = 8

/** Who asks for pages. */
export interface BrowserContext extends PageKey {
  fullAccess: boolean
  /** Hears whenever something of a page reaches the asker. */
  onTaint(origin: string, note: string): void
}

interface TabRequest {
  action: string
  tabId?: string
  url?: string
}

/** Whether the agent may go there; null, or why not. */
export function refusedAddress(url: string, fullAccess: boolean): string | null {
  if (!URL.canParse(url)) return 'invalid URL'
  const { protocol } = new URL(url)
  if (/^https?:$/.test(protocol) || fullAccess) return null
  return `scheme ${protocol} blocked (http/https only; fullAccess unlocks others)`
}

const ACTIONS: Record<string, (ctx: BrowserContext, request: TabRequest) => string | Promise<string>> = {
  list({ sessionId }) {
    const { tabs, active } = pagesOf(sessionId)
    if (tabs.length === 0) return 'No extra tabs open (the default tab is always available).'
    const lines = tabs.map((tabId) => {
      // A tab opened without an address may have no page yet, hence the defaults.
      const { url = 'about:blank', title = '' } = openPageOf({ sessionId, tabId }) ?? {}
      return `${tabId === active ? '*' : ' '} ${tabId}  ${url}  (${title || 'untitled'})`
    })
    const first = openPageOf({ sessionId, tabId: '' })?.url ?? 'not open'
    return [`Default tab: ${first}`, ...lines].join('\n')
  },

  async new({ sessionId, fullAccess, onTaint }, { url = '' }) {
    const own = pagesOf(sessionId)
    if (own.tabs.length >= MAX_TABS) throw new Error(`tab limit reached (${MAX_TABS})`)
    // Two tabs opened in a row within one millisecond still differ, because the first has already
    // raised the count at the end.
    const tabId = `t${Date.now().toString(36).slice(-5)}${own.tabs.length}`
    own.tabs.push(tabId)
    own.active = tabId
    if (url === '') return `Opened tab ${tabId} (about:blank). Use browser_navigate with tab_id "${tabId}".`
    const refusal = refusedAddress(url, fullAccess)
    if (refusal) throw new Error(refusal)
    const key = { sessionId, tabId }
    const page = await addPage(key).navigate(url)
    onTaint(url, `browser tab: ${page.title || page.url}`)
    emitUi({ kind: 'navigated', sessionId: keyText(key), url: page.url, title: page.title })
    return `Opened tab ${tabId} at ${page.url}. Active tab is now ${tabId}.`
  },

  close({ sessionId }, { tabId }) {
    const own = pagesOf(sessionId)
    // Without a tab_id the active tab is closed. The default tab has to be named, since an empty
    // active one is refused below.
    const closed = tabId || own.active
    if (closed === '') throw new Error('no tab to close')
    if (closed !== 'default' && !own.tabs.includes(closed)) throw new Error(`unknown tab_id ${closed}`)
    closePage({ sessionId, tabId: pageTab(closed) })
    own.tabs = own.tabs.filter((tab) => tab !== closed)
    // The last tab left takes over: with a, b and c open, closing an active b selects c. With none
    // left, the default tab is active again.
    if (own.active === closed) own.active = own.tabs.at(-1) ?? ''
    return `Closed tab ${closed}. Active tab is now ${own.active || 'default'}.`
  },

  select({ sessionId }, { tabId = '' }) {
    const own = pagesOf(sessionId)
    if (tabId === '') throw new Error('tab_id required for select')
    if (tabId !== 'default' && !own.tabs.includes(tabId)) throw new Error(`unknown tab_id ${tabId}`)
    own.active = pageTab(tabId)
    return `Selected tab ${tabId}. Browser tools without tab_id now target it.`
  },
}

export const TAB_ACTIONS = Object.keys(ACTIONS)

/** The page that a tab's name means. */
export const pageTab = (tabId: string): string => (tabId === 'default' ? '' : tabId)

/** What was done, or is open, in words. Rejects with why it was not. */
export async function browserTabs(ctx: BrowserContext, request: TabRequest): Promise<string> {
  // A plain lookup would also find inherited names such as "toString" and call them.
  const act = Object.hasOwn(ACTIONS, request.action) ? ACTIONS[request.action] : undefined
  if (!act) throw new Error(`unknown action ${request.action}`)
  return act(ctx, request)
}
