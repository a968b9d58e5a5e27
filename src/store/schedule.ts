import { isRecord } from '../../shared/base/isRecord.ts'
import type { ScheduleJob, ScheduleJobInput } from '../../shared/schedule.ts'
import type { Slice } from './appStore.ts'
import { ask, bridgeCall } from './bridge.ts'
import { tell } from './tell.ts'

export interface ScheduleActions {
  /** Fails with the reason when the list can't be read; the last one stays. */
  readJobs(): Promise<ScheduleJob[]>
  /** The same for those who can do without a newer list. */
  loadJobs(): Promise<void>
  scheduleAdd(job: ScheduleJobInput): Promise<void>
  scheduleRemoveJob(id: string): Promise<void>
  scheduleToggleJob(id: string, enabled: boolean): Promise<void>
  scheduleRunJobNow(id: string): Promise<void>
  /** Asks for the list of jobs, or takes the wish back. */
  setScheduled(open: boolean): void
}

export const scheduleSlice: Slice<ScheduleActions> = (set, get) => {
  /** Shows a change before the main half has confirmed it. The next list puts it right. */
  const expect = (id: string, change: Partial<ScheduleJob>) =>
    set((s) => ({
      scheduledJobs: s.scheduledJobs.map((job) => (job.id === id ? { ...job, ...change } : job)),
    }))

  return {
    async readJobs() {
      const answer: unknown = await ask('scheduleList')
      if (!Array.isArray(answer)) throw new Error('The answer is no list of jobs.')
      const scheduledJobs: ScheduleJob[] = answer.filter((job) => isRecord(job) && job.id)
      set({ scheduledJobs })
      return scheduledJobs
    },

    async loadJobs() {
      await get()
        .readJobs()
        .catch(() => {})
    },

    async scheduleAdd(job) {
      try {
        await ask('scheduleAdd', job)
        await get().loadJobs()
      } catch {
        tell(get, 'Could not create the scheduled job', 'تعذّر إنشاء المهمة المجدولة')
      }
    },

    async scheduleRemoveJob(id) {
      try {
        await ask('scheduleRemove', id)
        await get().loadJobs()
      } catch {
        tell(get, 'Could not delete the job', 'تعذّر حذف المهمة')
      }
    },

    async scheduleToggleJob(id, enabled) {
      expect(id, { enabled })
      await bridgeCall('scheduleToggle', id, enabled)
      await get().loadJobs()
    },

    async scheduleRunJobNow(id) {
      expect(id, { lastStatus: 'running' })
      const answer = await bridgeCall('scheduleRunNow', id)
      if (answer?.ok) tell(get, 'Job launched', 'أُطلقت المهمة الآن')
      else tell(get, 'Could not run the job', 'تعذّر تشغيل المهمة')
      await get().loadJobs()
    },

    setScheduled(scheduledOpen) {
      set({ scheduledOpen })
      if (!scheduledOpen) return
      // The page of the sessions shows the jobs, and an open preview would hide it.
      if (get().previewOpen) get().setPreviewOpen(false)
      set({ rail: 'sessions' })
      void get().loadJobs()
    },
  }
}
