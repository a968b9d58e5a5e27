import type { ScheduleJob, ScheduleJobInput } from '../schedule.ts'
import { type Reply, request } from './member.ts'

export const SCHEDULE = {
  scheduleList: request<() => ScheduleJob[]>('plm:schedule:list'),
  scheduleAdd: request<(job: ScheduleJobInput) => ScheduleJob>('plm:schedule:add'),
  scheduleRemove: request<(id: string) => boolean>('plm:schedule:remove'),
  scheduleToggle: request<(id: string, enabled: boolean) => unknown>('plm:schedule:toggle'),
  scheduleRunNow: request<(id: string) => Reply>('plm:schedule:runNow'),
  scheduleWebhook: request<() => unknown>('plm:schedule:webhook'),
  scheduleStatus: request<() => unknown>('plm:schedule:status'),
  scheduleEvents: request<(limit?: number) => unknown>('plm:schedule:events'),
  scheduleCancel: request<(id: string) => boolean>('plm:schedule:cancel'),
}
