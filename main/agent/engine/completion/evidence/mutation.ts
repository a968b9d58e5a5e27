/*
 * Drives the mutation gate for one run and tells the user how it went. tryMutants decides whether
 * the gate is due, and lets tryOnce do the work of one pass. Hard survivors go to the model as a
 * fix round, after which a second pass replaces the first report. If the round fails or the run is
 * stopped, the first report stands.
 */
import { relative } from 'node:path'
import { mutationGate } from '../../../gates/mutation/run.ts'
import { BUSY } from '../../../gates/mutation/texts.ts'
import { type MutationReport, type MutationSurvivor, undecided } from '../../../gates/mutation/verdict.ts'
import { briefErr } from '../../errors.ts'
import { whileBeating } from '../../loop/heartbeat.ts'
import type { Run } from '../../run/run.ts'
import { backgroundSubagentCount } from '../../subagents/atWork.ts'
import { fixRound, isStopped, mayFix, type Work } from '../fixRound.ts'
import { mayRunCommands } from './runAndShow.ts'

/**
 * Breaks the lines that the run has changed, and looks whether the tests notice. Where they don't, the model gets one
 * round to mend them. Null when the gate was not asked.
 */
export async function tryMutants(
  work: Work,
  command: string | null,
  shown: Promise<void>,
): Promise<MutationReport | null> {
  const { run } = work
  if (!command || !isDue(run)) return null
  // Its command works in the same files.
  await whileBeating(run, shown)
  // The wait above may have been long, and the run may have been stopped meanwhile.
  if (isStopped(work)) return null

  const report = await tryOnce(run, command, false)
  // With nine hard survivors the model hears of the first six. When none is hard there is no
  // round, and the report goes back with its verdict unchanged.
  const hard = report.survivors.filter(({ severity }) => severity === 'hard').slice(0, 6)
  if (report.verdict !== 'survivors' || hard.length === 0 || !mayFix(work)) return report
  run.sink.notice('mutation', {
    en: `\n[mutation gate] ${hard.length} survivor(s) fed back to the agent — one fix round…\n`,
    ar: `أخطاء مزروعة لم تكشفها الاختبارات: ${hard.length}. تبدأ جولة إصلاح واحدة…`,
  })
  // Covers the fix round alone: its failure must not cost the report that is already there. An
  // error in the second pass goes up to weighEvidence, which then gives no verdict.
  try {
    await fixRound(work, unprotected(run, hard))
  } catch (error) {
    const reason = briefErr(error)
    run.sink.notice('mutation', {
      en: `[mutation gate failed: ${reason}]`,
      ar: `تعذّر فحص الاختبارات بأخطاء مزروعة: ${reason}`,
    })
    return report
  }
  return isStopped(work) ? report : tryOnce(run, command, true)
}

/**
 * The gate starts the test command again and again, so it needs the same right to run commands as
 * Run & Show, besides files whose earlier state is known.
 */
const isDue = (run: Run): boolean =>
  run.flags.wrote &&
  run.gates.beforeHashes.size > 0 &&
  run.tuning.criticGate &&
  run.tuning.mutationGate.enabled &&
  mayRunCommands(run)

/**
 * Three minutes, given to each pass anew: the re-check does not inherit what the first pass has
 * used up.
 */
const MAX_MS = 180_000

async function tryOnce(run: Run, command: string, again: boolean): Promise<MutationReport> {
  const { gates, params, signal, sink, tuning, workspace } = run
  sink.notice('mutation', {
    en: `\n[mutation gate]${again ? ' (re-check after fixes)' : ''} breaking the changed lines to prove the tests protect them…\n`,
    ar: `تُزرع أخطاء في الأسطر المعدّلة لمعرفة هل تكشفها الاختبارات${again ? ' بعد الإصلاح' : ''}…`,
  })
  const { maxMutations, threshold } = tuning.mutationGate
  // The longest recorded run of this command: 1200 and 3400 ms give 3400. The leading 0 is for a
  // command without records, where Math.max would otherwise return -Infinity.
  const suiteMs = Math.max(0, ...gates.testRecord.forCommand(command).map(({ durationMs }) => durationMs))
  const files = [...gates.beforeHashes.keys()]
  const options = { workspace, testCommand: command, files, spans: gates.lineSpans(), signal, suiteMs }
  // Subagents in the background may be working in the same files, so no line is broken while one
  // is active. The result is then undecided, not failed.
  const report =
    backgroundSubagentCount(params.sessionId) > 0
      ? undecided('skipped', BUSY)
      : await whileBeating(run, mutationGate({ ...options, maxMutations, threshold, timeoutMs: MAX_MS }))
  tell(run, report)
  return report
}

function tell({ sink }: Run, { verdict, inconclusive, ran, killed, killRate, detail }: MutationReport): void {
  const isKilled = verdict === 'killed-enough'
  sink.emit({ type: 'mutation_gate', verdict, inconclusive, ran, killed, killRate, detail })
  // Inconclusive comes first and gives null, whatever the verdict. Of the rest only
  // "killed-enough" is true.
  sink.emit({ type: 'mutation_check', honest: inconclusive ? null : isKilled, detail })
  const outcome = OUTCOMES[inconclusive ? 'unknown' : isKilled ? 'passed' : 'failed']
  sink.notice('mutation', {
    en: `\n[mutation gate] ${outcome.en} — ${detail}\n`,
    ar: `${outcome.ar}: ${detail}`,
  })
}

const OUTCOMES = {
  unknown: { en: 'INCONCLUSIVE (no overrule)', ar: 'لم يُحسم هل تحمي الاختبارات التغيير' },
  passed: { en: 'PASSED', ar: 'الاختبارات تحمي التغيير' },
  failed: { en: 'FAILED', ar: 'الاختبارات لا تحمي التغيير' },
}

const UNPROTECTED =
  '[mutation gate] Your change is NOT protected by the tests. These mutations were applied to the lines you just wrote and the suite still PASSED with each of them — meaning no test covers their behavior:'
const WHAT_TO_DO =
  'Add/adjust assertions that FAIL when the mutated operator ships (test the boundary or the behavior the operator changes), re-run the suite, and end when the gate can pass.'

/**
 * Each survivor becomes one line that starts like "- price.js:2 [eq-flip]", with the path relative
 * to the workspace and the line before and after the mutation.
 */
function unprotected({ workspace }: Run, survivors: readonly MutationSurvivor[]): string {
  const lines = survivors.map(({ file, lineNo, op, before, after }) => {
    return `- ${relative(workspace, file)}:${lineNo} [${op}] "${before}" survives as "${after}"`
  })
  return [UNPROTECTED, lines.join('\n'), WHAT_TO_DO].join('\n\n')
}
