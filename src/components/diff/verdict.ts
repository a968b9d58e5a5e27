/*
 * Boils the tones of a run's gates down to one verdict, in which the worst tone wins, and gives
 * each verdict the key of its text.
 */
import type { ProofGate } from '../../store/state/conversation.ts'

export type Verdict = 'ok' | 'partial' | 'bad' | 'unknown'

/** What the gates of the run say of its changes. */
export function runVerdict(gates: readonly Pick<ProofGate, 'tone'>[]): Verdict {
  const has = (tone: ProofGate['tone']) => gates.some((gate) => gate.tone === tone)
  // Without this line an empty list would fall through to 'ok'.
  if (gates.length === 0) return 'unknown'
  if (has('bad')) return 'bad'
  return has('warn') ? 'partial' : 'ok'
}

export const VERDICT_TEXTS: Record<Verdict, string> = {
  ok: 'trust.passed',
  partial: 'trust.partial',
  bad: 'trust.failed',
  unknown: 'trust.unknown',
}
