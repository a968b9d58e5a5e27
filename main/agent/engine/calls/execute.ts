import { messageOf } from '../../../../shared/base/messageOf.ts'
import { MALFORMED_JSON_MSG } from '../../prompts/engineTexts.ts'
import { fail, type ToolContext, type ToolOutcome } from '../../toolkit/context.ts'
import { executeTool } from '../../tools/dispatch.ts'
import { currentMode, type Run } from '../run/run.ts'
import { stopDoomLoop } from './doomLoop.ts'
import { countUse, recordEvidence } from './evidence.ts'
import { blockedRetry, type FailureBreaker, hasFailed } from './failureBreaker.ts'
import type { CallOutcome, PreparedCall } from './prepare.ts'

/** What one pass of the loop remembers of its calls. */
export interface CallMemory {
  readonly breaker: FailureBreaker
  /** The fingerprints of the last calls, for the doom loop. */
  readonly recent: string[]
}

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
  const { id, name, parsed } = call
  const blocked = blockedRetry(run, memory.breaker, call)
  if (blocked) return blocked

  run.sink.emit({ type: 'tool_start', toolCallId: id, name, args: parsed })
  run.trace.step({ kind: 'tool_call', name, argsPreview: JSON.stringify(parsed) })
  if (call.invalid) {
    countUse(run, name, false)
    return fail(MALFORMED_JSON_MSG)
  }
  run.counters.toolCalls++
  try {
    const watched = currentMode(run) !== 'plan' && !hasFailed(memory.breaker, call)
    const stopped = watched ? await stopDoomLoop(run, ctx, memory.recent, call) : null
    return stopped ? fail(stopped) : await dispatch(run, ctx, call)
  } catch (error) {
    return fail(`Tool error: ${messageOf(error)}`)
  }
}

async function dispatch(run: Run, ctx: ToolContext, call: PreparedCall): Promise<ToolOutcome> {
  const started = Date.now()
  const outcome = await executeTool(call.name, call.args, ctx)
  run.journal?.event({ type: 'tool', name: call.name, ok: outcome.ok, ms: Date.now() - started })
  recordEvidence(run, ctx, call, outcome.ok)
  return outcome
}
