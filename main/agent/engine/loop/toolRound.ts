import { traitOf } from '../../../../shared/tools/traits.ts'
import type { ProviderMessage } from '../../providers/types.ts'
import { fail } from '../../toolkit/context.ts'
import { emitPrepared } from '../calls/emit.ts'
import { execPrepared } from '../calls/execute.ts'
import { type CallOutcome, type PreparedCall, prepareCall } from '../calls/prepare.ts'
import { isAborted, type Run } from '../run/run.ts'
import { type Loop, say } from './loopState.ts'

/**
 * Runs the calls of one turn and answers each, in their order. False when the run was stopped meanwhile: the calls that
 * had not begun stay without an answer.
 */
export async function toolRound(
  run: Run,
  loop: Loop,
  message: Extract<ProviderMessage, { role: 'assistant' }>,
): Promise<boolean> {
  const { options, calls: memory } = loop
  const { kept, toolCalls = [] } = message
  const calls = toolCalls.map(prepareCall)
  if (calls[0] && kept) calls[0].kept = kept
  const notes: string[] = []
  // Every tool can be called by its name, also in a pass that was given none.
  const perform = (call: PreparedCall): CallOutcome | Promise<CallOutcome> =>
    options.tools.length > 0 ? execPrepared(run, options.ctx, memory, call) : fail(NO_TOOLS)
  const answer = (call: PreparedCall, outcome: CallOutcome) => {
    const answered = emitPrepared(run, memory, call, outcome)
    say(loop, answered.result)
    notes.push(...answered.notes)
  }

  say(loop, message)
  if (runSideBySide(run, calls)) {
    const outcomes = calls.map(perform)
    for (const [index, outcome] of (await Promise.all(outcomes)).entries()) {
      const call = calls[index]
      if (call) answer(call, outcome)
    }
  } else {
    for (const call of calls) {
      if (isAborted(run)) return false
      answer(call, await perform(call))
    }
  }
  for (const text of notes) say(loop, { role: 'user', text })
  return !isAborted(run)
}

const NO_TOOLS = 'There are no tools here. Answer from what you were given.'

function runSideBySide({ tuning }: Run, calls: readonly PreparedCall[]): boolean {
  return (
    calls.length > 1 &&
    tuning.parallelToolCalls &&
    calls.every((call) => !call.invalid && traitOf(call.name).sideBySide)
  )
}
