import { modelKey, routerIdKey } from '../../../../shared/models/ids.ts'
import type { ModelPrice, PriceOrigin } from '../../../../shared/models/info.ts'
import { costScaled, deriveCacheRate, perMillionToPerToken, scaledToUsd } from './decimal.ts'
import { curatedMatch } from './match.ts'
import { RATES } from './priceTable.ts'
import { openrouterPriceFor } from './routerList.ts'

/** US dollars per token, as exact decimal texts. */
type TokenPrices = Record<'input' | 'output' | 'cacheRead' | 'cacheWrite', string | null>

interface PriceResolution extends PriceOrigin {
  /** Nothing when no price is known. */
  perToken: TokenPrices | null
}

const NOWHERE: PriceOrigin = {
  source: 'unknown',
  match: 'none',
  matchedId: null,
  fetchedAt: null,
  sourceUrl: null,
}

/** What a model is taken to cost when nobody knows: 3 dollars in and 15 out per million tokens. */
const FALLBACK = withCachePrices('0.000003', '0.000015')

/** The router's own price once its list has been read, else the table's. */
function resolvePrice(modelId: string): PriceResolution {
  return livePrice(modelId) ?? tablePrice(modelId) ?? { ...NOWHERE, perToken: null }
}

function livePrice(modelId: string): PriceResolution | null {
  const row = openrouterPriceFor(modelId)
  const { prompt, completion, cacheRead, cacheWrite } = row?.price ?? {}
  if (!row || !prompt || !completion) return null
  return {
    source: 'openrouter-live',
    match: routerIdKey(row.id) === routerIdKey(modelId) ? 'exact' : 'suffix',
    matchedId: row.id,
    fetchedAt: new Date(row.fetchedAt).toISOString(),
    sourceUrl: row.source,
    perToken: withCachePrices(prompt, completion, cacheRead, cacheWrite),
  }
}

function tablePrice(modelId: string): PriceResolution | null {
  const id = modelKey(modelId)
  const [key, rates] = curatedMatch(id, RATES) ?? []
  if (!key || !rates) return null
  return {
    ...NOWHERE,
    source: 'curated',
    match: key === id ? 'exact' : 'prefix',
    matchedId: key,
    perToken: withCachePrices(perMillionToPerToken(rates[0]), perMillionToPerToken(rates[1])),
  }
}

function withCachePrices(
  input: string | null,
  output: string | null,
  cacheRead?: string,
  cacheWrite?: string,
): TokenPrices {
  return {
    input,
    output,
    cacheRead: cacheRead ?? deriveCacheRate(input, 'read'),
    cacheWrite: cacheWrite ?? deriveCacheRate(input, 'write'),
  }
}

/** Without one, `estimateCost` assumes what such a model usually takes. */
export const hasKnownPrice = (modelId: string): boolean => resolvePrice(modelId).perToken !== null

/** The price that people see. */
export function priceFor(modelId: string): ModelPrice {
  const { perToken, ...origin } = resolvePrice(modelId)
  const prices = perToken ?? FALLBACK
  const perMillion = (price: string | null) => scaledToUsd(costScaled(1_000_000, price))
  return {
    input: perMillion(prices.input),
    output: perMillion(prices.output),
    cacheRead: perMillion(prices.cacheRead),
    cacheWrite: perMillion(prices.cacheWrite),
    estimated: !perToken,
    unknown: !perToken,
    ...origin,
  }
}

/**
 * What a call costs in US dollars. `inputTokens` are those billed in full: without what the cache served
 * (`cacheReadTokens`) or took in (`cacheCreationTokens`).
 */
export function estimateCost(
  model: string,
  inputTokens: number,
  outputTokens: number,
  cacheReadTokens = 0,
  cacheCreationTokens = 0,
): number {
  const prices = resolvePrice(model).perToken ?? FALLBACK
  return scaledToUsd(
    costScaled(inputTokens, prices.input) +
      costScaled(outputTokens, prices.output) +
      costScaled(cacheReadTokens, prices.cacheRead) +
      costScaled(cacheCreationTokens, prices.cacheWrite),
  )
}
