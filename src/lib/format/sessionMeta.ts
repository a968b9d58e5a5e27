/*
 * Sums up a session in one line: tokens round to whole thousands, and a zero cost is left out.
 */
import type { SessionMeta } from '../../../shared/session.ts'

/** "openai/gpt-5.5 · 12 msg · 33k tok · $0.099" */
export function sessionMetaLine({ model, messageCount, totalTokens, totalCostUsd }: SessionMeta): string {
  const cost = totalCostUsd > 0 ? ` · $${totalCostUsd.toFixed(3)}` : ''
  return `${model || '—'} · ${messageCount} msg · ${Math.round(totalTokens / 1000)}k tok${cost}`
}
