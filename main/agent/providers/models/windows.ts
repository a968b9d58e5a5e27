import { modelKey } from '../../../../shared/models/ids.ts'
import type { ModelInfoReply } from '../../../../shared/models/info.ts'
import { curatedMatch } from './match.ts'
import { priceFor } from './prices.ts'
import { openrouterContextFor } from './routerList.ts'
import { CONTEXT_WINDOWS, CURATED_ONE_M_WINDOWS } from './windowTables.ts'

interface ContextWindowInfo {
  /** In tokens. */
  ctx: number
  /** Nobody knows the window; a common one stands in. */
  estimated: boolean
}

const CONTEXT_FALLBACK = 200_000

/** The window that a run reckons with. */
export function contextWindowInfo(modelId: string): ContextWindowInfo {
  const ctx = openrouterContextFor(modelId) ?? curatedMatch(modelKey(modelId), CONTEXT_WINDOWS)?.[1]
  return { ctx: ctx ?? CONTEXT_FALLBACK, estimated: ctx === undefined }
}

/**
 * What the page shows of a model. Between the router's window and the table's stands what a family offers at best,
 * which a run does not count on.
 */
export function modelInfo(modelId: string): ModelInfoReply {
  const id = modelId.trim()
  const best = openrouterContextFor(id) ? undefined : curatedMatch(windowKey(id), CURATED_ONE_M_WINDOWS)?.[1]
  const { ctx, estimated } = best ? { ctx: best, estimated: false } : contextWindowInfo(id)
  return { contextWindow: ctx, ctxEstimated: estimated, price: priceFor(id) }
}

function windowKey(modelId: string): string {
  return modelKey(modelId).replace(/[-_]+/g, '-')
}
