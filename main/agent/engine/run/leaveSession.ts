import { clearRunGates, getRunGates } from '../../gates/runGates.ts'
import { clearGuard } from '../../toolkit/files/readGuard.ts'
import { rememberWrites } from './checkpoints.ts'
import type { Run } from './run.ts'

/**
 * Ends what a run has in its session. A newer run may be at work there, or a subagent that this one has started: what
 * they need stays.
 */
export function leaveSession(run: Run): void {
  const { gates } = run
  rememberWrites(run)
  clearRunGates(gates)
  if (!getRunGates(gates.sessionId)) clearGuard(gates.sessionId)
}
