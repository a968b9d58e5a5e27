import type { ProviderId } from './providers.ts'

/** Where a model's price was found. */
export interface PriceOrigin {
  source: 'openrouter-live' | 'curated' | 'unknown'
  match: 'exact' | 'suffix' | 'prefix' | 'none'
  /** The id under which it was found. */
  matchedId: string | null
  /** When the router's list was read, as ISO-8601 text. */
  fetchedAt: string | null
  sourceUrl: string | null
}

/** US dollars per million tokens. */
export interface ModelPrice extends PriceOrigin {
  input: number
  output: number
  cacheRead: number
  cacheWrite: number
  /** No price is known, and a common one stands in. */
  estimated: boolean
  unknown: boolean
}

export interface ModelInfoReply {
  /** In tokens. */
  contextWindow: number
  ctxEstimated: boolean
  price: ModelPrice
}

/** One row of a provider's own model list. */
export interface ListedModel {
  id: string
  /** Only where it says more than the id. */
  label?: string
  context?: number
  /** Seconds since 1970. */
  created?: number
}

export interface ProviderCredentials {
  apiKey?: string
  baseUrl?: string
}

/** `verify` answers the ids alone, `listModels` the rows. */
export interface ModelListing<Row = ListedModel> {
  ok: boolean
  models: Row[]
  error?: string
}

export interface ProviderEnableRequest extends ProviderCredentials {
  /** What to offer when the provider's own list cannot be had. */
  curatedModels?: string[]
  /** The model in use; `hasKey` is true when its provider is keyless or has a stored key. */
  active?: { provider: ProviderId; model: string; hasKey?: boolean }
  /** False lets the router's list come from its cache. */
  refresh?: boolean
}

export interface ProviderEnableResult {
  ok: boolean
  models: string[]
  /** Whether `defaultModel` should become the model in use. */
  adopt: boolean
  defaultModel?: string
  warning?: string
  fieldErrors?: { apiKey?: string; baseUrl?: string }
  error?: string
}
