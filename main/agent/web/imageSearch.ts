/*
 * Asks the Openverse API for pictures that match a query and turns its JSON into a numbered list
 * for the model. The request goes through guardedFetch, the answer is parsed into records, and
 * each record becomes a short block of lines. The finished list is recorded with markWebRead and
 * returned inside a fence, since its titles and names come from the web.
 */
import { isRecord } from '../../../shared/base/isRecord.ts'
import { messageOf } from '../../../shared/base/messageOf.ts'
import { asString, asWholeNumber } from '../toolkit/args.ts'
import { fail, ok, type ToolArgs, type ToolContext, type ToolOutcome } from '../toolkit/context.ts'
import { readBodyCapped } from './body.ts'
import { IMAGE_LIBRARY } from './endpoints.ts'
import { fenceUntrusted, markWebRead } from './fence.ts'
import { guardedFetch } from './guardedFetch.ts'

const IMAGE_SEARCH_MAX_RESULTS = 8
const IMAGE_SEARCH_TIMEOUT_MS = 12_000
const IMAGE_SEARCH_OUTPUT_CAP = 8_000
/**
 * Far above the output cap, because the JSON must arrive whole: a document cut short does not
 * parse and ends as the non-JSON failure below.
 */
const ANSWER_CAP = 1_000_000

const HEADERS = { 'user-agent': 'Mozilla/5.0 (X11; Linux x86_64) VAVEDI/11.11', accept: 'application/json' }

/** Finds pictures that may be used, with their licences. */
export async function imageSearch(args: ToolArgs, ctx: ToolContext): Promise<ToolOutcome> {
  const query = asString(args.query).trim()
  if (query === '') return fail('Missing required parameter: query')
  const count = asWholeNumber(args.max_results, IMAGE_SEARCH_MAX_RESULTS, 1, IMAGE_SEARCH_MAX_RESULTS)
  // An empty variable also falls back to the usual address. Slashes at the end go, so that the
  // path added next does not begin with a double one.
  const base = (process.env.VAVEDI_OPENVERSE_BASE || IMAGE_LIBRARY.api).replace(/\/+$/, '')
  const url = `${base}/v1/images/?q=${encodeURIComponent(query)}&page_size=${count}&mature=false`

  const fetched = await guardedFetch(url, { headers: HEADERS }, { timeoutMs: IMAGE_SEARCH_TIMEOUT_MS }, ctx)
  if (!fetched.ok)
    return fail(
      `image_search failed (network): ${fetched.error}\nThe Openverse API (${IMAGE_LIBRARY.api}) was unreachable — offline, DNS failure or a blocking proxy. Alternatives: image_generate (synthesize locally) or web_search for a direct asset URL.`,
    )
  const { response } = fetched
  if (!response.ok) {
    // Nobody reads this body, so it is cancelled to let its connection go; an error from
    // cancelling changes nothing about the outcome.
    response.body?.cancel().catch(() => {})
    return fail(`image_search: Openverse returned HTTP ${response.status} ${response.statusText}`.trim())
  }

  let body: string
  try {
    body = (await readBodyCapped(response, ANSWER_CAP)).text
  } catch (error) {
    return fail(`image_search: response read failed: ${messageOf(error)}`)
  }
  const images = imagesIn(body)
  if (!images) return fail('image_search: Openverse returned a non-JSON response (proxy interference?).')
  if (images.length === 0) return ok(`image_search: no results for "${query}" — try broader keywords.`)

  const text = [
    `IMAGE SEARCH RESULTS — "${query}" (${IMAGE_LIBRARY.name}, ${images.length} shown)`,
    ...images.map((image, index) => `${index + 1}. ${describeImage(image)}`),
    'NEXT: download your pick into the workspace with browser_download (or download_file), then reference the local file. Honor the license.',
  ]
    .join('\n')
    .slice(0, IMAGE_SEARCH_OUTPUT_CAP)
  // The text is cut before this call, so what is recorded and what is fenced are the same.
  markWebRead(ctx, `image_search:${query}`, text)
  return ok(fenceUntrusted('IMAGE SEARCH', `openverse: ${query}`, text, IMAGE_SEARCH_OUTPUT_CAP))
}

/** What an answer lists, or null when it is no JSON. */
function imagesIn(body: string): Record<string, unknown>[] | null {
  try {
    const answer: unknown = JSON.parse(body)
    // JSON of another shape counts as an empty list, so null stays reserved for a body that does
    // not parse. Entries that are not records are dropped, and describeImage can rely on that.
    return isRecord(answer) && Array.isArray(answer.results) ? answer.results.filter(isRecord) : []
  } catch {
    return null
  }
}

function describeImage(image: Record<string, unknown>): string {
  const { title, width, height, license, license_version: version, creator } = image
  const size = width && height ? ` ${width}×${height}px` : ''
  // A licence `by` with version `2.0` reads `by 2.0`; without a version it is `by` alone.
  const licence = license ? [license, version].filter(Boolean).join(' ') : 'unspecified'
  const by = creator ? ` — by ${asString(creator).slice(0, 40)}` : ''
  const places = Object.entries({
    url: image.url,
    thumbnail: image.thumbnail,
    page: image.foreign_landing_url,
  })
  // Missing fields shorten the block: no size unless both width and height are there, and no line
  // for an address that is absent.
  return [
    `${asString(title).slice(0, 80) || '(untitled)'}${size} — license: ${licence}${by}`,
    ...places.flatMap(([name, address]) => (address ? [`   ${name}: ${address}`] : [])),
  ].join('\n')
}
