import { auditClaims, type ClaimAudit } from '../../../gates/claims.ts'
import { isTestCommand } from '../../../gates/testCommands.ts'
import { selfCritique, unverifiedFromAudit } from '../../../prompts/runReports.ts'
import type { Run } from '../../run/run.ts'

/** Holds the answer against what was done, and tells the user what of it nothing speaks for. */
export function auditAnswer(run: Run, answer: string, hasWorked: boolean): ClaimAudit {
  const { evidence, gates, sink } = run
  const commands = evidence.commandsRun.map(({ cmd }) => cmd)
  const audit = auditClaims(answer, {
    filesTouched: [...evidence.touchedFiles],
    commands,
    testsRun: gates.testRecord.all().length > 0 || commands.some(runsTests),
  })
  if (!hasWorked) return audit

  const { claims, summary, unsupportedCount } = audit
  if (claims.length > 0)
    sink.emit({ type: 'claim_audit', summary, unsupported: unsupportedCount, claims: claims.slice(0, 8) })
  if (unsupportedCount > 0)
    sink.notice('audit', {
      en: `\n[claim audit] ${summary} — unevidenced claims are flagged in the receipt.\n`,
      ar: `ادعاءات بلا دليل: ${unsupportedCount} من ${claims.length}.`,
    })
  if (run.tuning.selfCritique) criticize(run, answer, audit)
  return audit
}

/** Wider than what the test record takes: the audit must not accuse a run whose tests only have an unusual name. */
const runsTests = (command: string): boolean =>
  isTestCommand(command) || /\b(?:test|vitest|jest|pytest|mvn|gradle)\b/i.test(command)

function criticize({ settings, flags, evidence, gates, sink }: Run, answer: string, audit: ClaimAudit): void {
  const lastTest = gates.testRecord.all().at(-1)
  const { footer } = selfCritique({
    finalText: answer,
    language: settings.language,
    writesThisRun: flags.wrote,
    commandsRun: evidence.commandsRun.length,
    verificationRan: lastTest !== undefined,
    verificationPassed: lastTest ? lastTest.exitCode === 0 : null,
    unverifiedClaims: unverifiedFromAudit(audit),
    claimsTotal: audit.claims.length,
  })
  sink.notice('self_critique', `\n[self-critique] ${footer}\n`)
}
