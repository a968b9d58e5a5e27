import { stripVTControlCharacters } from 'node:util'
import { messageOf } from '../../../../shared/base/messageOf.ts'
import { parseRecord } from '../../../../shared/base/parseRecord.ts'
import { logLine } from '../../../services/log/log.ts'
import { detectProjectTestCommand } from '../../../services/projectTests.ts'
import { redactSecrets } from '../../../services/safety/redact.ts'
import { runCaptured } from '../../../services/shell/captured.ts'
import { buildNarrowedCommand } from '../../gates/impact/narrow.ts'
import { selectAffectedTests } from '../../gates/impact/select.ts'
import { autoVerifyNote } from '../../prompts/engineTexts.ts'
import type { ProviderToolCall } from '../../providers/types.ts'
import { currentMode, type Run } from '../run/run.ts'
import { whileBeating } from './heartbeat.ts'
import { type Loop, say } from './loopState.ts'

/** So many edits are worth a test run. */
const EDIT_VERIFY_THRESHOLD = 3
/** Until a turn comes that edits nothing. */
const MAX_CONSECUTIVE_VERIFIES = 2
const EDITS: ReadonlySet<string> = new Set(['write_file', 'edit_file'])

/** Comes behind each round of tools: a model that edits and edits is told how the tests take it. */
export async function verifyEdits(run: Run, loop: Loop, calls: readonly ProviderToolCall[]): Promise<void> {
  const { edits } = loop
  const made = calls.filter(({ name, args }) => EDITS.has(name) && parseRecord(args)).length
  edits.untested = made > 0 ? edits.untested + made : 0
  if (made === 0) edits.testRuns = 0
  const isDue = edits.untested >= EDIT_VERIFY_THRESHOLD && edits.testRuns < MAX_CONSECUTIVE_VERIFIES
  if (!isDue || !canAutoVerify(run)) return
  edits.untested = 0
  edits.testRuns++
  await runAutoVerify(run, loop)
}

function canAutoVerify(run: Run): boolean {
  const mode = currentMode(run)
  return run.params.task === 'chat' && run.tuning.autoVerify && (mode === 'autoEdit' || mode === 'fullAccess')
}

async function runAutoVerify(run: Run, loop: Loop): Promise<void> {
  const suite = await verifyCommandFor(run)
  if (suite === null) return
  const command = await narrowed(run, suite)
  run.sink.notice('sys', { en: `\n[auto-verify] ${command}\n`, ar: `تحقق تلقائي بالأمر ${command}` })
  const { exitCode, output } = await runEngineVerify(run, command)
  say(loop, { role: 'user', text: autoVerifyNote(command, exitCode, output) })
}

/** What proves the work on this project: the user's own command, else what its files name; null for nothing. */
export async function verifyCommandFor(run: Run): Promise<string | null> {
  const { isolation, verifyCommand } = run.tuning
  // Whoever asked for isolation must never find that a command ran without it.
  if (isolation !== null) return null
  if (verifyCommand.trim()) return verifyCommand.trim()
  if (run.testCommand === undefined)
    run.testCommand = (await detectProjectTestCommand(run.workspace))?.command ?? null
  return run.testCommand
}

/** The same command for those tests alone that know the changed files, where its runner can do that. */
async function narrowed({ tuning, gates, workspace, sink }: Run, suite: string): Promise<string> {
  const changed = [...gates.beforeHashes.keys()]
  if (!tuning.impactVerify || changed.length === 0) return suite
  try {
    const { tests, note } = await selectAffectedTests(workspace, changed)
    if (tests.length === 0) return suite
    const command = buildNarrowedCommand(suite, tests)
    const then = command ? `narrowed: ${command}` : 'runner cannot narrow, full suite runs'
    sink.notice('sys', {
      en: `\n[impact] ${note} → ${then}\n`,
      ar: command ? `تُشغَّل الاختبارات التي يمسّها التغيير وحدها: ${command}` : 'تُشغَّل كل الاختبارات.',
    })
    return command ?? suite
  } catch (error) {
    logLine('warn', 'agent', `the affected tests could not be found: ${messageOf(error)}`)
    return suite
  }
}

const VERIFY_MS = 600_000
const VERIFY_TAIL_CHARS = 2000
/** Enough for the log of a long suite, whose verdict stands at its end. */
const CAPTURE_CAP = 4 * 1024 * 1024

/** Runs a command that the run is judged by, and writes down how it went. Returns the end of its output. */
export async function runEngineVerify(
  run: Run,
  command: string,
): Promise<{ exitCode: number; output: string }> {
  const { workspace, signal, gates, sink } = run
  const startedAt = Date.now()
  const captured = runCaptured(command, workspace, VERIFY_MS, { signal, maxOutput: CAPTURE_CAP })
  const { exitCode, output: coloured } = await whileBeating(run, captured)
  const output = stripVTControlCharacters(coloured)
  const durationMs = Date.now() - startedAt
  gates.recordTestRun(exitCode === 0 ? 'after' : 'red', { command, exitCode, output, durationMs })
  // Half a secret is no longer known for one, so the cut comes last.
  const outputTail = redactSecrets(output.slice(-2 * VERIFY_TAIL_CHARS)).slice(-VERIFY_TAIL_CHARS)
  sink.emit({ type: 'verify_run', cmd: command, exitCode, outputTail })
  return { exitCode, output: outputTail }
}
