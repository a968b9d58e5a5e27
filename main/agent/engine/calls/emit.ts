/*
 * Turns the outcome of a call into the message for the model, and on the way updates everything
 * that keeps score: the run's counters, the page, the trace, the failure breaker and the loop
 * watch. A blocked call skips all of that and yields just its message. A failure may add notes,
 * which travel apart from the result.
 */
import { splitPictures } from '../../../../shared/run/pictures.ts'
import { writesFiles } from '../../../../shared/tools/traits.ts'
import { redactSecrets } from '../../../services/safety/redact.ts'
import { isTestCommand } from '../../gates/testCommands.ts'
import type { ProviderMessage } from '../../providers/types.ts'
import type { Run } from '../run/run.ts'
import { changesThings, commandOf, mayMend } from './evidence.ts'
import type { CallMemory } from './execute.ts'
import { noteFailure, noteRefusal, noteSuccess } from './failureBreaker.ts'
import type { CallOutcome, PreparedCall } from './prepare.ts'

export interface AnsweredCall {
  result: ProviderMessage
  /** What the model must be told beside the result. Providers want it behind all results of the turn. */
  notes: string[]
}

/** Tells the page how a call ended, and makes the message with which the model learns it. */
export function emitPrepared(
  run: Run,
  { breaker, loops }: CallMemory,
  call: PreparedCall,
  { ok, output, refused, blocked = false, hookNotes = '' }: CallOutcome,
): AnsweredCall {
  const answer = output + hookNotes
  const { text, images } = splitPictures(answer)
  const result: ProviderMessage = {
    role: 'tool_result',
    callId: call.id,
    content: text,
    isError: !ok,
    ...(images.length > 0 && { images }),
  }
  // A blocked call was answered before its start was announced, so the page has nothing to close.
  // Counting it again would also raise the breaker's tally for a call that never ran.
  if (blocked) return { result, notes: [] }

  const { counters } = run
  counters.lastToolCallOk = ok
  if (ok && writesFiles(call.name)) counters.writes++
  // A refusal is a decision, not a fault of the tool, so it counts neither here nor as a red test.
  if (!ok && !refused) counters.toolFailures++
  if (!ok && !refused && isTestCommand(commandOf(call))) counters.redTests.push(commandOf(call))
  run.sink.emit({
    type: 'tool_result',
    toolCallId: call.id,
    ok,
    output: redactSecrets(answer),
    ...(refused && { refused }),
  })
  run.trace.step({ kind: 'tool_result', name: call.name, ok, chars: answer.length })
  // The breaker gets the output without the hooks' notes: it reads the fix from the last line,
  // which a note would displace.
  if (refused) noteRefusal(breaker, call, output)
  else if (!ok) return { result, notes: noteFailure(run, breaker, call, output) }
  else noteSuccess(breaker, call, mayMend(call))
  // This is narrower than the test for mending above: a command not known to change anything
  // resets the failures but leaves stopped loops stopped.
  if (ok && changesThings(call)) loops.stopped.clear()
  return { result, notes: [] }
}
