import type { UsageAttempt } from '../../../../shared/run/usage.ts'

/** Tokens and cost of one or more passes. The attempts add up to the totals. */
export interface RunUsageTotals {
  inputTokens: number
  outputTokens: number
  costUsd: number
  cacheRead: number
  cacheCreation: number
  attempts: UsageAttempt[]
}

/** Adds the usage of a pass to the totals of its run. */
export function addUsage(totals: RunUsageTotals, pass: RunUsageTotals): void {
  totals.inputTokens += pass.inputTokens
  totals.outputTokens += pass.outputTokens
  totals.costUsd += pass.costUsd
  totals.cacheRead += pass.cacheRead
  totals.cacheCreation += pass.cacheCreation
  totals.attempts.push(...pass.attempts)
}
