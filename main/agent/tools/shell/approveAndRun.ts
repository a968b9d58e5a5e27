import type { CapturedRun } from '../../../services/shell/captured.ts'
import { denied, fail, type ToolContext, type ToolOutcome } from '../../toolkit/context.ts'
import { runWhereAllowed } from './runWhereAllowed.ts'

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
 * Asks for a command line that a tool has put together itself, and runs it; when nothing ran, the answer that says why.
 * What a model has written as a command goes through `approveCommand`.
 */
export async function approveAndRunCaptured(
  command: string,
  ctx: ToolContext,
  { title, timeoutMs, maxOutput, cwd = ctx.workspace }: Options,
): Promise<(CapturedRun & { durationMs: number }) | ToolOutcome> {
  const detail = cwd === ctx.workspace ? command : `[cwd: ${cwd}]\n${command}`
  if (!(await ctx.approve({ kind: 'command', title, detail, payload: { command, cwd } }))) return denied(ctx)
  const startedAt = performance.now()
  const { ran, output, exitCode } = await runWhereAllowed(command, cwd, {
    timeoutMs,
    signal: ctx.signal,
    maxOutput,
  })
  if (!ran) return fail(output)
  return { output, exitCode, durationMs: Math.round(performance.now() - startedAt) }
}
