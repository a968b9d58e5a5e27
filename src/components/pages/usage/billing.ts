import type { ModelPrice } from '../../../../shared/models/info.ts'
import { roundCost, type UsageAttempt, type UsageRecord } from '../../../../shared/run/usage.ts'
import type { ChatMessage } from '../../../../shared/session.ts'
import {
  nonNegativeNumber,
  type UsageSource,
  usageBreakdown,
  usageFromProviderCounts,
  usageSource,
  usageTotalTokens,
} from '../../../lib/usage.ts'
import { type Prices, priceCostUsd } from './price.ts'

const NO_PRICES: Prices = new Map()

interface Billed {
  model: string
  tokens: number
  /** As it was recorded. */
  costUsd: number
  /** As the price list has it. */
  catalogCostUsd: number
  /** The tokens are not the provider's own count. */
  estimated: boolean
  /** The cost is a guess: of the tokens, or of what the model takes for them. */
  costEstimated: boolean
  price: ModelPrice | null
}

/** What one reply has cost. */
export interface BillingRow extends Billed {
  id: string
  at: number
  cached: number
  cacheWrite: number
  source: UsageSource
  /** More than one where a model failed, and it was asked again or another was. */
  attempts: readonly UsageAttempt[]
}

/** What one model has cost in the conversation. */
export interface ModelBill extends Billed {
  /** "<provider>/<model>" */
  key: string
  provider: string
  /** How often it was asked. */
  runs: number
  priced: boolean
}

/** One for each reply that was billed, in the order of the conversation. */
export const perMessageRows = (messages: readonly ChatMessage[], prices: Prices = NO_PRICES): BillingRow[] =>
  messages.flatMap((message) => {
    const usage = messageUsage(message.usage)
    if (!usage) return []
    const model = message.model?.trim() ?? ''
    const price = prices.get(model) ?? null
    const parts = [usage, ...(usage.attempts ?? [])]
    return {
      id: message.id,
      at: message.timestamp,
      model,
      tokens: tokensOf(usage),
      costUsd: nonNegativeNumber(usage.costUsd),
      catalogCostUsd: priceCostUsd(price, usageBreakdown(usage)),
      cached: nonNegativeNumber(usage.cacheReadTokens),
      cacheWrite: nonNegativeNumber(usage.cacheCreationTokens),
      source: usageSource(usage),
      estimated: parts.some(isEstimated),
      costEstimated: parts.some(isCostEstimated),
      price,
      attempts: usage.attempts ?? [],
    }
  })

export const sumOfTokens = (rows: readonly BillingRow[]): number =>
  rows.reduce((sum, { tokens }) => sum + tokens, 0)

/** One for each model of each provider, the most tokens first. Whatever had to be asked twice counts twice. */
export function buildModelBreakdown(
  messages: readonly ChatMessage[],
  prices: Prices = NO_PRICES,
): ModelBill[] {
  const bills = new Map<string, ModelBill>()
  for (const message of messages) {
    const usage = messageUsage(message.usage)
    if (!usage) continue
    const attempts: readonly (UsageRecord & Partial<UsageAttempt>)[] = usage.attempts?.length
      ? usage.attempts
      : [usage]
    for (const attempt of attempts) {
      const model = (attempt.model || message.model || '').trim()
      const tokens = tokensOf(attempt)
      if (!model && tokens === 0) continue
      const provider = attempt.provider?.trim() ?? ''
      const key = `${provider}/${model}`
      const price = prices.get(model) ?? null
      const bill = bills.get(key)
      bills.set(key, {
        key,
        model,
        provider,
        tokens: (bill?.tokens ?? 0) + tokens,
        costUsd: roundCost((bill?.costUsd ?? 0) + nonNegativeNumber(attempt.costUsd)),
        catalogCostUsd: roundCost((bill?.catalogCostUsd ?? 0) + priceCostUsd(price, usageBreakdown(attempt))),
        estimated: bill?.estimated || isEstimated(attempt) || isEstimated(usage),
        costEstimated: bill?.costEstimated || isCostEstimated(attempt) || isEstimated(usage),
        runs: (bill?.runs ?? 0) + 1,
        priced: price !== null && !price.unknown,
        price,
      })
    }
  }
  return [...bills.values()].sort((a, b) => b.tokens - a.tokens)
}

/** What was stored with a message, also when it was stored as a provider had sent it. */
export function messageUsage(
  usage: (UsageRecord & { prompt_tokens?: unknown; completion_tokens?: unknown }) | undefined,
): UsageRecord | null {
  if (!usage) return null
  const counts = usageFromProviderCounts({ ...usage })
  if (!counts) return usage
  return {
    ...counts,
    costUsd: nonNegativeNumber(usage.costUsd),
    estimated: usage.estimated ?? counts.estimated === true,
  }
}

/** What stands before a figure that nobody has measured. */
export const estimateMark = (isEstimate: boolean): string => (isEstimate ? '≈ ' : '')

const tokensOf = (usage: UsageRecord): number => nonNegativeNumber(usageTotalTokens(usage))
const isEstimated = (usage: UsageRecord): boolean => usage.estimated === true
const isCostEstimated = (usage: UsageRecord): boolean => isEstimated(usage) || usage.priceAssumed === true

/** How much of what the model has read came from its cache. */
export function cacheFigures(usage: UsageRecord) {
  const read = nonNegativeNumber(usage.cacheReadTokens)
  const fresh = Math.max(0, usage.inputTokens - read - nonNegativeNumber(usage.cacheCreationTokens))
  return {
    read,
    /** Nothing without anything read. */
    hitPercent: read + fresh > 0 ? Math.round((read / (read + fresh)) * 100) : undefined,
    saved: Math.round(read * 0.9),
  }
}
