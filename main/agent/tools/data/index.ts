import type { ToolExecutor } from '../../toolkit/context.ts'

/** Databases, audits of pages, and pictures. */
export const dataTools: Record<string, ToolExecutor> = {}
