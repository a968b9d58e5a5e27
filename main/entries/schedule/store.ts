import { join } from 'node:path'
import { isRecord } from '../../../shared/base/isRecord.ts'
import { messageOf } from '../../../shared/base/messageOf.ts'
import type { ScheduleEvent, ScheduleJob } from '../../../shared/schedule.ts'
import { platform } from '../../platform/index.ts'
import { jsonStore } from '../../services/files/jsonStore.ts'
import { logLine } from '../../services/log/log.ts'
import { withoutFuture } from './due.ts'
import { sanitizeJob } from './sanitize.ts'

/* The jobs and what has become of them, in the memory of the program and on its disk. */

export const MAX_JOBS = 100
const MAX_EVENTS = 50
const MAX_KEYS = 100
const MAX_MESSAGE = 300

const fileOf = (name: string) => () => join(platform().paths.userData(), name)
const listOf =
  <T>(read: (rows: unknown[]) => T[]) =>
  (raw: unknown): T[] | null =>
    Array.isArray(raw) ? read(raw) : null

export const storePath = fileOf('schedules.json')
const jobsFile = jsonStore(storePath, listOf(readJobs), () => [])
const eventsFile = jsonStore(
  fileOf('schedules-events.json'),
  listOf((rows) => rows.filter(isEvent).slice(-MAX_EVENTS)),
  () => [],
)
const keysFile = jsonStore(
  fileOf('schedules-ci-fired.json'),
  listOf((rows) => rows.filter((key) => typeof key === 'string')),
  () => [],
)

let jobs: readonly ScheduleJob[] = []
let events: readonly ScheduleEvent[] = []

/** In the order in which they were added. */
export const scheduledJobs = (): readonly ScheduleJob[] => jobs
export const jobOf = (id: string): ScheduleJob | undefined => jobs.find((job) => job.id === id)
/** The oldest first. */
export const scheduleEvents = (): readonly ScheduleEvent[] => events

/** With the program's start. */
export function loadSchedule(now: number): void {
  jobs = jobsFile.read().map((job) => withoutFuture(endCutOff(job), now))
  events = eventsFile.read()
}

/** Changes the list. What can't be written has not happened: this throws, and everything is as before. */
export function changeJobs(change: (jobs: readonly ScheduleJob[]) => ScheduleJob[]): void {
  const changed = change(jobs)
  jobsFile.change(() => changed)
  jobs = changed
}

/** Notes what has become of a job. That goes on in memory where the disk is full. Nothing happens for one that is gone. */
export function noteJob(
  id: string,
  change: { [Field in keyof ScheduleJob]?: ScheduleJob[Field] | undefined },
): void {
  jobs = jobs.map((job) => (job.id === id ? ({ ...job, ...change } as ScheduleJob) : job))
  attempt(() => jobsFile.change(() => [...jobs]))
}

export function noteEvent(
  { id, name }: ScheduleJob,
  status: ScheduleEvent['status'],
  at: number,
  { message, ...more }: { sessionId?: string; message?: string } = {},
): ScheduleEvent {
  const event: ScheduleEvent = {
    seq: (events.at(-1)?.seq ?? 0) + 1,
    jobId: id,
    ...(name && { jobName: name }),
    status,
    at,
    ...more,
    ...(message && { message: message.slice(0, MAX_MESSAGE) }),
  }
  events = [...events, event].slice(-MAX_EVENTS)
  attempt(() => eventsFile.change(() => [...events]))
  noteJob(id, { lastEvent: event })
  platform().send('plm:schedule-event', event)
  return event
}

/** Whether this failure is new. One that can't be remembered counts as known: it would fire for ever. */
export function rememberFailure(key: string): boolean {
  let isNew = false
  try {
    keysFile.change((keys) => {
      isNew = !keys.includes(key)
      return isNew ? [...keys, key].slice(-MAX_KEYS) : keys
    })
    return isNew
  } catch {
    return false
  }
}

function attempt(write: () => unknown): void {
  try {
    write()
  } catch (error) {
    logLine('warn', 'varova-schedule', `could not persist: ${messageOf(error)}`)
  }
}

function readJobs(rows: unknown[]): ScheduleJob[] {
  const now = Date.now()
  const read = rows.map((row) => {
    const job = sanitizeJob(row, now)
    const name = isRecord(row) ? String(row.name ?? row.id) : 'a row'
    if (!job) logLine('warn', 'varova-schedule', `${name} is no job any more and was dropped`)
    return job
  })
  return read.filter((job) => job !== null).slice(0, MAX_JOBS)
}

/** The program ended while it ran. */
function endCutOff(job: ScheduleJob): ScheduleJob {
  if (job.lastStatus !== 'running') return job
  const reason = 'interrupted by restart'
  return { ...job, lastStatus: 'error', lastError: reason, lastMessage: reason }
}

function isEvent(row: unknown): row is ScheduleEvent {
  return isRecord(row) && typeof row.seq === 'number'
}
