import type { ScheduleJobInput } from '../../../../shared/schedule.ts'
import { useAppStore } from '../../../store/appStore.ts'

interface Saved {
  ok: boolean
  /** The key of the text that says how it went; null when that has been told. */
  text: string | null
}

/** Adds a job. An edited one takes the place of the old one, which stays until the new one is really there. */
export async function saveJob(input: ScheduleJobInput, oldId?: string): Promise<Saved> {
  const { loadJobs, scheduleAdd, scheduleRemoveJob } = useAppStore.getState()
  const jobs = () => useAppStore.getState().scheduledJobs
  await loadJobs()
  const known = new Set(jobs().map(({ id }) => id))
  await scheduleAdd(input)
  await loadJobs()
  const isThere = jobs().some(
    ({ id, prompt, cron }) => !known.has(id) && prompt === input.prompt && cron === input.cron,
  )
  if (!oldId) return { ok: isThere, text: isThere ? 'sched.created' : 'sch.createFailed' }
  if (!isThere) return { ok: false, text: 'sch.editFailed' }
  await scheduleRemoveJob(oldId)
  const isReplaced = !jobs().some(({ id }) => id === oldId)
  return { ok: true, text: isReplaced ? 'sch.recreated' : null }
}
