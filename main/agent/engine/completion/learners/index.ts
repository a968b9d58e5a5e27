import { withTimeout } from '../../../../../shared/base/async.ts'
import { logLine } from '../../../../services/log/log.ts'
import { briefErr } from '../../errors.ts'
import type { LoopResult } from '../../loop/types.ts'
import type { Run } from '../../run/run.ts'
import { learnMemoryFacts } from './memory.ts'
import { nudgeSessionMemory } from './nudge.ts'

interface Learner {
  name: string
  /** When it begins: with the end of good work, or once the run is over, however that went. */
  after: 'work' | 'run'
  isWanted(run: Run): boolean
  learn(run: Run, conversation: LoopResult['messages']): Promise<void>
}

/** What learns from the runs of a conversation. Nobody waits for any of them, and none can fail a run. */
const LEARNERS: readonly Learner[] = [
  {
    name: 'memory',
    after: 'work',
    isWanted: ({ flags, tuning }) => flags.wrote && tuning.autoMemory,
    learn: learnMemoryFacts,
  },
  {
    name: 'session memory',
    after: 'run',
    isWanted: ({ counters }) => counters.toolCalls >= 6,
    learn: nudgeSessionMemory,
  },
]

const atWork = new Set<Promise<void>>()

export function startLearners(after: Learner['after'], run: Run, { messages }: LoopResult): void {
  const { task, workspace } = run.params
  if (task !== 'chat' || !workspace) return
  for (const learner of LEARNERS.filter((each) => each.after === after && each.isWanted(run))) {
    const work: Promise<void> = learner
      .learn(run, messages)
      .catch((failure) => logLine('info', 'agent', `${learner.name}: nothing learned: ${briefErr(failure)}`))
      .finally(() => atWork.delete(work))
    atWork.add(work)
  }
}

/** For a program that is about to end: what was asked is paid for. It waits for 10 seconds at most. */
export async function learnersDone(): Promise<void> {
  await withTimeout(Promise.all(atWork), 10_000, 'LATE').catch(() => {})
}
