import { briefErr } from '../../errors.ts'
import { verifyCommandFor } from '../../loop/autoVerify.ts'
import type { Run } from '../../run/run.ts'
import { isStopped, type Work } from '../fixRound.ts'
import { auditAnswer } from './claims.ts'
import { tryMutants } from './mutation.ts'
import { runAndShow } from './runAndShow.ts'
import { seal } from './seal.ts'
import { judgeTests, sweepFakeTests } from './tests.ts'

/**
 * Whether the work holds is decided here, by what has happened: tests that ran, files that changed, faults that the tests
 * notice. The model's words are only held against that. The result is a signed package.
 */
export async function weighEvidence(work: Work): Promise<void> {
  const { run } = work
  const answer = work.pass.finalText
  if (answer.trim() === '') return
  try {
    const hasWorked = hasDoneWork(run)
    const audit = auditAnswer(run, answer, hasWorked)
    if (!hasWorked) return
    const shown = runAndShow(run)
    const command = await testCommandOf(run)
    const tests = judgeTests(run, answer, command)
    const fakeTests = await sweepFakeTests(run)
    const mutation = await tryMutants(work, command, shown)
    if (!isStopped(work)) await seal(work, { answer, audit, tests, fakeTests, mutation })
  } catch (error) {
    const reason = briefErr(error)
    run.sink.notice('proof', {
      en: `\n[evidence pipeline skipped: ${reason} — no proof verdict was produced]\n`,
      ar: `تعذّر جمع الأدلة، فلا حكم على هذا التشغيل: ${reason}`,
    })
  }
}

/** An answer to a question has nothing to prove, also when it speaks of a bug. */
const hasDoneWork = ({ flags, evidence, gates }: Run): boolean =>
  flags.wrote || evidence.commandsRun.length > 0 || gates.testRecord.all().length > 0

/** The user's own command, else what the run has tested with, else what the project's files name. */
const testCommandOf = async (run: Run): Promise<string | null> =>
  run.tuning.verifyCommand.trim() || run.gates.defaultTestCommand() || (await verifyCommandFor(run))
