import { platform } from '../../platform/index.ts'
import { runProgram } from './runProgram.ts'

/** The first line in which a program answers for its version; null when it is missing or broken. */
export async function versionOf(
  program: string,
  args: readonly string[] = ['--version'],
): Promise<string | null> {
  const run = await runProgram(program, args, { cwd: platform().paths.home(), timeoutMs: 5000 })
  if (run.ended === 'failed') return null
  // Java answers on standard error.
  const answer = run.stdout.trim() || (run.code === 0 ? run.stderr.trim() : '')
  return answer.split(/\r?\n/)[0] || null
}

let ripgrep: Promise<boolean> | undefined

/** Whether ripgrep is installed; asked once in the life of the program. */
export function rgAvailable(): Promise<boolean> {
  ripgrep ??= versionOf('rg').then((version) => version !== null)
  return ripgrep
}
