import { oneLine } from '../../../shared/base/text.ts'
import { SEARCH_PAGES } from './endpoints.ts'

interface Anchor {
  href: string
  inner: string
  start: number
  end: number
}

const SNIPPET_WINDOW = 2_000
const LAST_SNIPPET_WINDOW = 1_500
const SNIPPET_CHARS = 240

/** The results of a search page, each as the lines that a model reads. */
export function parseDdgHtml(page: string, cap: number): string[] {
  const anchors = titleAnchors(page)
  const results = new Map<string, string>()
  for (const [index, { href, inner, end }] of anchors.entries()) {
    if (results.size >= cap) break
    const url = targetOf(href)
    if (!/^https?:\/\//i.test(url) || results.has(url)) continue
    const next = anchors[index + 1]?.start
    const window = next === undefined ? end + LAST_SNIPPET_WINDOW : Math.min(next, end + SNIPPET_WINDOW)
    const snippet = snippetIn(page.slice(end, window))
    results.set(url, [`${results.size + 1}. ${plain(inner)}`, url, snippet].filter(Boolean).join('\n   '))
  }
  return [...results.values()]
}

/**
 * Whoever stands between here and the search engine may answer with anything. So each step goes forward through the
 * page once, and attributes are looked for inside one tag alone: a single pattern for it all can take minutes.
 */
function titleAnchors(page: string): Anchor[] {
  const anchors: Anchor[] = []
  const closing = /<\/a>/gi
  // Behind the last bracket no tag ends, and a search for one would begin again at every "<a".
  const tags = page.slice(0, page.lastIndexOf('>') + 1).matchAll(/<a\s[^>]*>/gi)
  for (const { 0: tag, index } of tags) {
    // Inside the anchor before it.
    if (index < closing.lastIndex) continue
    const href = titleHref(tag)
    if (href === null) continue
    const inside = index + tag.length
    closing.lastIndex = inside
    const close = closing.exec(page)
    if (!close) break
    anchors.push({ href, inner: page.slice(inside, close.index), start: index, end: closing.lastIndex })
  }
  return anchors
}

/** The address of an anchor that is a result's title. */
const titleHref = (tag: string): string | null =>
  /result__a|result-link/i.test(attribute(tag, 'class') ?? '') ? attribute(tag, 'href') : null

const attribute = (tag: string, name: 'class' | 'href'): string | null =>
  new RegExp(`\\s${name}=(["'])(.*?)\\1`, 'is').exec(tag)?.[2] ?? null

/** The page itself, where the address leads through the search engine. */
function targetOf(href: string): string {
  const plainHref = href.replaceAll('&amp;', '&')
  const url = /^\/(?!\/)/.test(plainHref)
    ? new URL(SEARCH_PAGES[1]).origin + plainHref
    : plainHref.replace(/^\/\//, 'https://')
  const target = /uddg=([^&]*)/.exec(url)?.[1]
  if (target === undefined) return url
  try {
    return decodeURIComponent(target)
  } catch {
    return url
  }
}

function snippetIn(window: string): string {
  for (const { 0: tag, index } of window.matchAll(/<\w[^>]*>/g)) {
    if (!/result(?:__|-)snippet/i.test(attribute(tag, 'class') ?? '')) continue
    const [text = '', ...behind] = window.slice(index + tag.length).split('</')
    return behind.length > 0 ? plain(text).slice(0, SNIPPET_CHARS) : ''
  }
  return ''
}

const plain = (html: string): string => oneLine(html.replace(/<[^<>]*>/g, ''))
