import { messageOf } from '../../../shared/base/messageOf.ts'

export interface VerificationBudgetConfig {
  maxGateCalls?: number
  /** US dollars. */
  maxGateUsd?: number
}

/** What the checks at the end of a run may cost. */
export const VERIFICATION_BUDGET_DEFAULTS = { maxGateCalls: 24, maxGateUsd: 1.5 } as const
export const LONG_RUN_VERIFICATION_DEFAULTS = { maxGateCalls: 96, maxGateUsd: 5 } as const

/**
 * The budget buys verdicts, not congestion: an attempt that dies on a rate limit or a broken connection is
 * counted as refunded, so a bad hour of a provider cannot leave a run unverified.
 */
export class VerificationBudget {
  private readonly maxCalls: number
  private readonly maxUsd: number
  private calls = 0
  private usd = 0
  private refunds = 0

  constructor({ maxGateCalls, maxGateUsd }: VerificationBudgetConfig = {}) {
    this.maxCalls = Math.max(1, Math.floor(maxGateCalls ?? VERIFICATION_BUDGET_DEFAULTS.maxGateCalls))
    this.maxUsd = Math.max(0.01, maxGateUsd ?? VERIFICATION_BUDGET_DEFAULTS.maxGateUsd)
  }

  get exhausted(): boolean {
    return this.calls >= this.maxCalls || this.usd >= this.maxUsd
  }

  label(): string {
    return [
      `verification budget: ${this.calls}/${this.maxCalls} verdicts`,
      `$${this.usd.toFixed(3)}/${this.maxUsd.toFixed(2)}`,
      `${this.refunds} refunded (429/5xx never charged)`,
    ].join(' · ')
  }

  /** Runs one gate. Null when the budget is spent; a failure of the gate is thrown on. */
  async attempt<T>(run: () => Promise<{ value: T; usd?: number }>): Promise<{ value: T } | null> {
    if (this.exhausted) return null
    try {
      const { value, usd } = await run()
      this.calls += 1
      this.usd += positive(usd)
      return { value }
    } catch (error) {
      if (classifyGateError(error) === 'retryable') this.refunds += 1
      else this.calls += 1
      throw error
    }
  }
}

const RETRYABLE =
  /rate[- ]?limit|too many requests|overloaded|ECONNRESET|ECONNREFUSED|ETIMEDOUT|EAI_AGAIN|ENOTFOUND|EPIPE|socket hang ?up|network\s+(?:error|timeout)|fetch failed|aborted.*timeout/i
const CONGESTION =
  /rate[- ]?limit|too many requests|overload|quota|congest|gateway|unavailable|timeout|timed out|busy|temporar(?:ary|y)?|internal server error|ECONNRESET|ECONNREFUSED|ETIMEDOUT|EAI_AGAIN|ENOTFOUND|EPIPE|socket hang ?up|network\s+(?:error|timeout)|fetch failed/i

/** Whether a gate failed because the provider was busy, or because that is its answer. */
export function classifyGateError(error: unknown): 'retryable' | 'fatal' {
  if (!error) return 'fatal'
  const status = typeof error === 'object' && 'status' in error ? error.status : undefined
  if (typeof status === 'number') {
    if (status === 429 || status === 408 || (status >= 500 && status <= 599)) return 'retryable'
    if (status >= 400 && status <= 499) return 'fatal'
  }
  const message = messageOf(error)
  // A bare number may come from a test's output: "expected 429 but got 200".
  const busy = /\b(?:429|5\d{2})\b/.test(message) && CONGESTION.test(message)
  return busy || RETRYABLE.test(message) ? 'retryable' : 'fatal'
}

export interface TaskBudgetCheck {
  exceeded: boolean
  spentUsd: number
  /** 0 when there is no ceiling. */
  limitUsd: number
  reason: string
}

/** Whether a run has spent what the user allows for a task. */
export function taskBudgetCheck(spent: number, limit: number | undefined): TaskBudgetCheck {
  const spentUsd = positive(spent)
  const limitUsd = positive(limit)
  const exceeded = limitUsd > 0 && spentUsd >= limitUsd
  const reason = exceeded
    ? `task budget exhausted: $${spentUsd.toFixed(3)} spent, limit $${limitUsd.toFixed(2)}. Finish with what you have or stop cleanly.`
    : ''
  return { exceeded, spentUsd, limitUsd, reason }
}

const positive = (value: number | undefined): number =>
  value !== undefined && Number.isFinite(value) ? Math.max(0, value) : 0
