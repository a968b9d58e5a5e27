/*
 * Declares the typed calls for scheduled jobs and for the scheduler's own status, events and
 * webhook.
 */
import type {
  ScheduleEvent,
  ScheduleJob,
  ScheduleJobInput,
  SchedulerStatus,
  ScheduleWebhook,
} from '../schedule.ts'
import { type Reply, request } from './member.ts'

/**
 * `scheduleToggle` may give undefined in place of a job, so its result needs a check. A false from
 * `scheduleRemove` or `scheduleCancel` carries no reason, while `scheduleRunNow` answers with a
 * `Reply`.
 */
export const SCHEDULE = {
  scheduleList: request<() => ScheduleJob[]>('plm:schedule:list'),
  scheduleAdd: request<(job: ScheduleJobInput) => ScheduleJob>('plm:schedule:add'),
  scheduleRemove: request<(id: string) => boolean>('plm:schedule:remove'),
  scheduleToggle: request<(id: string, enabled: boolean) => ScheduleJob | undefined>('plm:schedule:toggle'),
  scheduleRunNow: request<(id: string) => Reply>('plm:schedule:runNow'),
  scheduleWebhook: request<() => ScheduleWebhook>('plm:schedule:webhook'),
  scheduleStatus: request<() => SchedulerStatus>('plm:schedule:status'),
  scheduleEvents: request<(limit?: number) => ScheduleEvent[]>('plm:schedule:events'),
  scheduleCancel: request<(id: string) => boolean>('plm:schedule:cancel'),
}
