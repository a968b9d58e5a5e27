import { messageOf } from '../../../shared/base/messageOf.ts'
import type { ScheduleJob } from '../../../shared/schedule.ts'
import { notifyScheduleDone } from '../../services/notifications.ts'
import { forgetSession } from '../../services/perSession.ts'
import { load, remove } from '../../services/sessions/store.ts'
import { dueSlot, slotOf, withoutFuture } from './due.ts'
import { runHeadlessAgent } from './headlessRun.ts'
import { MESSAGES, proofGate } from './proofGate.ts'
import { jobOf, noteEvent, noteJob, scheduledJobs } from './store.ts'
import { ciFailureFired, fileWatchFired } from './triggers.ts'

/** The jobs at work, each with what stops it. */
const firing = new Map<string, { controller: AbortController; end: Promise<void> }>()
/** Jobs whose trigger is being looked at: one look may take longer than a tick. */
const looking = new Set<string>()

export const isFiring = (id: string): boolean => firing.has(id)
export const countFiring = (): number => firing.size

/** False when the job is not at work. */
export function cancelFire(id: string): boolean {
  const found = firing.get(id)
  found?.controller.abort()
  return found !== undefined
}

/** Settles when no job is at work any more. */
export async function endFires(): Promise<void> {
  const ending = [...firing.values()]
  for (const { controller } of ending) controller.abort()
  await Promise.all(ending.map(({ end }) => end))
}

/** Looks at every job once, and starts those that are due. */
export function tick(now: number): void {
  for (const listed of scheduledJobs()) {
    const job = withoutFuture(listed, now)
    if (job !== listed) noteJob(job.id, job)
    if (job.enabled && !isFiring(job.id)) void lookAt(job, now)
  }
}

async function lookAt(job: ScheduleJob, now: number): Promise<void> {
  const slot = dueSlot(job, now)
  if (slot > 0) return fireJob(job.id, slot)
  const { kind } = job.trigger ?? {}
  const look = kind === 'file-watch' ? fileWatchFired : kind === 'ci-failure' ? ciFailureFired : null
  if (!look || looking.has(job.id)) return
  looking.add(job.id)
  const hasFired = await look(job, now).finally(() => looking.delete(job.id))
  if (hasFired && jobOf(job.id)?.enabled) await fireJob(job.id, slotOf(now))
}

/** Does a job now, for this minute. Nothing happens when it is at work already, or gone. Never rejects. */
export function fireJob(id: string, slot: number): Promise<void> {
  const job = jobOf(id)
  if (!job || isFiring(id)) return Promise.resolve()
  if (!job.workspace) {
    const message = 'no workspace configured'
    const lastRun = Date.now()
    noteJob(id, { lastRun, lastFireSlot: slot, ...failure(job, message) })
    noteEvent(job, 'error', lastRun, { message })
    return Promise.resolve()
  }
  const controller = new AbortController()
  // Marked before anything is waited for, so that nobody else can start it too.
  const end = Promise.resolve()
    .then(() => carryOut(job, slot, controller.signal))
    .finally(() => firing.delete(id))
  firing.set(id, { controller, end })
  return end
}

async function carryOut(job: ScheduleJob, slot: number, signal: AbortSignal): Promise<void> {
  const { id, name } = job
  const started = Date.now()
  noteJob(id, {
    lastStatus: 'running',
    lastRun: started,
    lastMessage: undefined,
    lastError: undefined,
    lastFireSlot: slot,
  })
  noteEvent(job, 'running', started)
  const counted = () => ({
    runCount: (job.runCount ?? 0) + 1,
    lastDurationMs: Math.max(0, Date.now() - started),
  })
  try {
    const run = await runHeadlessAgent(job, signal)
    const verdict = run.ok ? await proofGate(job, signal) : null
    // It was stopped while its work was looked at.
    const isOk = verdict !== null && verdict !== 'gate-failed' && !signal.aborted
    const message = verdict && !signal.aborted ? MESSAGES[verdict](run.summary) : run.summary.slice(0, 300)
    const error = verdict && !signal.aborted ? message : run.error || run.summary || 'run failed'
    await forgetLast(job)
    noteJob(id, {
      ...counted(),
      sessionId: run.sessionId,
      ...(isOk ? { lastStatus: 'ok', consecutiveErrors: 0 } : failure(job, message, error)),
      lastMessage: message,
    })
    void notifyScheduleDone(name, isOk)
    noteEvent(job, isOk ? 'ok' : 'error', Date.now(), { sessionId: run.sessionId, message: message || error })
  } catch (fault) {
    const message = messageOf(fault).slice(0, 300)
    noteJob(id, { ...counted(), ...failure(job, message) })
    noteEvent(job, 'error', Date.now(), { message })
  }
}

const failure = ({ consecutiveErrors = 0 }: ScheduleJob, lastMessage: string, lastError = lastMessage) =>
  ({ lastStatus: 'error', lastMessage, lastError, consecutiveErrors: consecutiveErrors + 1 }) as const

/**
 * A job that runs every minute would push the user's own conversations off the list: only its last one is kept, and
 * those that the user has gone on with.
 */
async function forgetLast({ sessionId, lastRun = 0, lastDurationMs = 0 }: ScheduleJob): Promise<void> {
  const last = sessionId ? await load(sessionId) : null
  if (!sessionId || !last || last.updatedAt > lastRun + lastDurationMs) return
  await remove(sessionId)
  forgetSession(sessionId)
}
