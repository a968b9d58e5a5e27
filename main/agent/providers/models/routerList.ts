import {
  type RouterModelRow,
  routerContextFor,
  routerPricedRowFor,
  routerReasons,
} from '../../../../shared/models/routerRows.ts'
import { parseOpenRouterModels } from './routerParse.ts'

const ENDPOINT = 'https://openrouter.ai/api/v1/models'
const FETCH_TIMEOUT_MS = 12_000
const OPENROUTER_CATALOG_TTL_MS = 10 * 60_000

export interface RouterPriceRow extends Pick<RouterModelRow, 'id' | 'name' | 'price'> {
  /** Milliseconds since 1970. */
  fetchedAt: number
  source: string
}

/** The last list that came with rows. Look-ups read it however old it is and whoever's key fetched it. */
let cache: { key: string; fetchedAt: number; rows: readonly RouterModelRow[] } | null = null

/** Every model that the router serves; nothing when it cannot be asked, whatever the reason. */
export async function openrouterLiveModels(
  apiKey: string,
  options: { force?: boolean; timeoutMs?: number } = {},
): Promise<readonly RouterModelRow[]> {
  const secret = apiKey.trim()
  if (!secret) return []
  const key = keyFingerprint(secret)
  if (!options.force && cache?.key === key && Date.now() - cache.fetchedAt < OPENROUTER_CATALOG_TTL_MS)
    return cache.rows
  const rows = await fetchRows(secret, Math.max(1, options.timeoutMs ?? FETCH_TIMEOUT_MS))
  if (rows.length > 0) cache = { key, fetchedAt: Date.now(), rows }
  return rows
}

async function fetchRows(apiKey: string, timeoutMs: number): Promise<RouterModelRow[]> {
  try {
    const response = await fetch(ENDPOINT, {
      headers: { Authorization: `Bearer ${apiKey}` },
      redirect: 'manual',
      signal: AbortSignal.timeout(timeoutMs),
    })
    return response.ok ? parseOpenRouterModels(await response.json()) : []
  } catch {
    // Callers have a list of their own to fall back on, and say so.
    return []
  }
}

/** FNV-1a over the text's 16-bit units: enough to tell keys apart without keeping one. */
function keyFingerprint(key: string): string {
  let hash = 0x811c9dc5
  for (let at = 0; at < key.length; at++) hash = Math.imul(hash ^ key.charCodeAt(at), 0x01000193)
  return (hash >>> 0).toString(16).padStart(8, '0')
}

/** The router's context window of a model, once its list has been read. */
export function openrouterContextFor(modelId: string): number | null {
  return routerContextFor(modelId, cache?.rows ?? [])
}

/** The row that holds a model's price, and when and where that was read. */
export function openrouterPriceFor(modelId: string): RouterPriceRow | null {
  if (!cache) return null
  const row = routerPricedRowFor(modelId, cache.rows)
  return row && { id: row.id, name: row.name, price: row.price, fetchedAt: cache.fetchedAt, source: ENDPOINT }
}

/** Whether the router can tell a model how hard to think; null while its list has not been read. */
export function openrouterReasons(modelId: string): boolean | null {
  return routerReasons(modelId, cache?.rows ?? [])
}

export function resetRouterListForTests(): void {
  cache = null
}
