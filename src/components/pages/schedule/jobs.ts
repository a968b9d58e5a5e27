import { CRON_MACROS, readCronExpression } from '../../../../shared/cron.ts'
import type {
  ScheduleEvent,
  ScheduleJob,
  ScheduleJobInput,
  ScheduleWebhook,
} from '../../../../shared/schedule.ts'

/** What runs next comes first. A job that no clock starts, or never again, comes last. */
export const jobsByNextRun = (jobs: readonly ScheduleJob[]): ScheduleJob[] =>
  jobs.toSorted((a, b) => (a.nextRun || Infinity) - (b.nextRun || Infinity) || 0)

/** The job that the countdown is for. */
export const nextJobOf = (sorted: readonly ScheduleJob[]): ScheduleJob | undefined =>
  sorted.find(({ enabled, nextRun }) => enabled && nextRun)

export const newestEventOf = (jobs: readonly ScheduleJob[]): ScheduleEvent | undefined =>
  jobs.flatMap(({ lastEvent }) => lastEvent ?? []).toSorted((a, b) => b.seq - a.seq)[0]

const RECENT = 8
export const recentRunsOf = (jobs: readonly ScheduleJob[]): ScheduleJob[] =>
  jobs
    .filter(({ lastRun }) => lastRun)
    .toSorted((a, b) => (b.lastRun ?? 0) - (a.lastRun ?? 0))
    .slice(0, RECENT)

/** What the editor holds. */
export interface JobForm
  extends Pick<ScheduleJob, 'name' | 'prompt' | 'cron' | 'workspace' | 'mode' | 'enabled'> {
  /** Of the job that is edited. */
  id?: string
}

export const newForm = (workspace: string): JobForm => ({
  name: '',
  prompt: '',
  cron: '@daily',
  workspace,
  mode: 'autoEdit',
  enabled: true,
})

export const formOf = ({ id, name, prompt, cron, workspace, mode, enabled }: ScheduleJob): JobForm => ({
  id,
  name,
  prompt,
  cron,
  workspace,
  mode: mode ?? 'autoEdit',
  enabled,
})

/** The job that a form asks for, in the open folder unless it names another. */
export function inputOf({ id: _, ...form }: JobForm, openFolder: string): ScheduleJobInput {
  const cron = form.cron.trim()
  return {
    ...form,
    name: form.name.trim(),
    prompt: form.prompt.trim(),
    // The one word that the scheduler does not know.
    cron: (cron.toLowerCase() === '@midnight' && CRON_MACROS['@midnight']) || cron,
    workspace: (form.workspace || openFolder).trim(),
  }
}

/** The text that says what is missing; null when nothing is. */
export function faultOf({ name, prompt, cron, workspace }: ScheduleJobInput): string | null {
  if (!name || !prompt || !cron) return 'sched.required'
  if (!workspace) return 'misc.notify.noWorkspace'
  return readCronExpression(cron) ? null : 'sch.badCron'
}

/** Where a program on this machine starts the job; without one, the address for all of them. */
export const triggerAddress = ({ url, token }: Pick<ScheduleWebhook, 'url' | 'token'>, id?: string): string =>
  `${id ? url.replace('<jobId>', encodeURIComponent(id)) : url}?token=${token}`
