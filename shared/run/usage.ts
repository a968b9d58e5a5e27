import type { ProviderId } from '../models/providers.ts'

/** Tokens and cost of one model call. */
export interface UsageRecord {
  inputTokens: number
  outputTokens: number
  costUsd: number
  cacheReadTokens?: number
  cacheCreationTokens?: number
  /** The figures are an estimate, not the provider's report. */
  estimated?: boolean
  /** The provider has named the cost itself. Any other is worked out from a table of prices. */
  billed?: boolean
  /** No table knows the model: the cost is what such a model usually takes. */
  priceAssumed?: boolean
  /** What the figures are made of. */
  attempts?: UsageAttempt[]
}

/** One model attempt of a run, failed ones included: the rows add up to the run's totals. */
export interface UsageAttempt extends UsageRecord {
  provider: ProviderId
  model: string
}

/** The last turn of a run, with the totals of the whole run beside it. */
export interface RunUsage extends UsageRecord {
  runInput?: number
  runOutput?: number
  runCost?: number
  runCacheRead?: number
  runCacheCreation?: number
}

/** Costs are sums of tiny amounts: beyond six decimals there is only noise. */
export const roundCost = (usd: number): number => Math.round(usd * 1e6) / 1e6
