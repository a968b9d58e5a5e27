import { PUSHES } from '../../../shared/bridge/pushes.ts'
import type { BrowserEvent } from '../../../shared/workspace/agentBrowser.ts'
import { platform } from '../../platform/index.ts'
import { perSession } from '../perSession.ts'
import { BrowserSession } from './session.ts'

const MAX_WINDOWS = 4

/** The pages of a conversation. The default page stands under the empty text, every other under its tab. */
interface OpenPages {
  pages: Map<string, BrowserSession>
  /** The last picture of each. */
  shots: Map<string, string>
  /** The further tabs, in the order in which they were opened. One that was closed for want of room stays. */
  tabs: string[]
  /** The tab that is meant without a word; empty for the default page. */
  active: string
}

/** A page of a conversation. */
export interface PageKey {
  sessionId: string
  /** Empty for the default page. */
  tabId: string
}

const conversations = perSession<OpenPages>(({ pages }) => {
  for (const page of pages.values()) page.close()
})

/** What a conversation has open. */
export function pagesOf(sessionId: string): OpenPages {
  const known = conversations.get(sessionId)
  if (known) return known
  const fresh: OpenPages = { pages: new Map(), shots: new Map(), tabs: [], active: '' }
  conversations.set(sessionId, fresh)
  return fresh
}

/** A page that is open, and no new one. */
export function openPageOf({ sessionId, tabId }: PageKey): BrowserSession | undefined {
  const page = conversations.get(sessionId)?.pages.get(tabId)
  return page?.isClosed ? undefined : page
}

/** The page, or an empty one in its place. The one that has not been used for longest makes room. */
export function sessionFor(key: PageKey): BrowserSession {
  const known = openPageOf(key)
  if (known) {
    known.lastUsed = Date.now()
    return known
  }
  const open = [...conversations].flatMap(([sessionId, { pages }]) =>
    [...pages].filter(([, page]) => !page.isClosed).map(([tabId, page]) => ({ sessionId, tabId, page })),
  )
  const [oldest] = open.toSorted((a, b) => a.page.lastUsed - b.page.lastUsed)
  if (oldest && open.length >= MAX_WINDOWS) {
    if (oldest.tabId === '') closeBrowser(oldest.sessionId)
    else closePage(oldest)
  }
  return addPage(key)
}

/** A page whatever others are open. */
export function addPage({ sessionId, tabId }: PageKey): BrowserSession {
  const page = new BrowserSession()
  pagesOf(sessionId).pages.set(tabId, page)
  return page
}

/** Ends everything that the conversation has open. */
export function closeBrowser(sessionId: string): void {
  const known = conversations.get(sessionId)
  if (!known) return
  conversations.delete(sessionId)
  for (const page of known.pages.values()) page.close()
  const page = known.pages.get('')
  if (page) emitUi({ kind: 'closed', sessionId, url: page.url, title: page.title })
}

/** Ends one page, and tells of it. Its tab stays in the list. */
export function closePage({ sessionId, tabId }: PageKey): void {
  const { pages, shots } = pagesOf(sessionId)
  const page = pages.get(tabId)
  page?.close()
  pages.delete(tabId)
  shots.delete(tabId)
  const { url = '', title = '' } = page ?? {}
  emitUi({ kind: 'closed', sessionId: keyText({ sessionId, tabId }), url, title })
}

/** The name of a page in what the window is told. */
export const keyText = ({ sessionId, tabId }: PageKey): string =>
  tabId ? `${sessionId}::tab::${tabId}` : sessionId

export const emitUi = (event: BrowserEvent): void => platform().send(PUSHES.onBrowserEvent, event)
