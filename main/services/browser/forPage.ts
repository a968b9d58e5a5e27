/*
 * Answers what the window asks about a conversation's browser pages, narrowing each untyped
 * argument before use. The reading functions look pages up in the registry without opening any,
 * and report the address, title and logs held there; closing and tab actions are passed on. A
 * session that comes out as empty text becomes the one called default.
 */
import { isRecord } from '../../../shared/base/isRecord.ts'
import { textIn } from '../../../shared/base/text.ts'
import type {
  BrowserNetworkInfo,
  BrowserState,
  BrowserTabInfo,
} from '../../../shared/workspace/agentBrowser.ts'
import { closeBrowser, openPageOf, pagesOf } from './registry.ts'
import { browserTabs } from './tabs.ts'

/* What the window asks about the agent's pages. The page sends whatever it likes. */

const sessionOf = (value: unknown): string => textIn(value) || 'default'

export function browserState(session: unknown): BrowserState {
  const sessionId = sessionOf(session)
  const { shots, active } = pagesOf(sessionId)
  const page = openPageOf({ sessionId, tabId: '' })
  const lastShot = shots.get(active)
  return {
    open: page !== undefined,
    url: page?.url ?? '',
    title: page?.title ?? '',
    ...(lastShot && { lastShot }),
  }
}

export function browserClose(session: unknown): { ok: true } {
  closeBrowser(sessionOf(session))
  return { ok: true }
}

/** The tabs whose page is there. */
export function browserTabsInfo(session: unknown): BrowserTabInfo[] {
  const sessionId = sessionOf(session)
  const { tabs, active } = pagesOf(sessionId)
  // The default page isn't in the tabs list, so its empty key goes in front. A tab closed to make
  // room is still listed but has no open page, so it drops out here.
  return ['', ...tabs].flatMap((tabId) => {
    const page = openPageOf({ sessionId, tabId })
    if (!page) return []
    return [{ id: tabId || 'default', url: page.url, title: page.title, active: tabId === active }]
  })
}

export function browserNetwork(session: unknown, options: unknown): BrowserNetworkInfo {
  const sessionId = sessionOf(session)
  const { url_contains: urlContains, limit, clear } = isRecord(options) ? options : {}
  const page = openPageOf({ sessionId, tabId: pagesOf(sessionId).active })
  // Looking on opens nothing, and closes nothing to make room.
  if (!page) return { url: 'about:blank', entries: [] }
  if (clear === true) page.logs.clearRequests()
  // Without a numeric limit the logs' own default of 80 holds; a number is kept within 1 to 300,
  // so 0 still gives up to one entry.
  const filter = { urlContains: textIn(urlContains), ...(typeof limit === 'number' && { limit }) }
  return { url: page.url, entries: page.logs.requests(filter) }
}

export function browserTabAction(
  session: unknown,
  action: unknown,
  tabId: unknown,
  url: unknown,
): Promise<string> {
  const sessionId = sessionOf(session)
  const asked = { action: textIn(action), tabId: textIn(tabId), url: textIn(url) }
  // Full access stays off here, whatever the window sends.
  return browserTabs({ sessionId, tabId: '', fullAccess: false, onTaint: () => {} }, asked)
}
