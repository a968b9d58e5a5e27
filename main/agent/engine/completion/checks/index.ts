import { briefErr } from '../../errors.ts'
import { isStopped, type Work } from '../fixRound.ts'
import type { Check } from './check.ts'
import { critic } from './critic.ts'
import { debugReport, debugRound } from './debug.ts'
import { goalVerifier } from './goalVerifier.ts'
import { reviewReport } from './reviewReport.ts'
import { uiQuality } from './uiQuality.ts'
import { verifyCommand } from './verifyCommand.ts'

/** In this order: each sees what the fix round of an earlier one has left. */
const CHECKS: readonly Check[] = [
  verifyCommand,
  debugRound,
  debugReport,
  reviewReport,
  uiQuality,
  goalVerifier,
  critic,
]

/** A check that breaks down says so, and keeps no other from its look. */
export async function runChecks(work: Work): Promise<void> {
  for (const check of CHECKS) {
    if (isStopped(work)) return
    try {
      if (check.isDue(work)) await check.look(work)
    } catch (failure) {
      if (!isStopped(work)) work.run.sink.notice(check.kind, check.brokeDown(briefErr(failure)))
    }
  }
}
