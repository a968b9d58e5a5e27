/*
 * Searches the directory page by page and reduces each entry to something that can be launched or
 * reached, dropping the rest. A search first looks in the module's cache, then asks the registry
 * under a time limit, and falls back on a remembered page of any age when that fails. Packages
 * pass through a table of runners, each with a pattern for permitted names and a function that
 * builds the command.
 */
import { isRecord } from '../../../../shared/base/isRecord.ts'
import { messageOf } from '../../../../shared/base/messageOf.ts'
import type { McpRegistryPage, McpRegistryResult } from '../../../../shared/mcp.ts'
import { dropOldest } from '../../../services/dropOldest.ts'
import { isBlockedHost } from '../../../services/net/address.ts'
import { isHttpUrl } from './save.ts'

/*
 * The public directory of MCP servers. Anybody can publish there, so an entry is only offered when it can be installed
 * without running anything but the package that it names.
 */

const REGISTRY_BASE = 'https://registry.modelcontextprotocol.io/v0/servers'
const REGISTRY_TIMEOUT_MS = 8000
const REGISTRY_PAGE_SIZE = 20
const REGISTRY_CACHE_TTL_MS = 5 * 60_000
/**
 * Counted in pages: each pair of query and cursor takes one place.
 */
const REGISTRY_CACHE_MAX = 50

interface Cached {
  at: number
  page: McpRegistryPage
}

/** The oldest first. */
const registryCache = new Map<string, Cached>()

/** One page of servers. Never fails; without a connection it shows what it has seen before. */
export async function searchRegistry(
  query: string,
  cursor = '',
  base = REGISTRY_BASE,
): Promise<McpRegistryPage> {
  const search = query.trim()
  // NUL keeps the two parts apart. ` Git ` without a cursor gives `git` followed by NUL.
  const key = `${search.toLowerCase()}\0${cursor}`
  const cached = registryCache.get(key)
  // A page past its five minutes is not deleted here, since failWithCache may still need it.
  if (cached && Date.now() - cached.at < REGISTRY_CACHE_TTL_MS)
    return { ...cached.page, cached: true, cachedAt: cached.at }

  const asked = new URLSearchParams({
    limit: `${REGISTRY_PAGE_SIZE}`,
    ...(search && { search }),
    ...(cursor && { cursor }),
  })
  try {
    // The limit also covers reading the body, not just the wait for the headers.
    const signal = AbortSignal.timeout(REGISTRY_TIMEOUT_MS)
    const response = await fetch(`${base}?${asked}`, { headers: { accept: 'application/json' }, signal })
    if (!response.ok) {
      const { status, statusText } = response
      const what = `${status}${statusText && ` (${statusText})`}`
      const error = `Registry responded HTTP ${what}. Check the registry status or try again in a moment.`
      // Only a status of 500 or above counts as offline; a 404 is reported as an error with
      // offline false.
      return failWithCache(key, status >= 500, error)
    }
    const page = parsePage(await response.json())
    // An empty page is not remembered, so it cannot displace an earlier one that had results.
    if (page.results.length > 0) rememberPage(key, page)
    return page
  } catch (failure) {
    const text = failureText(failure)
    // Judged by the text of the error. A body that is not JSON also lands in this catch and is
    // normally reported as a failed search.
    const offline =
      /abort|timeout|ENOTFOUND|EAI_AGAIN|ECONNREFUSED|ECONNRESET|fetch failed|network|offline/i.test(text)
    const error = offline
      ? 'The MCP registry is unreachable (offline or blocked). Curated presets below still work.'
      : `Registry search failed: ${text}`
    return failWithCache(key, offline, error)
  }
}

/** A time limit says so in its name only. */
const failureText = (failure: unknown): string =>
  failure instanceof Error && failure.name === 'TimeoutError' ? 'timeout' : messageOf(failure)

function parsePage(body: unknown): McpRegistryPage {
  const { servers, metadata } = isRecord(body) ? body : {}
  const rows = Array.isArray(body) ? body : Array.isArray(servers) ? servers : []
  // An entry that cannot be installed is dropped without failing the page.
  const results = rows.map(mapRegistryEntry).filter((entry) => entry !== null)
  if (results.length === 0)
    return { ok: true, results, error: 'The registry returned no installable entries for this search.' }
  const nextCursor = firstString(isRecord(metadata) && metadata.nextCursor)
  return { ok: true, results, ...(nextCursor && { nextCursor }) }
}

function rememberPage(key: string, page: McpRegistryPage): void {
  // A Map keeps the old position of a key that is overwritten. Deleting first moves the refreshed
  // page to the end, among the newest.
  registryCache.delete(key)
  registryCache.set(key, { at: Date.now(), page })
  dropOldest(registryCache, REGISTRY_CACHE_MAX)
}

function failWithCache(key: string, offline: boolean, error: string): McpRegistryPage {
  const cached = registryCache.get(key)
  if (!cached) return { ok: false, results: [], offline, error }
  const { at, page } = cached
  const shown = `Showing ${page.results.length} cached result(s) from ${new Date(at).toLocaleTimeString()}.`
  // The page is spread first, so that its own `ok: true` is overridden while its results and
  // cursor stay.
  return { ...page, ok: false, offline, stale: true, cached: true, cachedAt: at, error: `${error} ${shown}` }
}

/** A server that can be added, or null. The directory writes its entries nested or flat. */
export function mapRegistryEntry(entry: unknown): McpRegistryResult | null {
  if (!isRecord(entry)) return null
  // In the nested form the registry's notes sit beside `server`, so `_meta` is read from the outer
  // entry below.
  const server = isRecord(entry.server) ? entry.server : entry
  const id = firstString(server.name)
  const install = installOf(server)
  if (!id || !install) return null
  const notes = isRecord(entry._meta) ? entry._meta['io.modelcontextprotocol.registry/official'] : undefined
  const { version, status } = isRecord(notes) ? notes : {}
  const repository = isRecord(server.repository) ? server.repository.url : undefined
  // The package's own version goes before the server's, and that before the one in the notes.
  // Blank fields are filtered out below, not written as undefined.
  const optional = {
    title: firstString(server.title),
    version: firstString(firstRecord(server.packages).version, server.version, version),
    status: firstString(status),
    docsUrl: firstString(repository, server.homepage, server.websiteUrl),
  }
  // `io.test/x` is named `x`. An id that ends in a slash would leave nothing, so it is kept whole.
  return {
    id,
    name: id.slice(id.lastIndexOf('/') + 1) || id,
    description: typeof server.description === 'string' ? server.description : '',
    ...(Object.fromEntries(
      Object.entries(optional).filter(([, text]) => text),
    ) as Partial<McpRegistryResult>),
    ...install,
  }
}

type Install = Pick<McpRegistryResult, 'transport' | 'command' | 'args' | 'url' | 'env'>

function installOf(server: Record<string, unknown>): Install | null {
  const remote = firstRecord(server.remotes)
  // A remote address goes before any package. If it leads inside, the entry is refused even when
  // it also names a package.
  if (isHttpUrl(remote.url))
    return remoteAt(String(remote.url), firstString(remote.type) === 'sse' ? 'sse' : 'http')
  const { identifier, registryType, environmentVariables } = firstRecord(server.packages)
  if (typeof identifier === 'string') {
    const env = registryEnvNames(environmentVariables)
    const kind = registryType === undefined ? 'npm' : String(registryType).toLowerCase()
    // Only own keys count: a type called `constructor` would otherwise find a member that every
    // object inherits.
    const runner = Object.hasOwn(RUNNERS, kind) ? RUNNERS[kind] : undefined
    // Refuses both a type without a runner and a name that does not fit.
    if (!runner?.name.test(identifier)) return null
    return { transport: 'stdio', ...runner.launch(identifier, Object.keys(env)), ...(hasAny(env) && { env }) }
  }
  return isHttpUrl(server.url) ? remoteAt(String(server.url), 'http') : null
}

/** Nobody outside may offer an address inside. */
const remoteAt = (url: string, transport: 'http' | 'sse'): Install | null =>
  URL.canParse(url) && !isBlockedHost(new URL(url).hostname) ? { transport, url } : null

interface Runner {
  /** What a package can be called. Anything else could be an option, a path or an address to the program that runs it. */
  name: RegExp
  launch(identifier: string, variables: string[]): { command: string; args: string[] }
}

/**
 * Keys are in lower case, as the type is lowered before the lookup. The patterns cover the whole
 * name and want a letter or digit first, or an npm scope, so `--call=x` and `../b` fail. For npm,
 * names such as `b.tgz` are excluded too, as npx would take them for an archive.
 */
const RUNNERS: Record<string, Runner> = {
  npm: {
    name: /^(?!.*\.(?:tgz|tar|tar\.gz)$)(?:@[a-z\d][\w.-]*\/)?[a-z\d][\w.-]*$/i,
    launch: (identifier) => ({ command: 'npx', args: ['-y', identifier] }),
  },
  pypi: {
    name: /^[a-z\d](?:[\w.-]*[a-z\d])?$/i,
    launch: (identifier) => ({ command: 'uvx', args: [identifier] }),
  },
  oci: {
    name: /^[a-z\d][\w.-]*(?::\d+)?(?:\/[a-z\d][\w.-]*)*(?::\w[\w.-]*)?(?:@sha256:[a-f\d]{64})?$/i,
    // Options must stand before the image, since docker hands what follows it to the container.
    // `-e KEY` without a value takes the value from docker's own environment, and `-i` keeps the
    // input open for the protocol.
    launch: (identifier, variables) => ({
      command: 'docker',
      // Named, or they never reach the container.
      args: ['run', '--rm', '-i', ...variables.flatMap((name) => ['-e', name]), identifier],
    }),
  },
}

/** The variables that a package asks for. Their values are the user's to fill in. */
function registryEnvNames(value: unknown): Record<string, string> {
  // Entries without a usable name give false or undefined and are filtered out next; a repeated
  // name ends up as one key.
  const names = (Array.isArray(value) ? value : []).map((entry) => isRecord(entry) && firstString(entry.name))
  return Object.fromEntries(names.filter((name) => typeof name === 'string').map((name) => [name, '']))
}

const hasAny = (record: object): boolean => Object.keys(record).length > 0

function firstRecord(value: unknown): Record<string, unknown> {
  // A missing or odd list gives an empty record, so callers can take fields from it without a
  // check.
  const first: unknown = Array.isArray(value) ? value[0] : undefined
  return isRecord(first) ? first : {}
}

/** The first that is a text and not blank. */
function firstString(...values: unknown[]): string | undefined {
  // Values of other types are passed over, which lets callers hand in false or undefined.
  const found = values.find((value) => typeof value === 'string' && value.trim())
  return typeof found === 'string' ? found.trim() : undefined
}
