import { sleepAbortable } from '../../../../shared/base/async.ts'
import type { ModelConfig } from '../../../../shared/models/providers.ts'
import { STREAM_DROP_CONTINUE_MSG } from '../../prompts/engineTexts.ts'
import { failoverChain, isFailoverEnabled } from '../../providers/routing.ts'
import { isFatalProviderError, isRateLimitExhausted, isSlowProviderError } from '../errors.ts'
import type { Run } from '../run/run.ts'
import { streamContinueBudget, turnRetryDelays } from '../runLimits.ts'
import { type Attempt, streamAttempt } from './attempt.ts'
import { type Loop, say } from './loopState.ts'
import { bookAnswer, bookFailure } from './usage.ts'

/**
 * One answer of a model, or the attempt that was the last to fail. Another model is asked only where the user allowed
 * it, and never because the first is slow or has begun to answer.
 */
export async function modelTurn(run: Run, loop: Loop): Promise<Attempt> {
  const others = failoverModels(run)
  let attempt = await askModel(run, loop, run.params.model)
  for (const [index, model] of others.entries()) {
    if (attempt.result || attempt.visible || isFinal(attempt.error) || isSlowProviderError(attempt.error))
      break
    if (index === 0)
      run.user.notice('failover', {
        en: `Trying another configured model (2/${others.length + 1})…`,
        ar: `يُجرَّب نموذج آخر من نماذجك (2/${others.length + 1})…`,
      })
    tellWhoAnswers(run, model)
    attempt = await askModel(run, loop, model)
    tellWhoAnswers(run, run.params.model)
  }
  return attempt
}

const tellWhoAnswers = (run: Run, { provider, model }: ModelConfig) =>
  run.sink.emit({ type: 'answering', provider, model })

/** The others that the user allowed, with the tuning of the run's own. */
function failoverModels({ settings, params: { model } }: Run): ModelConfig[] {
  if (!isFailoverEnabled(settings)) return []
  return failoverChain(settings, model)
    .slice(1)
    .map((other) => ({ ...model, ...other }))
}

/** Asks one model, again after a short wait where that may help. */
async function askModel(run: Run, loop: Loop, model: ModelConfig): Promise<Attempt> {
  const delays = turnRetryDelays()
  const continuations = streamContinueBudget()
  for (let tried = 0; ; tried++) {
    const attempt = await streamAttempt(run, loop, model)
    if (attempt.result) {
      bookAnswer(loop, attempt, attempt.result.usage)
      return attempt
    }
    bookFailure(loop, attempt)
    if (!attempt.visible && isSlowProviderError(attempt.error))
      run.sink.notice('slow_provider', {
        en: `${model.provider} is slow or stalled — retrying briefly, no automatic provider switch. Check Settings → AI providers if this persists.`,
        ar: `يتأخر الجواب من ${model.provider}، وتُعاد المحاولة دون تبديل المزوّد. إن استمر ذلك فراجع الإعدادات ← مزودو الذكاء الاصطناعي.`,
      })
    if (tried >= (attempt.visible ? continuations : delays.length) || isFinal(attempt.error)) return attempt
    if (attempt.visible) keepPartialAnswer(run, loop, attempt)
    await pause(run, delays[Math.min(tried, delays.length - 1)] ?? 0, attempt.error)
  }
}

const isFinal = (failure: unknown) => isFatalProviderError(failure) || isRateLimitExhausted(failure)

function keepPartialAnswer(run: Run, loop: Loop, { text }: Attempt) {
  if (text) say(loop, { role: 'assistant', text })
  say(loop, { role: 'user', text: STREAM_DROP_CONTINUE_MSG })
  run.sink.notice('sys', {
    en: '\n[stream interrupted mid-answer — auto-continuing the same task]\n',
    ar: 'انقطع الجواب في منتصفه، وتستمر المهمة نفسها.',
  })
}

/** A run that is stopped meanwhile ends with what had gone wrong. */
async function pause(run: Run, ms: number, failure: unknown) {
  try {
    await sleepAbortable(Math.round(ms * (0.8 + Math.random() * 0.4)), run.signal)
  } catch {
    throw failure
  }
}
