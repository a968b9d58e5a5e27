import { CRON_MACROS, type Cron, cronMatches, nextCronRun, readCronExpression } from '../../../shared/cron.ts'
import type { ScheduleJob } from '../../../shared/schedule.ts'

const MINUTE_MS = 60_000
/** A run that was missed by more than this is not made up for. */
const LOOKBACK_MS = 90 * MINUTE_MS

const { '@midnight': _, ...MACROS } = CRON_MACROS

/** Read once for each job: a tick looks back over ninety minutes. */
const read = new Map<string, Cron | null>()

export function cronOf(expression: string): Cron | null {
  const known = read.get(expression)
  if (known !== undefined) return known
  const cron = readCronExpression(expression, MACROS)
  if (read.size > 200) read.clear()
  read.set(expression, cron)
  return cron
}

export const slotOf = (time: number): number => Math.floor(time / MINUTE_MS) * MINUTE_MS

const isClockJob = ({ trigger }: ScheduleJob): boolean => !trigger || trigger.kind === 'cron'

/** When the job runs next, as the list shows it. Nobody knows that of a job that waits for something to happen. */
export function withNextRun({ nextRun, ...job }: ScheduleJob, now: number): ScheduleJob {
  const next = isClockJob(job) ? nextCronRun(job.cron, now) : 0
  return { ...job, ...(next > 0 && { nextRun: next }) }
}

/** The newest minute for which a job of the clock should run now and has not yet; 0 for none. */
export function dueSlot(job: ScheduleJob, now: number): number {
  const cron = cronOf(job.cron)
  if (!cron || !isClockJob(job)) return 0
  const last = job.lastFireSlot ?? (job.lastRun ?? job.createdAt) - MINUTE_MS
  const first = Math.max(last + 1, now - LOOKBACK_MS)
  for (let slot = slotOf(now); slot >= first; slot -= MINUTE_MS)
    if (cronMatches(cron, new Date(slot))) return slot
  return 0
}

/** A clock that once ran ahead leaves times that would silence the job until they come. */
export function withoutFuture(job: ScheduleJob, now: number): ScheduleJob {
  const ahead = (['createdAt', 'lastRun', 'lastFireSlot'] as const).filter(
    (field) => (job[field] ?? 0) > now + MINUTE_MS,
  )
  if (ahead.length === 0) return job
  return { ...job, ...Object.fromEntries(ahead.map((field) => [field, slotOf(now)])) }
}
