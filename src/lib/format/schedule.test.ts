/*
 * Checks the countdown, the run time and the status stamp of scheduled jobs.
 */
import { expect, test } from 'vitest'
import type { ScheduleJob } from '../../../shared/schedule.ts'
import { makeTranslator } from '../../i18n/translator.ts'
import { formatCountdown, formatRunTime, jobStatusStamp } from './schedule.ts'

// 93,605,000 ms are one day and 7205 seconds, hence 02:00:05.
test.each([
  [-5, '00:00:00'],
  [999, '00:00:00'],
  [90_000, '00:01:30'],
  [86_400_000, '1d 00:00:00'],
  [93_605_000, '1d 02:00:05'],
])('%i ms: %s', (ms, text) => {
  expect(formatCountdown(ms)).toBe(text)
})

test('a run of another day says which', () => {
  // Ten past midnight, so eleven minutes earlier is 23:59 on the 6th. The patterns leave the hour
  // open because its form depends on the locale.
  const now = new Date(2030, 4, 7, 0, 10).getTime()
  const [today, yesterday, none] = [now + 60_000, now - 11 * 60_000, 0].map((time) =>
    formatRunTime(time, now),
  )
  expect(today).toMatch(/^\d\d:11/)
  expect(yesterday).toMatch(/6.*\d\d:59/)
  expect(none).toBe('—')
})

// A paused job hides its last error.
test.each<[Partial<ScheduleJob>, string]>([
  [{ enabled: false, lastStatus: 'error' }, 'PAUSED default'],
  [{ enabled: true, lastStatus: 'running' }, 'RUNNING acc'],
  [{ enabled: true, lastStatus: 'error' }, 'ERR bad'],
  [{ enabled: true }, 'ACTIVE default'],
])('the job %o: %s', (job, stamp) => {
  const { label, tone } = jobStatusStamp(job as ScheduleJob, makeTranslator('en'))
  expect(`${label} ${tone}`).toBe(stamp)
})
