import { freshRecords, type Run } from '../run/run.ts'
import { createRunSink } from '../run/sink.ts'
import type { Loop } from './loopState.ts'
import type { SilentPass } from './types.ts'

/**
 * The run as a silent pass sees it. Files, commands, gates and journal are the run's own: that work was done, whoever
 * did it. What the pass says, asks of its model and counts stays with whoever started it.
 */
export function silentRun(run: Run, loop: Loop, { model, creds, signal, steps }: SilentPass): Run {
  const { counters, budget, thinking } = freshRecords()
  return {
    ...run,
    params: { ...run.params, model },
    creds,
    signal,
    sink: createRunSink({ send: (event) => steps?.(event, loop.turn) }, run.settings.language),
    trace: { step() {}, finish() {} },
    evidence: { ...run.evidence, todos: [] },
    counters,
    budget,
    thinking,
  }
}
