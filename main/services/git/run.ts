import { resolve } from 'node:path'
import { platform } from '../../platform/index.ts'
import { redactCredentials } from '../safety/redact.ts'
import { runProgram } from '../shell/runProgram.ts'

const TIMEOUT_MS = 30_000
/** Killed at once, git would leave its lock on the index, and nothing could be staged or committed any more. */
const GRACE_MS = 2000

export interface GitResult {
  /** Git's own; 124 at the time limit, 127 when git did not start. */
  code: number
  stdout: string
  /** Without logins and credentials. */
  stderr: string
  timedOut: boolean
  timeoutMs: number
}

/** Runs git on the repository that holds a folder. Never rejects. */
export async function git(
  workspace: string,
  args: readonly string[],
  timeoutMs = TIMEOUT_MS,
): Promise<GitResult> {
  const run = await runProgram('git', ['-c', 'core.quotePath=false', '-C', resolve(workspace), ...args], {
    // The folder may be missing; git itself says so best.
    cwd: platform().paths.home(),
    env: gitEnv(),
    timeoutMs,
    graceMs: GRACE_MS,
  })
  const timedOut = run.ended === 'timeout'
  const notice = timedOut ? `\n[varova] git command timed out after ${timeoutMs}ms` : ''
  return {
    code: run.code,
    stdout: run.stdout,
    stderr: redactCredentials(run.stderr + notice),
    timedOut,
    timeoutMs,
  }
}

/** Git reads without a lock that others may need, asks for no password, and speaks the English that we look for. */
function gitEnv(): NodeJS.ProcessEnv {
  const { LC_ALL, LANG } = process.env
  return {
    ...process.env,
    GIT_OPTIONAL_LOCKS: '0',
    GIT_TERMINAL_PROMPT: '0',
    // Only the messages: the user's own letters stay, for the hooks that git runs.
    LC_MESSAGES: 'C',
    LANGUAGE: '',
    LC_ALL: '',
    LANG: LC_ALL || LANG,
  }
}
