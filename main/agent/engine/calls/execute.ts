import { messageOf } from '../../../../shared/base/messageOf.ts'
import { MALFORMED_JSON_MSG } from '../../prompts/engineTexts.ts'
import { fail, type ToolContext, type ToolOutcome } from '../../toolkit/context.ts'
import { executeTool } from '../../tools/dispatch.ts'
import { runPostToolHooks, runPreToolHooks } from '../hooks/run.ts'
import { currentMode, isAborted, type Run } from '../run/run.ts'
import { type LoopWatch, newLoopWatch, stopDoomLoop } from './doomLoop.ts'
import { countUse, recordEvidence } from './evidence.ts'
import { blockedRetry, type FailureBreaker, hasFailed, newFailureBreaker } from './failureBreaker.ts'
import type { CallOutcome, PreparedCall } from './prepare.ts'

/** What one pass of the loop remembers of its calls. */
export interface CallMemory {
  readonly breaker: FailureBreaker
  readonly loops: LoopWatch
}

export const newCallMemory = (): CallMemory => ({ breaker: newFailureBreaker(), loops: newLoopWatch() })

/**
 * Runs one call, or answers it without running: one that keeps failing, one without readable arguments, one that the
 * user has stopped. It never throws. What comes before the first wait happens for all calls of a turn in their order.
 */
export async function execPrepared(
  run: Run,
  ctx: ToolContext,
  memory: CallMemory,
  call: PreparedCall,
): Promise<CallOutcome> {
  const outcome = await answerCall(run, ctx, memory, call)
  const said = call.invalid ? '' : await runPostToolHooks(run, call, outcome)
  return said ? { ...outcome, hookNotes: `${outcome.hookNotes ?? ''}\n[PostToolUse hook] ${said}` } : outcome
}

async function answerCall(
  run: Run,
  ctx: ToolContext,
  memory: CallMemory,
  call: PreparedCall,
): Promise<CallOutcome> {
  const { id, name, parsed, kept } = call
  const blocked = blockedRetry(run, memory.breaker, call)
  if (blocked) return blocked

  run.sink.emit({ type: 'tool_start', toolCallId: id, name, args: parsed, ...(kept && { kept }) })
  run.trace.step({ kind: 'tool_call', name, argsPreview: JSON.stringify(parsed) })
  if (call.invalid) {
    countUse(run, name, false)
    return fail(MALFORMED_JSON_MSG)
  }
  run.counters.toolCalls++
  try {
    const watched = currentMode(run) !== 'plan' && !hasFailed(memory.breaker, call)
    const stopped = watched ? await stopDoomLoop(run, ctx, memory.loops, call) : null
    return stopped ? { ok: false, output: stopped, refused: true } : await askHooks(run, ctx, call)
  } catch (error) {
    return fail(`Tool error: ${messageOf(error)}`)
  }
}

/** The user's own hooks may forbid a call, or have something to say to it. */
async function askHooks(run: Run, ctx: ToolContext, call: PreparedCall): Promise<CallOutcome> {
  const hook = await runPreToolHooks(run, call)
  if (hook.blocked) return fail(`Blocked by PreToolUse hook: ${hook.reason}`)
  // The hooks may have taken their time.
  if (isAborted(run)) return { ok: false, output: 'Stopped before it ran.', refused: true }
  const outcome = await dispatch(run, ctx, call)
  return hook.context ? { ...outcome, hookNotes: `\n[PreToolUse hook] ${hook.context}` } : outcome
}

async function dispatch(run: Run, ctx: ToolContext, call: PreparedCall): Promise<ToolOutcome> {
  const started = Date.now()
  const { writes } = run.gates
  const earlier = writes.length
  const outcome = await executeTool(call.name, call.args, ctx)
  run.journal?.event({ type: 'tool', name: call.name, ok: outcome.ok, ms: Date.now() - started })
  if (!outcome.refused) recordEvidence(run, call, outcome.ok, writes.slice(earlier))
  return outcome
}
