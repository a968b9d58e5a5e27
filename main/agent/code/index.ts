import type { ToolExecutor } from '../toolkit/context.ts'

export const codeTools: Record<string, ToolExecutor> = {}
