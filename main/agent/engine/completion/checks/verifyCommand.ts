/*
 * Runs the verify command from the settings after a run has written files, and hands a failure to
 * the agent. The command goes through `executeTool` as a `run_command` call, with its arguments as
 * JSON. A pass ends the check; a failure sets `run.flags.verifyFailed` and then asks for a fix
 * round with the output.
 */
import { executeTool } from '../../../tools/dispatch.ts'
import { whileBeating } from '../../loop/heartbeat.ts'
import { makeCtx } from '../../run/toolContext.ts'
import { fixRound, isStopped, mayFix } from '../fixRound.ts'
import type { Check } from './check.ts'

const SHOWN_CHARS = 6000

/** Runs the command that the user has named for it. They are asked like for any command of the model. */
export const verifyCommand: Check = {
  kind: 'verify',
  brokeDown: (reason) => ({
    en: `[verify step failed: ${reason}]`,
    ar: `تعذّرت خطوة التحقق: ${reason}`,
  }),
  // A command of nothing but spaces counts as none.
  isDue: ({ run }) => run.mode !== 'plan' && run.flags.wrote && run.tuning.verifyCommand.trim() !== '',
  async look(work) {
    const { run } = work
    const command = run.tuning.verifyCommand.trim()
    run.sink.notice('verify', { en: `\n\n[verify] ${command}\n`, ar: `يتحقق الوكيل بالأمر ${command}` })
    const args = JSON.stringify({ command, timeout_seconds: 600 })
    const { ok, output } = await whileBeating(run, executeTool('run_command', args, makeCtx(run)))
    if (isStopped(work)) return
    if (ok) {
      run.sink.notice('verify', { en: '\n[verify passed]\n', ar: 'نجح التحقق.' })
      return
    }
    // Set before the fix round and not cleared after it: the command is not run a second time
    // here, and the agent is asked to confirm by itself.
    run.flags.verifyFailed = true
    const isMended = mayFix(work)
    run.sink.notice('verify', {
      en: `\n[verify failed${isMended ? ' — starting one fix round' : ''}]\n`,
      ar: `فشل التحقق${isMended ? '، وتبدأ جولة إصلاح واحدة' : ''}.`,
    })
    await fixRound(
      work,
      `[verification failed] \`${command}\` exited non-zero. Output:\n\n${output.slice(0, SHOWN_CHARS)}\n\nFix the failures, then run \`${command}\` yourself to confirm.`,
    )
  },
}
