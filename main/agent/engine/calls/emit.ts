import { redactSecrets } from '../../../services/safety/redact.ts'
import type { ProviderMessage } from '../../providers/types.ts'
import { toolResultImages } from '../../tools/files/image.ts'
import type { Run } from '../run/run.ts'
import { changesThings } from './evidence.ts'
import type { CallMemory } from './execute.ts'
import { noteFailure, noteSuccess } from './failureBreaker.ts'
import type { CallOutcome, PreparedCall } from './prepare.ts'

export interface AnsweredCall {
  result: ProviderMessage
  /** What the model must be told beside the result. Providers want it behind all results of the turn. */
  notes: string[]
}

/** Tells the page how a call ended, and makes the message with which the model learns it. */
export function emitPrepared(
  run: Run,
  { breaker }: CallMemory,
  call: PreparedCall,
  { ok, output, blocked = false }: CallOutcome,
): AnsweredCall {
  const images = toolResultImages(output)
  const result: ProviderMessage = {
    role: 'tool_result',
    callId: call.id,
    content: output,
    isError: !ok,
    ...(images.length > 0 && { images }),
  }
  if (blocked) return { result, notes: [] }

  const { counters } = run
  counters.lastToolCallOk = ok
  if (!ok) counters.toolFailures++
  run.sink.emit({ type: 'tool_result', toolCallId: call.id, ok, output: redactSecrets(output) })
  run.trace.step({ kind: 'tool_result', name: call.name, ok, chars: output.length })
  if (!ok) return { result, notes: noteFailure(run, breaker, call, output) }
  noteSuccess(breaker, call, changesThings(call))
  return { result, notes: [] }
}
