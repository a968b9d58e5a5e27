import type { LoopResult } from '../loop/types.ts'
import type { Prepared } from '../run/prepare.ts'
import type { Run } from '../run/run.ts'
import { runChecks } from './checks/index.ts'
import { weighEvidence } from './evidence/index.ts'
import { isStopped, type Work } from './fixRound.ts'
import { startLearners } from './learners/index.ts'

/**
 * What lies between the model's last word and the end of the run: nobody takes its word that the work is done. Returns
 * the pass that counts, which is that of the last fix round.
 */
export async function prove(run: Run, prepared: Prepared, pass: LoopResult): Promise<LoopResult> {
  const work: Work = { run, prepared, pass }
  if (run.params.task !== 'chat' || isStopped(work)) return pass
  await runChecks(work)
  if (!isStopped(work)) await weighEvidence(work)
  if (!isStopped(work)) startLearners('work', run, work.pass)
  return work.pass
}
