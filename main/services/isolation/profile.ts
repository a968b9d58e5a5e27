import type { IsolationHealth } from '../../../shared/bridge/unlisted.ts'
import { redactCredentials } from '../safety/redact.ts'
import { type ProgramOptions, type ProgramRun, runProgram } from '../shell/runProgram.ts'

export interface IsolatedCommand {
  command: string
  /** The folder that it works in. */
  folder: string
  timeoutMs: number
  networkMode: string
  signal?: AbortSignal
}

export interface IsolationResult {
  /** Whether the command was executed at all; if not, the output says why. */
  ran: boolean
  output: string
  /** The command's own; -1 when it did not run to its end. */
  exitCode: number
  /** Where it ran. */
  via: string
}

/** One way of keeping a command away from this machine. */
export interface IsolationProfile {
  health(signal?: AbortSignal): Promise<Omit<IsolationHealth, 'profile'>>
  run(job: IsolatedCommand): Promise<IsolationResult>
}

export const notRun = (via: string, output: string): IsolationResult => ({
  ran: false,
  output,
  exitCode: -1,
  via,
})

export const ISO_CAPTURE_CAP = 200_000

/** A program's run as the model gets it: without credentials, and with how it ended when it was not by itself. */
export async function runRedacted(
  program: string,
  args: readonly string[],
  options: ProgramOptions,
): Promise<{ output: string; exitCode: number; ended: ProgramRun['ended'] }> {
  const run = await runProgram(program, args, { maxOutput: ISO_CAPTURE_CAP, ...options })
  const { stdout, stderr, code, ended, truncated } = run
  const text = redactCredentials(ended === 'failed' ? stdout : stdout + stderr).slice(0, ISO_CAPTURE_CAP)
  const notes = {
    exit: '',
    timeout: `\n[varova] command timed out after ${options.timeoutMs}ms`,
    abort: '\n[varova] command aborted',
    failed: `\n[varova] spawn failed: ${stderr}`,
  }
  return {
    output: text + (truncated ? '\n… [output truncated]' : '') + notes[ended],
    exitCode: ended === 'exit' ? code : -1,
    ended,
  }
}

/** Both streams as they come: the programs in between would hand them on apart. */
export const inOneStream = (command: string): string => `exec 2>&1\n${command}`
