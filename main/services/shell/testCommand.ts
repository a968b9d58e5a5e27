/*
 * Runs a test command that was typed as text, after checking its words, its folder and the user's
 * approval. The dialog comes first and hands an agreed command to the checks, which also serve
 * callers that come without it. What passes is written to the audit log and started as a program
 * with a list of arguments, in a small environment made for it. Refusals, timeouts and failed
 * starts come back in the same kind of record as a finished run.
 */
import type { CmdRunResult } from '../../../shared/bridge/terminal.ts'
import { platform } from '../../platform/index.ts'
import { assertSafePath } from '../files/guards.ts'
import { isFolder } from '../files/isFolder.ts'
import { auditAppend } from '../log/audit.ts'
import { runProgram } from './runProgram.ts'

const RUNNERS = new Set(
  'npm pnpm yarn npx node jest vitest python python3 py pytest cargo go dotnet'.split(' '),
)
/**
 * Quotes and backslashes are among them, so splitting at white space gives the words exactly:
 * nothing that passes could have grouped or escaped them.
 */
const SHELL_MARKS = /[;&|`$<>(){}[\]!*?~\\"']/
/** There the runners are scripts of the shell, which would read these. */
const WINDOWS_MARKS = /[%^]/
const MAX_OUTPUT = 512 * 1024

/** Runs one test command when the user agrees to it in a dialog. Every outcome is a record. */
export async function askToRunTests(
  command: string,
  folder: string,
  timeoutMs: number,
): Promise<CmdRunResult> {
  // Trimmed before the question, so that the user agrees to the very text that is run.
  const cmd = command.trim()
  if (!platform().window()) return refused('NO_WINDOW', cmd, folder)
  const answer = await platform().ask({
    title: 'Run test command',
    message: 'Allow VAVEDI to run this test command?',
    detail: `${cmd}\n\nin: ${folder}\nNo shell is used. Only test runners are allowed.`,
    buttons: ['Cancel', 'Run test'],
    defaultId: 0,
    cancelId: 0,
  })
  // The answer is the place of the button: 1 is "Run test", and a closed dialog counts as 0.
  return answer === 1 ? runCommandOnce(cmd, folder, timeoutMs, true) : refused('DECLINED', cmd, folder)
}

/** Runs a test command without a shell, and with nothing of our environment that a test doesn't need. */
export async function runCommandOnce(
  command: string,
  folder: string,
  timeoutMs = 0,
  approved = false,
): Promise<CmdRunResult> {
  const cmd = command.trim()
  const words = cmd.split(/\s+/)
  // The disk is asked about the folder only when the text itself has no fault.
  const fault = faultIn(cmd, words) ?? ((await isFolder(folder)) ? null : 'NO_WORKSPACE')
  if (fault) return refused(fault, cmd, folder)
  const cwd = guarded(folder)
  if (!cwd) return refused('CWD_NOT_ALLOWED', cmd, folder)
  if (!approved) return refused('APPROVAL_REQUIRED', cmd, folder)

  auditAppend('term_allow', { op: 'cmd_run_test', cwd, cmd })
  const started = Date.now()
  const [program = '', ...args] = words
  // No timeout, or 0, means 60 000 ms. Others are kept within limits: 500 becomes 1000, and 600
  // 000 becomes 120 000.
  const { ended, code, stdout, stderr } = await runProgram(program, args, {
    cwd,
    env: testEnv(),
    timeoutMs: Math.min(Math.max(timeoutMs || 60_000, 1000), 120_000),
    maxOutput: MAX_OUTPUT,
  })
  const timedOut = ended === 'timeout'
  return {
    ok: ended === 'exit' && code === 0,
    code: ended === 'exit' ? code : null,
    stdout,
    stderr: timedOut ? `${stderr}\n[varova] command timed out` : stderr,
    cmd,
    cwd,
    ms: Date.now() - started,
    ...(timedOut && { timedOut }),
    ...(ended === 'failed' && { error: stderr }),
  }
}

/**
 * Gives the first fault in this order, or null. "npm run test:unit" passes by its third word, "npm
 * install" fails by its second, and node needs "--test" right behind it.
 */
function faultIn(cmd: string, words: string[]): string | null {
  if (!cmd) return 'EMPTY_COMMAND'
  if (SHELL_MARKS.test(cmd) || (process.platform === 'win32' && WINDOWS_MARKS.test(cmd)))
    return 'UNSAFE_CHARACTERS'
  if (words.length < 2 || words.length > 16) return 'BAD_COMMAND'
  const [program = '', verb, script = ''] = words
  const runner = program.toLowerCase()
  if (!RUNNERS.has(runner)) return 'COMMAND_NOT_ALLOWED'
  const runsTests = /^p?npm$|^yarn$/.test(runner)
    ? verb === 'test' || (verb === 'run' && /^test/i.test(script))
    : runner !== 'node' || verb === '--test'
  return runsTests ? null : 'ONLY_TEST_SCRIPTS'
}

const refused = (error: string, cmd: string, cwd: string): CmdRunResult => ({
  ok: false,
  code: null,
  stdout: '',
  stderr: '',
  cmd,
  cwd,
  ms: 0,
  error,
})

/**
 * Turns the guard's exception into null, so that a forbidden folder becomes a record like other
 * refusals.
 */
function guarded(folder: string): string | null {
  try {
    return assertSafePath(folder, 'test command cwd')
  } catch {
    return null
  }
}

/**
 * Names what is kept instead of what is left out, so a new secret in our environment stays out
 * without a change here. A variable that isn't set is handed over as an empty string.
 */
function testEnv(): NodeJS.ProcessEnv {
  const { env } = process
  const kept = ['PATH', 'SystemRoot', 'TEMP', 'TMP', 'HOME', 'USERPROFILE'].map((name) => [
    name,
    env[name] ?? '',
  ])
  return { ...Object.fromEntries(kept), LANG: env.LANG || 'en_US.UTF-8', NODE_ENV: 'test', CI: '1' }
}
