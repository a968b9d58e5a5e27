/*
 * Does the arithmetic on token counts: it builds usage records from run events or stored provider
 * counts, adds them up, and derives what is shown of the context window. Missing counts are read
 * as 0 throughout, so callers can pass partial or absent records. The functions keep no state and
 * leave their arguments unchanged.
 */
import { type RunUsage, roundCost, type UsageRecord } from '../../shared/run/usage.ts'

/**
 * Nothing is converted: the string "5" gives 0, as do NaN and Infinity. A negative number is
 * raised to 0.
 */
export const nonNegativeNumber = (value: unknown): number =>
  typeof value === 'number' && Number.isFinite(value) ? Math.max(0, value) : 0

/** Prompt and answer together: what fills the context window after a turn. */
export const usageTotalTokens = (usage: UsageRecord | null | undefined): number =>
  Math.max(0, (usage?.inputTokens ?? 0) + (usage?.outputTokens ?? 0))

export type UsageSource = 'none' | 'estimated' | 'provider'

export function usageSource(usage: UsageRecord | null | undefined): UsageSource {
  // Cost plays no part: a record with a price but no tokens still has no source.
  if (!usage || nonNegativeNumber(usage.inputTokens) + nonNegativeNumber(usage.outputTokens) <= 0)
    return 'none'
  return usage.estimated === true ? 'estimated' : 'provider'
}

/**
 * `base` may be absent, so a sum can start from nothing. Cache counts that neither side has come
 * out as 0, and the attempts of `base` stay ahead of the new ones.
 */
export function addUsage(base: UsageRecord | null | undefined, more: UsageRecord): UsageRecord {
  return {
    inputTokens: (base?.inputTokens ?? 0) + (more.inputTokens ?? 0),
    outputTokens: (base?.outputTokens ?? 0) + (more.outputTokens ?? 0),
    costUsd: roundCost((base?.costUsd ?? 0) + (more.costUsd ?? 0)),
    cacheReadTokens: (base?.cacheReadTokens ?? 0) + (more.cacheReadTokens ?? 0),
    cacheCreationTokens: (base?.cacheCreationTokens ?? 0) + (more.cacheCreationTokens ?? 0),
    attempts: [...(base?.attempts ?? []), ...(more.attempts ?? [])],
  }
}

/** What the whole run has used. An event without totals speaks of its only turn. */
export function runUsageFromEvent(usage: RunUsage | null | undefined): UsageRecord {
  if (!usage) return { inputTokens: 0, outputTokens: 0, costUsd: 0 }
  const { attempts = [] } = usage
  // `??` rather than `||`, so that a run total of 0 stands and is not replaced by the count of the
  // last turn. With neither given it stays undefined, and the key is left out below.
  const cacheReadTokens = usage.runCacheRead ?? usage.cacheReadTokens
  const cacheCreationTokens = usage.runCacheCreation ?? usage.cacheCreationTokens
  const priceAssumed = attempts.some((attempt) => attempt.priceAssumed === true)
  // One estimated attempt makes the whole sum an estimate.
  const estimated = usage.estimated === true || attempts.some((attempt) => attempt.estimated === true)
  // Spreading `false` adds nothing, so optional keys are absent rather than undefined or false.
  return {
    inputTokens: usage.runInput ?? usage.inputTokens ?? 0,
    outputTokens: usage.runOutput ?? usage.outputTokens ?? 0,
    costUsd: usage.runCost ?? usage.costUsd ?? 0,
    ...(cacheReadTokens !== undefined && { cacheReadTokens }),
    ...(cacheCreationTokens !== undefined && { cacheCreationTokens }),
    ...(estimated && { estimated }),
    ...(priceAssumed && { priceAssumed }),
    ...(attempts.length > 0 && { attempts }),
  }
}

/** Reads counts that were stored as a provider had sent them. */
export function usageFromProviderCounts(
  counts: Readonly<Record<string, unknown>> | null | undefined,
): UsageRecord | undefined {
  // One finite count of the two is enough, and the other becomes 0. `Number.isFinite` does not
  // convert, so counts stored as strings are refused.
  if (!counts || !(Number.isFinite(counts.prompt_tokens) || Number.isFinite(counts.completion_tokens))) return
  // Cache counts go by several names. The first that is neither null nor undefined is taken, even
  // if it is 0.
  return {
    inputTokens: nonNegativeNumber(counts.prompt_tokens),
    outputTokens: nonNegativeNumber(counts.completion_tokens),
    cacheReadTokens: nonNegativeNumber(counts.cache_read ?? counts.cache_read_input_tokens),
    cacheCreationTokens: nonNegativeNumber(
      counts.cache_write ?? counts.cache_creation ?? counts.cache_creation_input_tokens,
    ),
    costUsd: 0,
    estimated: false,
  }
}

/** What the context window is filled with. `streamed` has come since the last report. */
export function usageBreakdown(usage: UsageRecord | null | undefined, fill = usageTotalTokens(usage)) {
  const input = Math.max(0, usage?.inputTokens ?? 0)
  const generated = Math.max(0, usage?.outputTokens ?? 0)
  const total = Math.max(0, fill)
  // Cached tokens are treated as part of the input, not as an addition to it. Reads claim their
  // share first, writes get at most the rest, so fresh input cannot fall below 0: input 1000 with
  // 600 read and 500 written gives 600, 400 and 0.
  const cacheRead = Math.min(input, Math.max(0, usage?.cacheReadTokens ?? 0))
  const cacheWrite = Math.min(input - cacheRead, Math.max(0, usage?.cacheCreationTokens ?? 0))
  return {
    cacheRead,
    cacheWrite,
    fresh: input - cacheRead - cacheWrite,
    generated,
    streamed: Math.max(0, total - input - generated),
    total,
  }
}

/** Undefined where there is nothing to compare with. An estimated window that is overfull was estimated wrongly. */
export function contextPercent(
  used: number,
  window: number | undefined,
  hideWhenFull = false,
): number | undefined {
  if (window === undefined || !Number.isFinite(window) || window <= 0) return undefined
  // A window that is exactly full is hidden as well.
  if (hideWhenFull && used >= window) return undefined
  return Math.min(100, (Math.max(0, used) / window) * 100)
}

/**
 * An unknown window counts as 0, so nothing remains; an overfull one gives 0 too, not a negative
 * number.
 */
export const remainingTokens = (used: number, window: number | undefined): number =>
  Math.max(0, (window ?? 0) - Math.max(0, used))

export const isMillionTokenWindow = (window: unknown): boolean => nonNegativeNumber(window) >= 1_000_000

/**
 * A higher figure means fewer tokens for the same text. The keys also make up the type `Script`,
 * so a new script is added here alone.
 */
const CHARS_PER_TOKEN_BY_SCRIPT = { latin: 4, arabic: 2, cjk: 1.5, mixed: 3 }
export type Script = keyof typeof CHARS_PER_TOKEN_BY_SCRIPT

export const estimateTokens = (chars: number, script: Script = 'latin'): number =>
  Math.ceil(Math.max(0, chars) / CHARS_PER_TOKEN_BY_SCRIPT[script])

/**
 * Each piece is rounded up by itself, so many small ones count for more than their joined text:
 * two pieces of 2 Latin characters add 2 tokens, one of 4 adds 1.
 */
export const addEstimatedTokens = (tokens: number, chars: number, script: Script = 'latin'): number =>
  Math.max(0, tokens) + estimateTokens(chars, script)
