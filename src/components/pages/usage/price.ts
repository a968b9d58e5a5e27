import { isRecord } from '../../../../shared/base/isRecord.ts'
import type { ModelPrice } from '../../../../shared/models/info.ts'
import { roundCost } from '../../../../shared/run/usage.ts'
import { nonNegativeNumber, type usageBreakdown } from '../../../lib/usage.ts'
import { UNKNOWN } from './texts.ts'

/** By the model's id. Null for one whose price could not be had. */
export type Prices = ReadonlyMap<string, ModelPrice | null>

/** What the cache usually costs of a fresh token, where no list says. */
const CACHE_READ_SHARE = 0.1
const CACHE_WRITE_SHARE = 1.25

const SOURCES = {
  'openrouter-live': { en: 'live catalog', ar: 'كتالوج حيّ' },
  curated: { en: 'curated catalog', ar: 'كتالوج ثابت' },
  unknown: UNKNOWN,
}

/** The price in an answer about a model, whoever gave it. Without both of its main figures it is unknown. */
export function priceViewFromModelInfo(reply: unknown): ModelPrice | null {
  const price = isRecord(reply) ? reply.price : null
  if (!isRecord(price)) return null
  const input = nonNegativeNumber(price.input)
  const source = oneOf(['openrouter-live', 'curated'], price.source) ?? 'unknown'
  const isComplete = Number.isFinite(price.input) && Number.isFinite(price.output)
  const unknown = price.unknown === true || source === 'unknown' || !isComplete
  return {
    input,
    output: nonNegativeNumber(price.output),
    cacheRead: nonNegativeNumber(price.cacheRead) || CACHE_READ_SHARE * input,
    cacheWrite: nonNegativeNumber(price.cacheWrite) || CACHE_WRITE_SHARE * input,
    estimated: price.estimated === true || unknown,
    source: unknown ? 'unknown' : source,
    match: oneOf(['exact', 'suffix', 'prefix'], price.match) ?? 'none',
    matchedId: textOf(price.matchedId),
    fetchedAt: textOf(price.fetchedAt),
    sourceUrl: textOf(price.sourceUrl),
    unknown,
  }
}

const oneOf = <T extends string>(all: readonly T[], value: unknown): T | undefined =>
  all.find((one) => one === value)
const textOf = (value: unknown): string | null => (typeof value === 'string' ? value : null)

/** What the tokens cost by the list. A price that is not known is no cost. */
export function priceCostUsd(
  price: ModelPrice | null | undefined,
  tokens: Pick<ReturnType<typeof usageBreakdown>, 'fresh' | 'cacheRead' | 'cacheWrite' | 'generated'>,
): number {
  if (!price || price.unknown) return 0
  return roundCost(
    (tokens.fresh * price.input +
      tokens.cacheRead * price.cacheRead +
      tokens.cacheWrite * price.cacheWrite +
      tokens.generated * price.output) /
      1e6,
  )
}

export const priceSource = (price: ModelPrice | null | undefined) => SOURCES[price?.source ?? 'unknown']
