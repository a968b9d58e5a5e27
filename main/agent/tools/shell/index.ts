/*
 * Maps tool names to their functions; runBackground's answer mentions process_output and
 * stop_process by name, so those keys must change together with that text.
 */
import type { ToolExecutor } from '../../toolkit/context.ts'
import { processOutput, runBackground, stopProcess } from './background.ts'
import { runCommand } from './command.ts'
import { processKill, processList } from './processes.ts'

export const shellTools: Record<string, ToolExecutor> = {
  process_kill: processKill,
  process_list: processList,
  process_output: processOutput,
  run_background: runBackground,
  run_command: runCommand,
  stop_process: stopProcess,
}
