/*
 * Carries a run from the caller's request to its last event. The sink is made first, so that even
 * a run that cannot begin has a way to report. `begin` then either opens the run or ends it on the
 * spot with an error, a report and `turn_end`. An opened run goes through setup, the rounds of the
 * model loop, the proof of its result and completion, while a pulse tells the page that it is
 * alive. A failure on that path goes to `failRun`, and cleanup follows either way.
 */
import type { FailureCode } from '../../../../shared/run/failures.ts'
import type { AgentIO, AgentRunParams } from '../../../../shared/run/run.ts'
import { localize } from '../../../../shared/run/vocabulary.ts'
import { getSettings } from '../../../services/settings/store.ts'
import { cleanUpRun, completeRun, failRun } from '../completion/endings.ts'
import { interruptLearners } from '../completion/learners/index.ts'
import { prove } from '../completion/prove.ts'
import { minimalReport } from '../completion/taskReport.ts'
import { failureCode, friendlyError } from '../errors.ts'
import { livenessPulseMs } from '../runLimits.ts'
import { openRun } from './openRun.ts'
import { setUp } from './prepare.ts'
import { runRounds } from './rounds.ts'
import { isAborted, type Run } from './run.ts'
import { createRunSink, type RunSink } from './sink.ts'

/**
 * Runs the agent once. Whatever happens, the caller is sent one report and then one `turn_end`, and this never rejects.
 */
export async function runAgent(params: AgentRunParams, io: AgentIO): Promise<void> {
  const sink = createRunSink(io, getSettings().language)
  sink.emit({ type: 'sys_notice', kind: 'run_start', text: 'Starting…' })
  sink.emit({ type: 'heartbeat', phase: 'preparing' })
  interruptLearners(params.sessionId)
  const run = begin(params, io, sink)
  // Here the ending has been sent and the sink closed, so neither the pulse nor the cleanup may
  // start.
  if (!run) return

  const stopPulse = startPulse(run)
  try {
    // The `await` is needed: without it a rejection would pass by the `catch`, and the cleanup
    // would run while the work was still going on.
    await carryOut(run)
  } catch (failure) {
    failRun(run, failure)
  } finally {
    stopPulse()
    cleanUpRun(run)
  }
}

async function carryOut(run: Run): Promise<void> {
  const prepared = await setUp(run)
  if (!prepared) return
  const { pass, rounds } = await runRounds(run, prepared)
  // `prove` is awaited first, and it is its result, not the last pass of the rounds, that the run
  // is completed with.
  completeRun(run, await prove(run, prepared, pass), rounds)
}

/** Null when the run could not begin; it has ended then. */
function begin(params: AgentRunParams, io: AgentIO, sink: RunSink): Run | null {
  try {
    const settings = getSettings()
    // `openRun` stands inside the `try`, so that what it throws also ends in a report.
    if (params.model.model) return openRun(params, io, sink, settings)
    const { language } = settings
    endUnbegun(sink, 'NO_MODEL', localize(NO_MODEL, language), localize(PICK_MODEL, language))
  } catch (failure) {
    const nextStep = 'Retry, or switch the provider/model in Settings → AI providers.'
    endUnbegun(sink, failureCode(failure), friendlyError(failure, params.model), nextStep)
  }
  return null
}

const NO_MODEL = {
  en: 'No model configured. Check Settings → AI providers.',
  ar: 'لا يوجد نموذج مُعدّ. افتح الإعدادات ← مزودو الذكاء الاصطناعي واختر نموذجاً.',
}
const PICK_MODEL = {
  en: 'Open Settings → AI providers, pick a model with a valid key, then retry.',
  ar: 'افتح الإعدادات ← مزودو الذكاء الاصطناعي، اختر نموذجاً بمفتاح صالح، ثم أعد المحاولة.',
}

/**
 * Does by hand what the endings do for an opened run. The error goes before the report and
 * `turn_end` last; closing any earlier would drop the first two.
 */
function endUnbegun(sink: RunSink, code: FailureCode, message: string, nextStep: string): void {
  sink.sendError(message, code)
  sink.emit(minimalReport(message, nextStep))
  sink.emit({ type: 'turn_end' })
  sink.close()
}

/** Tells the page until the first words that the run is alive. */
function startPulse(run: Run): () => void {
  const timer = setInterval(() => {
    // `started` and `ended` are 0 until the model reasons or writes, so either one ends the pulse
    // for good, as does a stopped run. `unref` keeps the timer from holding the process open.
    if (isAborted(run) || run.thinking.started || run.thinking.ended) clearInterval(timer)
    else run.sink.emit({ type: 'heartbeat', phase: 'preparing' })
  }, livenessPulseMs()).unref()
  return () => clearInterval(timer)
}
