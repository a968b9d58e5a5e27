import { readField } from '../../../../shared/settings/field.ts'
import { fields } from '../../../../shared/settings/fields.ts'
import { ISO_CAPTURE_CAP } from '../../../services/isolation/profile.ts'
import { execInIsolation } from '../../../services/isolation/run.ts'
import { getSettings } from '../../../services/settings/store.ts'
import { type CapturedRun, runCaptured } from '../../../services/shell/captured.ts'

interface Options {
  timeoutMs: number
  signal: AbortSignal
  /** Characters kept of the output. */
  maxOutput: number
}

export interface AllowedRun extends CapturedRun {
  /** Whether the command was executed at all; if not, the output says why. */
  ran: boolean
  /** How much of the output could be kept. */
  captureCap: number
}

/** Runs an approved command on this machine, unless the user wants commands to be kept away from it. */
export async function runWhereAllowed(
  command: string,
  cwd: string,
  { timeoutMs, signal, maxOutput }: Options,
): Promise<AllowedRun> {
  const isolation = readField(fields.isolation, getSettings())
  if (isolation === null) {
    const run = await runCaptured(command, cwd, timeoutMs, { signal, maxOutput })
    return { ...run, ran: true, captureCap: maxOutput }
  }
  const { profile, networkMode } = isolation
  const run = await execInIsolation(profile, { command, folder: cwd, timeoutMs, networkMode, signal })
  const output = run.ran ? `[executed via ${run.via}]\n${run.output}` : run.output
  return { ran: run.ran, exitCode: run.exitCode, output, captureCap: ISO_CAPTURE_CAP }
}
