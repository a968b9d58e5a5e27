/*
 * Turns the findings of the earlier steps into votes, has verdictOf decide, and writes a signed
 * package with the evidence behind the decision. After that it compares the verdict with what the
 * answer claimed, and sends the new figures. Only when all this has worked are the cost of a
 * proven run booked and the skills judged. A failure before that is told to the user and ends the
 * step.
 */
import { relative } from 'node:path'
import { messageOf } from '../../../../../shared/base/messageOf.ts'
import { platform } from '../../../../platform/index.ts'
import { logLine } from '../../../../services/log/log.ts'
import type { ClaimAudit } from '../../../gates/claims.ts'
import type { FakeTestReport } from '../../../gates/fakeTests/sweep.ts'
import { falseDoneStats, recordFalseDone } from '../../../gates/falseDone.ts'
import type { MutationReport } from '../../../gates/mutation/verdict.ts'
import { buildProofPackage, proofsFolder, saveProofPackage } from '../../../gates/proof/build.ts'
import { loadSigningKey } from '../../../gates/proof/key.ts'
import { proofToMarkdown } from '../../../gates/proof/markdown.ts'
import type { ProofEvidence, ProofGates } from '../../../gates/proof/package.ts'
import { recordProvenCost } from '../../../gates/provenCosts.ts'
import type { TestRun } from '../../../gates/testRecord.ts'
import { CLAIMS_DONE_RE } from '../../../prompts/runReports.ts'
import type { Run } from '../../run/run.ts'
import { getSessionGoal } from '../../session/goals.ts'
import type { Work } from '../fixRound.ts'
import { withSlashes } from '../taskReport.ts'
import { judgeSkills } from './skills.ts'
import type { TestVerdict } from './tests.ts'
import { verdictOf } from './verdict.ts'

/** What each step has found; null where one had nothing to look at. */
export interface Findings {
  /** As it stood before anything was checked: what it claims is held against the verdict. */
  answer: string
  audit: ClaimAudit
  tests: TestVerdict
  /**
   * Null when the sweep was not due or found no tests among the touched files.
   */
  fakeTests: FakeTestReport | null
  /**
   * After a fix round this is the report of the re-check, not of the first pass.
   */
  mutation: MutationReport | null
}

/** Comes to the verdict, and seals it with all that speaks for it. */
export async function seal({ run, critic }: Work, findings: Findings): Promise<void> {
  const { evidence, flags, gates, sink, workspace, startedAt } = run
  // The same votes decide the verdict and go into the package, so the two cannot disagree. Whether
  // the run has acted is added for the verdict alone.
  const votes = votesOf(findings)
  const verdict = verdictOf({ ...votes, hasActed: flags.wrote || evidence.commandsRun.length > 0 })
  try {
    const input = {
      ...evidenceOf(run, findings),
      critic: critic ?? null,
      durationMs: Date.now() - startedAt,
      workspace,
      verdict,
      gates: votes,
      beforeHashes: gates.beforeHashes,
      touchedFiles: [...gates.beforeHashes.keys()],
    }
    // The package is built, then saved, then announced: the event names the file, which has to
    // exist by then.
    const proof = await buildProofPackage(input, loadSigningKey(platform().paths.userData()))
    const file = await saveProofPackage(proof, proofsFolder())
    sink.emit({ type: 'proof_package', id: proof.id, file, verdict, markdown: proofToMarkdown(proof) })

    const claimedSuccess = CLAIMS_DONE_RE.test(findings.answer)
    // Recorded before the figures are read, since they would otherwise leave out this run.
    recordFalseDone({ runId: proof.id, at: Date.now(), claimedSuccess, gateVerdict: verdict })
    const { claimed, falseDone, rate } = falseDoneStats()
    sink.emit({ type: 'false_done', claimed, falseDone, rate })
    sink.emit({ type: 'budget_state', label: gates.budget.label() })
  } catch (error) {
    const reason = messageOf(error)
    sink.notice('proof', {
      en: `\n[proof] package build failed: ${reason}\n`,
      ar: `تعذّر إعداد حزمة الإثبات: ${reason}`,
    })
    // Without a package neither the cost nor the skills are booked, so nothing is credited to a
    // verdict that could not be sealed.
    return
  }
  if (verdict === 'proven') bookCost(run)
  judgeSkills(run, verdict)
}

/**
 * A step that gave null votes "not-run", which is not the same as a good result. Fake tests count
 * as "clean" when no finding is high, even if there are lesser ones.
 */
const votesOf = ({ tests, fakeTests, mutation }: Findings): ProofGates => ({
  redGreen: tests.redGreen,
  mutationGate: mutation?.verdict ?? 'not-run',
  fakeTests: fakeTests ? (fakeTests.high > 0 ? 'findings' : 'clean') : 'not-run',
  regressions: tests.regressions,
})

/**
 * Keeps the package small: of commands and test runs the latest stay, of survivors, findings and
 * claims the first eight. The totals beside them are not cut, so 12 survivors still show in the
 * numbers. A command is known only as ok or not, so its exit code here is 0 or 1 and not the real
 * one. The critic is missing from the type because seal adds it.
 */
function evidenceOf(
  run: Run,
  { audit, tests, fakeTests, mutation }: Findings,
): Omit<ProofEvidence, 'critic'> {
  const { params, workspace, gates } = run
  const { goal } = getSessionGoal(params.sessionId)
  // Of 30 recorded runs the first six drop out.
  const testRuns = gates.testRecord.all().slice(-24)
  return {
    task: {
      kind: params.task,
      ...(goal !== null && { goal }),
      prompt: params.messages.at(-1)?.content ?? '',
    },
    model: { provider: params.model.provider, model: params.model.model },
    commands: run.evidence.commandsRun
      .slice(-40)
      .map(({ cmd, ok }) => ({ command: cmd, exitCode: ok ? 0 : 1 })),
    tests: testRuns.length > 0 ? { runs: testRuns.map(testRunRow), regressions: tests.regressed } : null,
    mutation: mutation && {
      ran: mutation.ran,
      killed: mutation.killed,
      killRate: mutation.killRate,
      verdict: mutation.verdict,
      survivors: mutation.survivors.slice(0, 8).map(({ file, lineNo, op, before, after }) => {
        return { file: withSlashes(relative(workspace, file)), lineNo, op, before, after }
      }),
    },
    fakeTests: fakeTests && {
      scanned: fakeTests.scanned,
      high: fakeTests.high,
      findings: fakeTests.findings.slice(0, 8).map(({ file, line, rule, note }) => {
        return { file: withSlashes(relative(workspace, file)), line, rule, note }
      }),
    },
    claimAudit: {
      total: audit.claims.length,
      unsupported: audit.unsupportedCount,
      claims: audit.claims.slice(0, 8),
    },
  }
}

/**
 * The phases "mutation" and "verify" are written as "after"; the others keep their name. The time
 * goes from milliseconds to ISO text, so 0 becomes 1970-01-01T00:00:00.000Z.
 */
const testRunRow = ({ phase, command, exitCode, at }: TestRun) => ({
  phase: phase === 'mutation' || phase === 'verify' ? 'after' : phase,
  command,
  exitCode,
  at: new Date(at).toISOString(),
})

/**
 * Has its own catch, so that a cost that cannot be written is only logged and the skills are still
 * judged. A run without usage is booked with a cost of 0.
 */
function bookCost({ params, usage, startedAt }: Run): void {
  const { provider, model } = params.model
  // Read once, so that time and duration fit together: a start at 1000 and an end at 61000 give
  // 60000 ms.
  const at = Date.now()
  try {
    recordProvenCost({ at, provider, model, costUsd: usage?.costUsd ?? 0, durationMs: at - startedAt })
  } catch (error) {
    logLine('warn', 'agent', `the cost of a proven change was not written down: ${messageOf(error)}`)
  }
}
