import type { UsageRecord } from '../../../shared/run/usage.ts'

/** "$1.50", "$0.1235": two to four decimals. */
export function formatUsd(dollars: number): string {
  if (!Number.isFinite(dollars) || dollars <= 0) return '$0.00'
  return `$${dollars.toFixed(4).replace(/0{1,2}$/, '')}`
}

/** What a reply has cost, marked where the price of its model is only assumed. */
export const formatCost = ({ costUsd, priceAssumed }: UsageRecord): string =>
  `${priceAssumed ? '≈' : ''}${formatUsd(costUsd)}`
