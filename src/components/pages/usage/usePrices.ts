/*
 * Gathers the ids of the active model and of those billed in the conversation, retries included,
 * and asks the bridge for their prices in parallel. The answers end up in one map, with the
 * failures kept beside it.
 */
import type { ChatMessage } from '../../../../shared/session.ts'
import { useLoad } from '../../../hooks/useLoad.ts'
import { errorTextOf } from '../../../lib/errors.ts'
import { ask } from '../../../store/bridge.ts'
import { type Prices, priceViewFromModelInfo } from './price.ts'

const NONE: Prices = new Map()

/** The prices of these models, and why that of the first could not be read. Asked anew when another model joins them. */
export function usePrices(active: string, rows: readonly ChatMessage[], refreshes: number) {
  const billed = rows.flatMap(({ model, usage }) =>
    usage ? [model, ...(usage.attempts ?? []).map((attempt) => attempt.model)] : [],
  )
  const ids = [active, ...billed].flatMap((id) => id?.trim() || [])
  // Sorted and without duplicates, so the same models in another order give the same key and no
  // new request.
  const key = [...new Set(ids)].sort().join('\n')
  const { data } = useLoad(() => pricesOf(key ? key.split('\n') : []), [key, refreshes])
  return { prices: data?.prices ?? NONE, failure: data?.failures.get(active) }
}

/**
 * Each id catches its own error: one rejection would otherwise fail Promise.all and lose the other
 * prices.
 */
async function pricesOf(ids: readonly string[]) {
  const failures = new Map<string, string>()
  const prices: Prices = new Map(
    await Promise.all(
      ids.map(async (id) => {
        try {
          return [id, priceViewFromModelInfo(await ask('modelInfo', id))] as const
        } catch (error) {
          failures.set(id, errorTextOf(error) || String(error))
          return [id, null] as const
        }
      }),
    ),
  )
  return { prices, failures }
}
