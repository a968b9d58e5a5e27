import { redactSecrets } from '../../../../services/safety/redact.ts'
import { runCaptured } from '../../../../services/shell/captured.ts'
import { type RunAndShowResult, runAndShowSummary } from '../../../prompts/runReports.ts'
import { briefErr } from '../../errors.ts'
import { currentMode, isAborted, type Run } from '../../run/run.ts'

const MAX_MS = 45_000
const TAIL_CHARS = 1500

/**
 * Shows the user one real command with its result. When one has to be started for that, the run goes on meanwhile; the
 * promise is for whoever must not come in its way.
 */
export async function runAndShow(run: Run): Promise<void> {
  const { tuning, flags, taskMode, sink } = run
  const isWanted = tuning.runAndShow && flags.wrote && currentMode(run) !== 'plan' && taskMode !== 'plan'
  if (!isWanted || taskMode === 'review' || isAborted(run)) return
  try {
    sink.notice('run_and_show', `\n${runAndShowSummary(await resultOf(run), run.settings.language)}\n`)
  } catch (error) {
    const reason = briefErr(error)
    sink.notice('run_and_show', {
      en: `\n[Run & Show] runner failed: ${reason}\n`,
      ar: `تعذّر التشغيل والعرض: ${reason}`,
    })
  }
}

async function resultOf(run: Run): Promise<RunAndShowResult> {
  const { gates, tuning, testCommand } = run
  const command = tuning.verifyCommand.trim() || gates.defaultTestCommand() || testCommand || null
  const recorded = (command && gates.testRecord.forCommand(command).at(-1)) || gates.testRecord.all().at(-1)
  if (recorded) return { ...recorded, outputTail: shownTail(recorded.outputTail), durationMs: 0 }
  if (!command) return { command }
  return mayRunCommands(run) ? runNow(run, command) : { command, skippedReason: NOT_ALLOWED }
}

/** Whoever asked for isolation must never find that a command ran without it. */
export const mayRunCommands = (run: Run): boolean =>
  run.tuning.isolation === null && ['autoEdit', 'fullAccess'].includes(currentMode(run))

const NOT_ALLOWED = {
  en: 'not executed: running commands requires approval in the current permission mode',
  ar: 'لم يُنفَّذ: تشغيل الأوامر يتطلب موافقة في وضع الصلاحيات الحالي',
}

async function runNow(run: Run, command: string): Promise<RunAndShowResult> {
  const { gates, signal, workspace } = run
  const startedAt = Date.now()
  const { exitCode, output } = await runCaptured(command, workspace, MAX_MS, { signal })
  const durationMs = Date.now() - startedAt
  const aborted = isAborted(run)
  if (!aborted)
    gates.recordTestRun(exitCode === 0 ? 'after' : 'red', { command, exitCode, output, durationMs })
  return { command, exitCode, outputTail: shownTail(output), durationMs, aborted }
}

/** Half a secret is no longer known for one, so the cut comes last. */
const shownTail = (output: string): string => redactSecrets(output.slice(-2 * TAIL_CHARS)).slice(-TAIL_CHARS)
