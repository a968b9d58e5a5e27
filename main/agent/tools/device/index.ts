import type { ToolExecutor } from '../../toolkit/context.ts'

/** What the user has before them: screen, clipboard, windows, programs, media. */
export const deviceTools: Record<string, ToolExecutor> = {}
