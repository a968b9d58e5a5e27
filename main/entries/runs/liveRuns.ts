import { messageOf } from '../../../shared/base/messageOf.ts'
import type { AgentEvent, ApprovalRequestEvent } from '../../../shared/run/events.ts'
import type { AgentRunParams, ApprovalDecision } from '../../../shared/run/run.ts'
import { runAgent } from '../../agent/engine/run/runAgent.ts'
import { logLine } from '../../services/log/log.ts'

/** A run at work, as those see it who did not start it. */
export interface LiveRun {
  readonly from: 'window' | 'outside' | 'schedule'
  readonly sessionId: string
  readonly title: string
  readonly workspace: string
  readonly startedAt: number
  /** What it has said so far, as far as that is kept: the newest `MAX_EVENTS`. */
  readonly events: readonly AgentEvent[]
  /** Whether older ones were let go. */
  readonly isTruncated: boolean
  /** What nobody has answered yet, the oldest first. */
  readonly cards: readonly ApprovalRequestEvent[]
  /** Somebody has stopped it, so it is done before its work is. */
  readonly wasStopped: boolean
  /** Settles when the engine has returned: the run is done. */
  readonly returned: Promise<void>
  /** Settles when all that belongs to it is written, too. */
  readonly end: Promise<void>
  /** False when nobody waits for it any more. */
  answer(decision: ApprovalDecision): boolean
  /** Whatever it has asked is refused, and so is what it asks from now on. */
  stop(): void
  /** From now on the run belongs to somebody else, who also gets the cards that wait. */
  handOver(owner: Owner): void
}

/** Whoever has a run carried out. */
export interface Owner {
  from: LiveRun['from']
  /** How long a card waits for its answer. With 0 nobody is there to be asked: it is refused at once. */
  waitMs: number
  send(event: AgentEvent): void
  /** Somebody has answered this card, perhaps elsewhere. */
  answered?(requestId: string): void
  /** The run is over when this has settled. */
  ended?(): unknown
}

/** Somebody who looks on, such as the phone. */
export interface RunWatcher {
  began?(run: LiveRun): void
  heard?(run: LiveRun, event: AgentEvent): void
  ended?(run: LiveRun): void
}

const MAX_EVENTS = 500
/** What somebody gets to hear of a run who comes later. */
const REPLAYED = 80

const live = new Set<LiveRun>()
const watchers = new Set<RunWatcher>()

/** Every run at work, whoever started it, the oldest first. */
export const liveRuns = (): readonly LiveRun[] => [...live]

/** Tells of every run from now on, and of those at work as if they had begun just now. Gives back the end of it. */
export function watchRuns(watcher: RunWatcher): () => void {
  watchers.add(watcher)
  for (const run of live) {
    watcher.began?.(run)
    for (const event of run.events.slice(-REPLAYED)) watcher.heard?.(run, event)
  }
  return () => void watchers.delete(watcher)
}

/** Stops every run, and waits until its commands are gone and its conversation is written. */
export async function endRuns(): Promise<void> {
  const ending = liveRuns()
  for (const run of ending) run.stop()
  await Promise.all(ending.map(({ end }) => end))
}

/** Has the engine carry out a run, and keeps it among those at work until it has returned. */
export function playRun(params: AgentRunParams, title: string, first: Owner): LiveRun {
  const controller = new AbortController()
  const asked = new Map<string, ApprovalRequestEvent>()
  const waiting = new Map<string, (decision?: ApprovalDecision) => void>()
  const events: AgentEvent[] = []
  let isTruncated = false
  let owner = first

  function settle(requestId: string, decision?: ApprovalDecision): boolean {
    const resolve = waiting.get(requestId)
    waiting.delete(requestId)
    asked.delete(requestId)
    resolve?.(decision)
    return resolve !== undefined
  }

  function refuseCards(): void {
    for (const requestId of [...waiting.keys()]) settle(requestId)
  }

  const run: LiveRun = {
    get from() {
      return owner.from
    },
    sessionId: params.sessionId,
    title,
    workspace: params.workspace ?? '',
    startedAt: Date.now(),
    events,
    get isTruncated() {
      return isTruncated
    },
    get cards() {
      return [...asked.values()].filter(({ requestId }) => waiting.has(requestId))
    },
    get wasStopped() {
      return controller.signal.aborted
    },
    returned: Promise.resolve(),
    end: Promise.resolve(),
    answer(decision) {
      const isWaiting = settle(decision.requestId, decision)
      if (isWaiting) owner.answered?.(decision.requestId)
      return isWaiting
    },
    stop() {
      controller.abort()
      refuseCards()
    },
    handOver(next) {
      owner = next
      for (const card of run.cards) next.send(card)
    },
  }

  live.add(run)
  tellWatchers((watcher) => watcher.began?.(run))
  const work = runAgent(params, {
    send(event) {
      if (event.type === 'approval_request') asked.set(event.requestId, event)
      if (events.push(event) > MAX_EVENTS) {
        events.shift()
        isTruncated = true
      }
      tellWatchers((watcher) => watcher.heard?.(run, event))
      owner.send(event)
    },
    getDecision: (requestId) =>
      new Promise((resolve) => {
        if (controller.signal.aborted || owner.waitMs === 0) {
          asked.delete(requestId)
          return resolve(undefined)
        }
        const timer = setTimeout(() => settle(requestId), owner.waitMs)
        waiting.set(requestId, (decision) => {
          clearTimeout(timer)
          resolve(decision)
        })
      }),
    isAborted: () => controller.signal.aborted,
    onFetchSignal: (listen) => listen(controller.signal),
  })
  const returned = work.finally(() => {
    // No more than that: what learns from the run goes on after it, and hears the same signal.
    refuseCards()
    live.delete(run)
    tellWatchers((watcher) => watcher.ended?.(run))
  })
  const end = returned
    .then(() => owner.ended?.())
    .then(
      () => {},
      (error: unknown) => logLine('warn', 'runs', `a run did not end well: ${messageOf(error)}`),
    )
  return Object.assign(run, { returned, end })
}

/** One that fails costs neither the run nor the others anything. */
function tellWatchers(tell: (watcher: RunWatcher) => void): void {
  for (const watcher of [...watchers]) {
    try {
      tell(watcher)
    } catch (error) {
      logLine('warn', 'runs', `somebody who follows a run failed: ${messageOf(error)}`)
    }
  }
}
