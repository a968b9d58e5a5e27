import { withTimeout } from '../../../../../shared/base/async.ts'
import { logLine } from '../../../../services/log/log.ts'
import { perSession } from '../../../../services/perSession.ts'
import { forgetInSnapshot } from '../../../memory/snapshot/store.ts'
import { briefErr } from '../../errors.ts'
import type { LoopResult } from '../../loop/types.ts'
import type { Run } from '../../run/run.ts'
import { learnMemoryFacts } from './memory.ts'
import { nudgeSessionMemory } from './nudge.ts'
import { learnLessons } from './playbook.ts'
import { makeSkill } from './skillFactory.ts'
import { refineSkills } from './skillRefinement.ts'
import { suggestSkill } from './suggestion.ts'
import { learnUserModel } from './userModel.ts'

interface Learner {
  name: string
  /** When it begins: with the end of good work, or once the run is over, however that went. */
  after: 'work' | 'run'
  isWanted(run: Run): boolean
  learn(run: Run, conversation: LoopResult['messages']): Promise<void>
  /** Ends with the next message: the run that follows finds the same, and its answer is waited for. */
  givesWay?: true
  /** Has nothing to write into a folder, so none need be open. */
  needsNoFolder?: true
}

const SKILL_MIN_TOOLS = 8

const knowsUser = ({ settings }: Run): boolean => settings.dnaEnabled !== false

/** What learns from the runs of a conversation. Nobody waits for any of them, and none can fail a run. */
const LEARNERS: readonly Learner[] = [
  {
    name: 'memory',
    after: 'work',
    isWanted: ({ flags }) => flags.wrote,
    learn: learnMemoryFacts,
  },
  {
    name: 'user model',
    after: 'work',
    isWanted: knowsUser,
    learn: learnUserModel,
    givesWay: true,
    needsNoFolder: true,
  },
  { name: 'playbook', after: 'work', isWanted: knowsUser, learn: learnLessons, givesWay: true },
  {
    name: 'skill factory',
    after: 'run',
    isWanted: ({ flags, counters }) => flags.goalMet && counters.toolCalls >= SKILL_MIN_TOOLS,
    learn: makeSkill,
  },
  {
    name: 'session memory',
    after: 'run',
    isWanted: ({ counters }) => counters.toolCalls >= 6,
    learn: nudgeSessionMemory,
  },
  {
    name: 'skill refinement',
    after: 'run',
    isWanted: (run) =>
      knowsUser(run) && run.evidence.skillsUsed.size > 0 && (run.flags.verifyFailed || run.flags.denied),
    learn: refineSkills,
  },
  { name: 'skill suggestion', after: 'run', isWanted: knowsUser, learn: suggestSkill },
]

const atWork = new Set<Promise<void>>()

/** Ends those learners of a conversation that give way. */
const stops = perSession<AbortController>((stop) => stop.abort())

export function startLearners(after: Learner['after'], run: Run, { messages }: LoopResult): void {
  const { task, workspace, sessionId } = run.params
  // What was forgotten would be learned anew: the conversation still holds it.
  if (task !== 'chat' || run.flags.forgot || !run.tuning.autoMemory) return
  const stop = stops.get(sessionId) ?? new AbortController()
  stops.set(sessionId, stop)
  const interruptible = { ...run, signal: AbortSignal.any([run.signal, stop.signal]) }
  for (const learner of LEARNERS) {
    const { name, learn, givesWay, needsNoFolder } = learner
    if (learner.after !== after || !(workspace || needsNoFolder) || !learner.isWanted(run)) continue
    goOn(name, learn(givesWay ? interruptible : run, messages))
  }
}

/** For a new message of the conversation. */
export function interruptLearners(sessionId: string): void {
  stops.get(sessionId)?.abort()
  stops.delete(sessionId)
}

/** For a run that is over. Its journal holds what was forgotten, and must not bring it back into the memory. */
export function stayForgotten({ flags, params }: Run): void {
  if (flags.forgot && params.workspace)
    goOn(
      'forgetting',
      forgetInSnapshot(params.workspace, () => false),
    )
}

function goOn(name: string, learning: Promise<unknown>): void {
  const work: Promise<void> = learning
    .then(() => {})
    .catch((failure) => logLine('info', 'agent', `${name}: nothing learned: ${briefErr(failure)}`))
    .finally(() => atWork.delete(work))
  atWork.add(work)
}

/** For a program that is about to end: what was asked is paid for. It waits for 10 seconds at most. */
export async function learnersDone(): Promise<void> {
  await withTimeout(Promise.all(atWork), 10_000, 'LATE').catch(() => {})
}
