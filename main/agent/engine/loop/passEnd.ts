import { silentStopFallback } from '../../prompts/engineTexts.ts'
import { ProviderHttpError } from '../../providers/errors.ts'
import type { StreamResult } from '../../providers/types.ts'
import { failureCode, friendlyError } from '../errors.ts'
import type { Run } from '../run/run.ts'
import { tellFailure } from '../run/tellFailure.ts'
import type { Attempt } from './attempt.ts'
import { isWordless } from './finalAnswer.ts'
import { endLoop, type Loop } from './loopState.ts'
import type { LoopResult } from './types.ts'

/* The ways in which a pass comes to its end, each with the words that stand for its answer. */

export function endAnswered(run: Run, loop: Loop, { stopReason }: StreamResult, text: string): LoopResult {
  let finalText = text
  if (stopReason === 'refusal') {
    const refusal = 'The model refused to continue this turn (provider refusal).'
    const message = tellFailure(run, new ProviderHttpError(0, 'refusal', refusal))
    finalText = lastWords(loop, text, `[refused: ${message}]`)
  }
  if (stopReason === 'context_full') {
    const full = 'The answer filled the context window.'
    const message = tellFailure(run, new ProviderHttpError(0, 'context_full', full))
    finalText = lastWords(loop, text, `[error: ${message}]`)
  }
  if (stopReason === 'end_turn' && !loop.options.silent && isWordless(text)) {
    finalText = silentStopFallback('the run ended without a written final answer')
    run.sink.notice('gate', {
      en: '\n[final answer missing after repeated attempts — honest fallback written]\n',
      ar: 'لم يكتب النموذج جواباً أخيراً رغم تكرار الطلب.',
    })
    // Nothing was said and nothing was done: that is no end of a task.
    if (run.counters.toolCalls === 0) tellFailure(run, new Error('The model gave no answer.'))
  }
  return endLoop(loop, { finalText, stopReason })
}

export function endFailed(run: Run, loop: Loop, { text, error }: Attempt): LoopResult {
  const message = friendlyError(error, run.params.model)
  // Before the error, which ends the answer on the page.
  if (text)
    run.sink.notice('sys', { en: `\n\n[stream interrupted — ${message}]`, ar: 'انقطع الجواب قبل أن يكتمل.' })
  tellFailure(run, error)
  const stopReason = failureCode(error) === 'context_full' ? 'context_full' : 'error'
  return endLoop(loop, { finalText: lastWords(loop, text, `[error: ${message}]`), stopReason })
}

/** The user is told of a failure beside the answer. Of a silent pass the answer is all that anybody gets. */
const lastWords = ({ options }: Loop, text: string, failure: string): string =>
  text || (options.silent ? failure : '')

export function endExhausted(run: Run, loop: Loop): LoopResult {
  if (loop.options.silent) return endLoop(loop, { maxedOut: true })
  const finalText = silentStopFallback('the step budget was exhausted')
  run.sink.notice('sys', `\n${finalText}\n`)
  return endLoop(loop, { finalText, maxedOut: true })
}

export const endOutOfTime = (loop: Loop): LoopResult =>
  endLoop(loop, {
    finalText: silentStopFallback('the wall-clock time cap was reached'),
    stopReason: 'time_cap',
  })

/** The user did not want to pay for more; `summary` is what the model has said to that. */
export const endUnpaid = (loop: Loop, summary: string): LoopResult =>
  endLoop(loop, {
    finalText:
      summary.trim() === ''
        ? silentStopFallback('the task budget was exhausted and continuation was denied')
        : summary,
  })
