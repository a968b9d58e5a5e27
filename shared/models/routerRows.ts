import { modelKey, routerIdKey } from './ids.ts'

/** Exact texts of US dollars per token, as the router gave them. */
export interface RouterPrice {
  prompt?: string
  completion?: string
  cacheRead?: string
  cacheWrite?: string
}

/** One model that the router serves. */
export interface RouterModelRow {
  id: string
  name: string
  /** The context window in tokens, 0 when the router did not say. */
  ctx: number
  free: boolean
  vision?: true
  price: RouterPrice
  /** The request parameters that the model accepts. */
  supportedParameters?: string[]
}

export function routerContextFor(id: string, rows: readonly RouterModelRow[]): number | null {
  const known = rows.filter((row) => row.ctx > 0)
  return onlyRowFor(id, known)?.ctx ?? null
}

/** The row that says what a model costs. */
export function routerPricedRowFor(id: string, rows: readonly RouterModelRow[]): RouterModelRow | null {
  const priced = rows.filter(({ price }) => price.prompt !== undefined || price.completion !== undefined)
  return onlyRowFor(id, priced)
}

/** Whether a model can be told how hard to think; null when the list does not have it. Any vendor's row will do. */
export function routerReasons(id: string, rows: readonly RouterModelRow[]): boolean | null {
  const row = rowsFor(id, rows)[0]
  return row ? (row.supportedParameters ?? []).some((name) => routerIdKey(name) === 'reasoning') : null
}

/** Vendors differ in price and window, so a bare id that two of them serve has no answer. */
function onlyRowFor(id: string, rows: readonly RouterModelRow[]): RouterModelRow | null {
  const [row, another] = rowsFor(id, rows)
  return row && !another ? row : null
}

/** The row with this very id; for an id without a vendor, else the rows of every vendor that serves it. */
function rowsFor(id: string, rows: readonly RouterModelRow[]): RouterModelRow[] {
  const key = routerIdKey(id)
  if (!key) return []
  const exact = rows.find((row) => routerIdKey(row.id) === key)
  if (exact) return [exact]
  return key.includes('/') ? [] : rows.filter((row) => modelKey(row.id) === key)
}
