import { modelKey } from '../../../../shared/modelIds.ts'
import type { ModelInfoReply } from '../../../../shared/modelInfo.ts'
import { curatedMatch } from './match.ts'
import { priceFor } from './prices.ts'
import { openrouterContextFor } from './routerList.ts'
import { CONTEXT_WINDOWS, CURATED_ONE_M_WINDOWS } from './windowTables.ts'

export interface ContextWindowInfo {
  /** In tokens. */
  ctx: number
  /** Nobody knows the window; a common one stands in. */
  estimated: boolean
}

export interface ModelWindow {
  contextWindow: number
  ctxEstimated: boolean
  source: 'openrouter-live' | 'curated-1m' | 'curated' | 'default'
}

const CONTEXT_FALLBACK = 200_000

/** The window that a run reckons with. */
export function contextWindowInfo(modelId: string): ContextWindowInfo {
  const ctx = openrouterContextFor(modelId) ?? curatedMatch(modelKey(modelId), CONTEXT_WINDOWS)?.[1]
  return { ctx: ctx ?? CONTEXT_FALLBACK, estimated: ctx === undefined }
}

/**
 * The window that people see. Between the router's figure and the table stands what a family offers at best, which a
 * run does not count on.
 */
export function resolveModelWindow(
  modelId: string,
  liveCtx: number | null,
  fallback: ContextWindowInfo,
): ModelWindow {
  if (liveCtx && liveCtx > 0)
    return { contextWindow: liveCtx, ctxEstimated: false, source: 'openrouter-live' }
  const oneM = curatedMatch(windowKey(modelId), CURATED_ONE_M_WINDOWS)?.[1]
  if (oneM) return { contextWindow: oneM, ctxEstimated: false, source: 'curated-1m' }
  const { ctx, estimated } = fallback
  return { contextWindow: ctx, ctxEstimated: estimated, source: estimated ? 'default' : 'curated' }
}

function windowKey(modelId: string): string {
  return modelKey(modelId).replace(/[-_]+/g, '-')
}

/** What the page shows of a model. */
export function modelInfo(modelId: string): ModelInfoReply {
  const id = modelId.trim()
  const { contextWindow, ctxEstimated } = resolveModelWindow(
    id,
    openrouterContextFor(id),
    contextWindowInfo(id),
  )
  return { contextWindow, ctxEstimated, price: priceFor(id) }
}
