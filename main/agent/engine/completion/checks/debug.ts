/*
 * Verifies a debug run by its test command and then sums the run up. `debugRound` runs the
 * command, allows one fix round when it fails, and runs it again. What is left broken is
 * remembered in `run.flags.verifyFailed`, which `debugReport` reads, so the round has to come
 * before the report. Both share one `isDue` and one kind of notice.
 */
import { SYSTEM_NOTE_PREFIX } from '../../../prompts/engineTexts.ts'
import { runEngineVerify, verifyCommandFor } from '../../loop/autoVerify.ts'
import type { Run } from '../../run/run.ts'
import { fixRound, isStopped, mayFix, type Work } from '../fixRound.ts'
import type { Check } from './check.ts'

const isDue = ({ run }: Work): boolean => run.taskMode === 'debug'

/** A bug counts as mended when the project's tests say so, whether or not a file was written. */
export const debugRound: Check = {
  kind: 'debug',
  brokeDown: (reason) => ({
    en: `[debug verification could not run: ${reason}]`,
    ar: `تعذّر تشغيل تحقق الفحص: ${reason}`,
  }),
  isDue,
  async look(work) {
    const { run } = work
    const command = await verifyCommandFor(run)
    // With no command to run there is nothing to judge by, and the flag stays as it was.
    if (command === null) return
    const { exitCode, output } = await runEngineVerify(run, command)
    if (exitCode === 0 || isStopped(work)) return
    // When no fix round is allowed, the failure stands and must be on record for the report.
    if (!mayFix(work)) {
      run.flags.verifyFailed = true
      return
    }
    run.sink.notice('debug', {
      en: '\n[debug] verification failed — automatic fix round, then re-verify\n',
      ar: 'فشل التحقق: تبدأ جولة إصلاح، ثم يُعاد التحقق.',
    })
    await fixRound(
      work,
      `${SYSTEM_NOTE_PREFIX}Debug verification FAILED: \`${command}\` exited non-zero. Output tail:\n\n${output}\n\nApply the minimal targeted fix for these failures, then confirm green yourself.`,
    )
    // Only a second run with exit code 0 counts as mended. A stop during the fix round skips that
    // run and leaves the work marked as failed.
    const isMended = !isStopped(work) && (await runEngineVerify(run, command)).exitCode === 0
    if (!isMended) run.flags.verifyFailed = true
  },
}

export const debugReport: Check = {
  kind: 'debug',
  brokeDown: (reason) => ({
    en: `[debug report failed: ${reason}]`,
    ar: `تعذّر تقرير الفحص: ${reason}`,
  }),
  isDue,
  async look({ run }) {
    const commands = commandsLine(run)
    // An empty tool list is spelled out, whereas an empty command list is dropped with its label.
    const parts = [
      `tools: ${toolsLine(run) || 'no tools used'}`,
      ...(commands ? [`commands: ${commands}`] : []),
      run.flags.verifyFailed
        ? 'verification FAILED after the fix round — see next steps'
        : 'diagnosis and fixes are in the conversation above',
    ]
    run.sink.notice('debug', `\n[debug report] ${parts.join(' | ')}\n`)
  },
}

/**
 * Ranks tools by all their calls, failed ones included, and keeps the top six. Two good calls and
 * one failed call of `read_file` read `read_file×3 (1 failed)`.
 */
const toolsLine = ({ evidence }: Run): string =>
  [...evidence.toolUsage]
    .map(([name, { ok, fail }]) => ({ name, count: ok + fail, fail }))
    .sort((a, b) => b.count - a.count)
    .slice(0, 6)
    .map(({ name, count, fail }) => `${name}×${count}${fail > 0 ? ` (${fail} failed)` : ''}`)
    .join(', ')

/**
 * Shows the last five commands, oldest first, each cut to 70 characters.
 */
const commandsLine = ({ evidence }: Run): string =>
  evidence.commandsRun
    .slice(-5)
    .map(({ cmd, ok }) => `${ok ? 'ok' : 'FAIL'}: ${cmd.slice(0, 70)}`)
    .join(' | ')
