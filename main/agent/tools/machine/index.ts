import type { ToolExecutor } from '../../toolkit/context.ts'

/** What the machine is, and what can be had on it: figures, ports, programs, archives. */
export const machineTools: Record<string, ToolExecutor> = {}
