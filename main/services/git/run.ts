import { resolve } from 'node:path'
import { platform } from '../../platform/index.ts'
import { redactCredentials } from '../safety/redact.ts'
import { type ProgramOptions, runProgram } from '../shell/runProgram.ts'
import { GUARDED_GIT, withGitSettings } from '../shell/spawnEnv.ts'
import { NO_PROGRAMS, withoutPrograms } from './foreignPrograms.ts'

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

export interface GitOptions
  extends Partial<Pick<ProgramOptions, 'timeoutMs' | 'maxOutput' | 'input' | 'signal'>> {
  /** Beside the program's own environment. */
  env?: NodeJS.ProcessEnv
  /** Set where the user has asked for just this: only then the repository's own hooks, filters and signing run. */
  asked?: boolean
}

/** Runs git on the repository that holds a folder. Never rejects. */
export async function git(
  workspace: string,
  args: readonly string[],
  { timeoutMs = TIMEOUT_MS, env, asked = false, ...more }: GitOptions = {},
): Promise<GitResult> {
  const folder = resolve(workspace)
  const settings = ['core.quotePath=false', ...(asked ? [] : NO_PROGRAMS)].flatMap((each) => ['-c', each])
  const base = asked ? withGitSettings(process.env, GUARDED_GIT) : await withoutPrograms(folder, args)
  if (!base) return { code: 128, stdout: '', stderr: UNREADABLE, timedOut: false, timeoutMs }

  const command = asked ? args : besideSubmodules(args)
  const run = await runProgram('git', [...settings, '-C', folder, ...command], {
    // The folder may be missing; git itself says so best.
    cwd: platform().paths.home(),
    env: { ...base, ...manners(), ...env },
    timeoutMs,
    graceMs: GRACE_MS,
    ...more,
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

/** To see what has changed inside a submodule, git would run the programs that its own configuration names. */
function besideSubmodules([verb = '', ...rest]: readonly string[]): string[] {
  return verb === 'status' ? [verb, '--ignore-submodules=dirty', ...rest] : [verb, ...rest]
}

const UNREADABLE = "fatal: the repository's configuration is too large to be looked through"

/** Git reads without a lock that others may need, asks for no password, and speaks the English that we look for. */
export function manners(): NodeJS.ProcessEnv {
  const { LC_ALL, LANG } = process.env
  return {
    GIT_OPTIONAL_LOCKS: '0',
    GIT_TERMINAL_PROMPT: '0',
    // Only the messages: the user's own letters stay, for the hooks that git runs.
    LC_MESSAGES: 'C',
    LANGUAGE: '',
    LC_ALL: '',
    LANG: LC_ALL || LANG,
  }
}
