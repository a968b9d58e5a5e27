/*
 * Turns a query into a fenced list of search results. Both exported functions run the same search
 * and differ in the number of results and the time limit. The pages are tried in order until one
 * gives results; a page that fails leaves a reason instead. If none succeeds, the reasons are
 * joined into the final failure, so that nobody takes it for an empty result.
 */
import { timeLimit } from '../../services/net/timeLimit.ts'
import { asString, asWholeNumber } from '../toolkit/args.ts'
import { fail, ok, type ToolArgs, type ToolContext, type ToolOutcome } from '../toolkit/context.ts'
import { readBodyCapped } from './body.ts'
import { SEARCH_PAGES } from './endpoints.ts'
import { fenceUntrusted, markWebRead } from './fence.ts'
import { classifyFetchError, explainHttpStatus } from './fetchErrors.ts'
import { httpHeaders } from './guardedFetch.ts'
import { parseDdgHtml } from './parseResults.ts'
import { WEBFETCH_OUTPUT_CAP } from './webFetch.ts'

const WEBSEARCH_RESULTS_CAP = 12
const DEFAULT_RESULTS = 6
const PAGE_CAP = 1_000_000

const HEADERS = httpHeaders('text/html,application/xhtml+xml;q=0.9,*/*;q=0.8')

const WEB_SEARCH_UNAVAILABLE =
  'Web search is currently unavailable — no results were obtained and none were fabricated. The search provider (DuckDuckGo HTML/Lite) may be blocking this machine, or DNS/network is down (all endpoints failed). Fix: use web_fetch {url:"https://…"} to read a known page, or web_download {url, dest} to save a known file directly. Retry web_search later if you need discovery.'

export const webSearch = (args: ToolArgs, ctx: ToolContext): Promise<ToolOutcome> =>
  search(args, { results: WEBSEARCH_RESULTS_CAP, timeoutMs: 15_000 }, ctx)

export function searchWeb(args: ToolArgs, ctx: ToolContext): Promise<ToolOutcome> {
  // Six results unless the caller asks otherwise, within 1 and 12.
  const results = asWholeNumber(args.max_results, DEFAULT_RESULTS, 1, WEBSEARCH_RESULTS_CAP)
  return search(args, { results, timeoutMs: 10_000 }, ctx)
}

interface SearchLimits {
  results: number
  /** For each page that is tried. */
  timeoutMs: number
}

async function search(args: ToolArgs, limits: SearchLimits, ctx: ToolContext): Promise<ToolOutcome> {
  const query = asString(args.query).trim()
  if (query === '') return fail('Missing required parameter: query')
  const reasons: string[] = []
  // One page after the other, each with its own time limit: with 15 seconds per page, two silent
  // pages take up to 30.
  for (const page of SEARCH_PAGES) {
    // The encoding keeps the query in one parameter: `a&b` becomes `a%26b`.
    const found = await searchPage(`${page}?q=${encodeURIComponent(query)}`, limits, ctx.signal)
    // A string is the reason why this page gave nothing, an array holds its results.
    if (typeof found === 'string') {
      reasons.push(found)
      continue
    }
    const text = found.join('\n\n')
    // The results are text from strangers too, so the run is told of them just as of a fetched
    // page.
    markWebRead(ctx, `search:${query}`, text)
    return ok(fenceUntrusted('SEARCH RESULTS', `duckduckgo: ${query}`, text, WEBFETCH_OUTPUT_CAP))
  }
  return fail(`${WEB_SEARCH_UNAVAILABLE}\nTechnical detail: ${reasons.join(' | ')}`)
}

const ANTI_BOT = /anomaly|captcha|unusual traffic|verify you are human|bot[ -]?check/i

/** The results of one page, or why there are none. */
async function searchPage(
  url: string,
  { results, timeoutMs }: SearchLimits,
  stop: AbortSignal,
): Promise<string[] | string> {
  let text: string
  try {
    // The signal also ends the reading of the body, not just the wait for the headers, so both
    // steps share one `try`.
    const response = await fetch(url, { headers: HEADERS, signal: timeLimit(timeoutMs, stop) })
    if (!response.ok) {
      response.body?.cancel().catch(() => {})
      return explainHttpStatus(response.status, response.statusText, url)
    }
    text = (await readBodyCapped(response, PAGE_CAP)).text
  } catch (error) {
    return classifyFetchError(error, url, timeoutMs)
  }
  // Such a page can arrive with status 200 and would otherwise be reported as a changed layout.
  // Only the first 8000 characters count, so a result further down that mentions a captcha does no
  // harm.
  if (ANTI_BOT.test(text.slice(0, 8_000)))
    return 'search provider returned an anti-bot / anomaly page instead of results'
  // An empty list must become a reason: as an array it would end the loop in `search` with no
  // results.
  const found = parseDdgHtml(text, results)
  return found.length > 0
    ? found
    : 'search provider returned no parseable results (page layout may have changed)'
}
