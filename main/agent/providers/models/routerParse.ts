/*
 * Turns the body of the router's model list into rows and tolerates absent or ill-typed fields. An
 * element without an id is dropped, while other unusable fields fall back to a default or are left
 * out. Prices stay decimal texts, so that costs can later be worked out exactly.
 */
import { isRecord } from '../../../../shared/base/isRecord.ts'
import { trimmedText } from '../../../../shared/base/text.ts'
import type { RouterModelRow, RouterPrice } from '../../../../shared/models/routerRows.ts'
import { parseDecimal } from './decimal.ts'
import { positiveNumber, uniqueRows } from './fields.ts'

/** The router's list as rows. Elements without an id, or with one already seen, are passed over. */
export function parseOpenRouterModels(body: unknown): RouterModelRow[] {
  return uniqueRows(isRecord(body) && Array.isArray(body.data) ? body.data : [], rowOf)
}

function rowOf(element: Record<string, unknown>): RouterModelRow | null {
  const id = trimmedText(element.id)
  if (!id) return null
  // Pricing of another shape counts as none given: the id alone then decides `free`, and `price`
  // stays empty.
  const pricing = isRecord(element.pricing) ? element.pricing : {}
  const parameters = texts(element.supported_parameters)
  return {
    id,
    name: trimmedText(element.name) || id,
    ctx: Math.floor(positiveNumber(element.context_length) ?? 0),
    free: isFree(id, pricing),
    ...(takesImages(element.architecture) && { vision: true }),
    price: priceOf(pricing),
    ...(parameters.length > 0 && { supportedParameters: parameters }),
  }
}

/** Free means that both prices are given as nothing; only where neither is given does the id decide. */
function isFree(id: string, { prompt, completion }: Record<string, unknown>): boolean {
  if (prompt === undefined && completion === undefined) return /:free$/i.test(id)
  // An absent price is not zero, so a row that gives only a `prompt` of "0" is not free.
  return isZero(prompt) && isZero(completion)
}

function isZero(price: unknown): boolean {
  return price === 0 || (typeof price === 'string' && Number(price) === 0)
}

function takesImages(architecture: unknown): boolean {
  if (!isRecord(architecture)) return false
  const { input_modalities: inputs, modality } = architecture
  // Where a list of inputs exists it decides alone, even when empty; `modality` is read only
  // without one.
  if (Array.isArray(inputs)) return texts(inputs).some((input) => input.toLowerCase() === 'image')
  return typeof modality === 'string' && modality.toLowerCase().includes('image')
}

const PRICE_FIELDS = {
  prompt: 'prompt',
  completion: 'completion',
  cacheRead: 'input_cache_read',
  cacheWrite: 'input_cache_write',
} as const

function priceOf(pricing: Record<string, unknown>): RouterPrice {
  const price: RouterPrice = {}
  for (const [member, field] of Object.entries(PRICE_FIELDS)) {
    const text = exactPriceString(pricing[field])
    // An unusable price leaves its member out. That lets `withCachePrices` derive an absent cache
    // price, and makes `livePrice` turn down a row that lacks `prompt` or `completion`.
    if (text !== null) price[member as keyof RouterPrice] = text
  }
  return price
}

/** The price as the router wrote it. "-1" stands for a price that varies, which is none. */
function exactPriceString(value: unknown): string | null {
  const text = typeof value === 'string' || typeof value === 'number' ? String(value).trim() : ''
  const price = parseDecimal(text)
  // Zero passes, because the "0" of a free model is a known price.
  return price && price.n >= 0n ? text : null
}

function texts(list: unknown): string[] {
  return Array.isArray(list) ? list.filter((item) => typeof item === 'string' && item.trim() !== '') : []
}
