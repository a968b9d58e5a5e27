import type { ToolExecutor } from '../../toolkit/context.ts'
import { runCommand } from './command.ts'

export const shellTools: Record<string, ToolExecutor> = {
  run_command: runCommand,
}
