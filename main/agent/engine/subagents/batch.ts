import type { AgentEvent } from '../../../../shared/run/events.ts'
import { subagentTimeoutMs } from '../runLimits.ts'
import { type StartedSubagent, startSubagent } from './ledger.ts'
import { progressPct } from './row.ts'
import { MAX_TURNS, type Outcome, workOff } from './standalone.ts'

export interface BatchTask extends Omit<StartedSubagent, 'total' | 'background' | 'attempt'> {
  /** Of the caller's own, to know the result by. */
  id: string
}

export type BatchResult = Outcome & { id: string; label: string; durationMs: number }

interface BatchOptions {
  signal: AbortSignal
  /** For tasks without a time of their own. */
  timeoutMs?: number
  emit?: (event: AgentEvent) => void
}

/** Has several subagents work at once. Each result stands where its task did, whatever becomes of the others. */
export const runSubagentBatch = (
  tasks: readonly BatchTask[],
  options: BatchOptions,
): Promise<BatchResult[]> => Promise.all(tasks.map((task) => runOne(task, options)))

async function runOne({ id, ...task }: BatchTask, { signal, timeoutMs, emit }: BatchOptions) {
  const { label } = task
  const ms = task.timeoutMs ?? timeoutMs ?? subagentTimeoutMs()
  const row = startSubagent({ ...task, total: MAX_TURNS, background: true, timeoutMs: ms })
  const outcome = await workOff(row, {
    ms,
    who: `Subagent "${label}"`,
    signal,
    progress(done, step) {
      const pct = progressPct(done, MAX_TURNS)
      emit?.({ type: 'subagent_progress', id: row.id, label, done, total: MAX_TURNS, pct, step })
    },
  })
  return { id, label, ...outcome, durationMs: Date.now() - row.startedAt }
}
