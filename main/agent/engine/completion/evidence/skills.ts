import { messageOf } from '../../../../../shared/base/messageOf.ts'
import { logLine } from '../../../../services/log/log.ts'
import type { ProofVerdict } from '../../../gates/falseDone.ts'
import { skillGateRecordUse } from '../../../skills/gate.ts'
import { promoteSkillsFromTraces } from '../../../skills/traces.ts'
import type { Run } from '../../run/run.ts'

/** A skill is worth what the runs have proven that used it. */
export function judgeSkills({ evidence }: Run, verdict: ProofVerdict): void {
  const isGood = verdict === 'proven' || verdict === 'partial'
  for (const slug of evidence.skillsUsed) skillGateRecordUse(slug, isGood)
  // Comes second: it looks only at skills that nobody has judged yet.
  void promoteSkillsFromTraces().catch((error) =>
    logLine('warn', 'agent', `the skills of earlier runs were not judged: ${messageOf(error)}`),
  )
}
