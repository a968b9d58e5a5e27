import { type CapturedRun, runCaptured } from '../../../services/shell/captured.ts'
import type { ToolContext } from '../../toolkit/context.ts'

interface Options {
  /** The heading of the card. */
  title: string
  timeoutMs: number
  /** Characters kept of the output. */
  maxOutput: number
  /** The workspace when absent. */
  cwd?: string
}

/**
 * Asks for a command line that a tool has put together itself, and runs it; null when it was refused. What a model
 * has written as a command goes through `approveCommand`.
 */
export async function approveAndRunCaptured(
  command: string,
  ctx: ToolContext,
  { title, timeoutMs, maxOutput, cwd = ctx.workspace }: Options,
): Promise<(CapturedRun & { durationMs: number }) | null> {
  const detail = cwd === ctx.workspace ? command : `[cwd: ${cwd}]\n${command}`
  if (!(await ctx.approve({ kind: 'command', title, detail, payload: { command, cwd } }))) return null
  const startedAt = performance.now()
  const run = await runCaptured(command, cwd, timeoutMs, { signal: ctx.signal, maxOutput })
  return { ...run, durationMs: Math.round(performance.now() - startedAt) }
}
