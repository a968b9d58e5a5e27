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

/** Books a pass to its run. The first makes the totals: a run that asked no model has none. */
export function bookPass(run: { usage: RunUsageTotals | null }, pass: RunUsageTotals): void {
  if (pass.attempts.length === 0) return
  if (run.usage) addUsage(run.usage, pass)
  else run.usage = { ...pass, attempts: [...pass.attempts] }
}

/** Adds usage to totals, row by row. */
export function addUsage(totals: RunUsageTotals, pass: RunUsageTotals): void {
  totals.inputTokens += pass.inputTokens
  totals.outputTokens += pass.outputTokens
  totals.costUsd += pass.costUsd
  totals.cacheRead += pass.cacheRead
  totals.cacheCreation += pass.cacheCreation
  totals.attempts.push(...pass.attempts)
}
