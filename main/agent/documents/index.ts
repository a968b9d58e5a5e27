import type { ToolExecutor } from '../toolkit/context.ts'

/** Documents that people send each other, and the texts and figures in them. */
export const documentTools: Record<string, ToolExecutor> = {}
