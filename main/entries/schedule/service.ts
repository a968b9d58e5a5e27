/*
 * Runs the schedule as a service: it loads the jobs, ticks on a timer, listens for webhook calls
 * and answers the requests of the interface. Ticks, manual starts and webhook calls all end in
 * fireJob, which starts no job twice at once. The timer and the quitting flag are shared by start,
 * shutdown and status, and the flag also turns webhook calls away. Changes to the list go through
 * changeJobs before a run is cancelled.
 */
import { randomUUID } from 'node:crypto'
import { stat } from 'node:fs/promises'
import { isRecord } from '../../../shared/base/isRecord.ts'
import { trimmedText } from '../../../shared/base/text.ts'
import type { SCHEDULE } from '../../../shared/bridge/schedule.ts'
import type { ModelConfig } from '../../../shared/models/providers.ts'
import type { ScheduleJob, SchedulerStatus } from '../../../shared/schedule.ts'
import type { Forwards } from '../../ipc/forwards.ts'
import { textOf } from '../../ipc/hub.ts'
import { logLine } from '../../services/log/log.ts'
import { cronOf, slotOf, withNextRun } from './due.ts'
import { cancelFire, countFiring, endFires, fireJob, isFiring, tick } from './fire.ts'
import { modeOf, nameOf, normalizeTrigger } from './sanitize.ts'
import {
  changeJobs,
  jobOf,
  loadSchedule,
  MAX_JOBS,
  scheduledJobs,
  scheduleEvents,
  storePath,
} from './store.ts'
import { startWebhookListener, stopWebhookListener, webhookState, webhookUrl } from './webhook.ts'
import { webhookToken } from './webhookToken.ts'

const TICK_MS = 30_000
const MAX_LISTED = 50

let timer: NodeJS.Timeout | null = null
let isQuitting = false
/** A program goes on with the time zone that it began with, unless it is told to look again. */
const hasOwnZone = process.env.TZ !== undefined

/** With the program's start. From now on jobs run when they are due. */
export async function initScheduleService(port?: number): Promise<void> {
  isQuitting = false
  // Loaded before the timer and the listener start, so that both find the jobs in place.
  loadSchedule(Date.now())
  // A second start must not leave two timers ticking.
  clearInterval(timer ?? undefined)
  timer = setInterval(() => {
    // Deleting the variable makes Node read the system's zone again. A zone given from outside is
    // left alone, or it would be lost.
    if (!hasOwnZone) delete process.env.TZ
    tick(Date.now())
  }, TICK_MS).unref()
  await startWebhookListener(trigger, port)
  const { error } = webhookState()
  const webhook = error ? `webhook listener not bound (${error})` : `webhook listener on ${webhookUrl()}`
  logLine('info', 'varova-schedule', `${scheduledJobs().length} job(s) loaded · ${webhook}`)
}

export async function shutdownScheduleService(): Promise<void> {
  // Set before anything is waited for: endFires stops only the jobs at work when it is called, so
  // no webhook call may start another one after that.
  isQuitting = true
  clearInterval(timer ?? undefined)
  timer = null
  await Promise.all([stopWebhookListener(), endFires()])
}

export const scheduleHandlers: Forwards<typeof SCHEDULE> = {
  scheduleList: () => scheduledJobs().map((job) => withNextRun(job, Date.now())),
  scheduleAdd: addJob,
  scheduleRemove: (id) => removeJob(textOf(id)),
  scheduleToggle: (id, enabled) => toggleJob(textOf(id), enabled === true),
  scheduleRunNow: (id) => runNow(textOf(id)),
  scheduleCancel: (id) => cancelFire(textOf(id)),
  scheduleStatus: status,
  scheduleEvents(limit) {
    // A limit of 0 becomes 1 and 500 becomes 50. The lower bound matters, as slice(-0) would
    // return the whole list.
    const count = typeof limit === 'number' ? Math.min(MAX_LISTED, Math.max(1, limit)) : MAX_LISTED
    return scheduleEvents().slice(-count).reverse()
  },
  scheduleWebhook: () => ({ url: webhookUrl(), token: webhookToken(), ...webhookState() }),
}

async function addJob(given: unknown): Promise<ScheduleJob> {
  const asked = isRecord(given) ? given : {}
  const [prompt, workspace, cron] = [asked.prompt, asked.workspace, asked.cron].map(trimmedText)
  if (!prompt) throw new Error('PROMPT_REQUIRED')
  if (!workspace) throw new Error('WORKSPACE_REQUIRED')
  const folder = await stat(workspace).catch(() => null)
  if (!folder?.isDirectory()) throw new Error('WORKSPACE_NOT_FOUND')
  if (!cron || !cronOf(cron)) throw new Error('INVALID_CRON')
  // Nothing is waited for from here until the job is in the list, so two requests at once can't
  // both take the last place.
  if (scheduledJobs().length >= MAX_JOBS) throw new Error('TOO_MANY_JOBS')
  const trigger = normalizeTrigger(asked.trigger)
  const { model } = asked
  // A model is kept only when it names one; without it the run uses the model in the settings.
  const job: ScheduleJob = {
    id: randomUUID(),
    name: nameOf(asked.name),
    prompt,
    workspace,
    cron,
    enabled: asked.enabled !== false,
    mode: modeOf(asked.mode),
    ...(isRecord(model) && trimmedText(model.model) && { model: model as unknown as ModelConfig }),
    ...(trigger && { trigger }),
    createdAt: Date.now(),
    runCount: 0,
    consecutiveErrors: 0,
  }
  changeJobs((jobs) => [...jobs, job])
  return withNextRun(job, Date.now())
}

function removeJob(id: string): boolean {
  if (!jobOf(id)) return false
  // Comes before the cancelling: if the change can't be written this throws, and the job stays
  // listed with its run undisturbed.
  changeJobs((jobs) => jobs.filter((job) => job.id !== id))
  cancelFire(id)
  return true
}

function toggleJob(id: string, enabled: boolean): ScheduleJob | undefined {
  if (!jobOf(id)) return undefined
  changeJobs((jobs) => jobs.map((job) => (job.id === id ? { ...job, enabled } : job)))
  // Switching off also stops a run at work, while switching on starts nothing by itself.
  if (!enabled) cancelFire(id)
  const job = jobOf(id)
  return job && withNextRun(job, Date.now())
}

function runNow(id: string): { ok: true } | { ok: false; error: string } {
  // The checks are made here too because fireJob gives no reason when it does nothing. A disabled
  // job may still be started by hand.
  const job = jobOf(id)
  if (!job) return { ok: false, error: 'JOB_NOT_FOUND' }
  if (isFiring(id)) return { ok: false, error: 'ALREADY_RUNNING' }
  if (!job.workspace) return { ok: false, error: 'NO_WORKSPACE' }
  // The slot is noted as the last one, so a start at 10:04:20 also uses up 10:04 and a later tick
  // doesn't repeat that minute.
  void fireJob(id, slotOf(Date.now()))
  return { ok: true }
}

/** From a program on this machine. */
function trigger(id: string): 'JOB_NOT_FOUND' | 'NOT_ACCEPTABLE' | null {
  const job = jobOf(id)
  if (!job) return 'JOB_NOT_FOUND'
  // Unlike a start by hand, a webhook call can't run a disabled job.
  if (!job.enabled || isQuitting || isFiring(id)) return 'NOT_ACCEPTABLE'
  void fireJob(id, slotOf(Date.now()))
  return null
}

function status(): SchedulerStatus {
  const { listening, port, error } = webhookState()
  return {
    running: timer !== null && !isQuitting,
    quitting: isQuitting,
    jobCount: scheduledJobs().length,
    inFlight: countFiring(),
    webhookListening: listening,
    webhookPort: port,
    webhookError: error,
    storePath: storePath(),
    eventSeq: scheduleEvents().at(-1)?.seq ?? 0,
    tickMs: TICK_MS,
    observed: scheduleEvents().some((event) => event.status !== 'running'),
  }
}
