/*
 * Gives the texts for scheduled jobs: a stamp for the state, the time of a run and a countdown.
 * Each is worked out from its arguments alone, with the current time as the default for `now`.
 */
import type { ScheduleJob } from '../../../shared/schedule.ts'
import type { Translate } from '../../i18n/translator.ts'
import { twoDigits } from './twoDigits.ts'

/** How a job stands, with the tone of its stamp. */
export function jobStatusStamp(
  { enabled, lastStatus }: ScheduleJob,
  t: Translate,
): { label: string; tone: 'default' | 'acc' | 'bad' } {
  // Comes first, so a job that is switched off reads as paused even if its last run failed or is
  // still marked as running.
  if (!enabled) return { label: t('sched.state.paused'), tone: 'default' }
  if (lastStatus === 'running') return { label: t('sched.state.running'), tone: 'acc' }
  if (lastStatus === 'error') return { label: t('sched.state.err'), tone: 'bad' }
  return { label: t('sched.state.active'), tone: 'default' }
}

const TIME = { hour: '2-digit', minute: '2-digit' } as const

/** The time of today's runs; of all others the day as well. */
export function formatRunTime(time: number | undefined, now = Date.now()): string {
  // Undefined and 0 both mean that there is no time to show.
  if (!time) return '—'
  const date = new Date(time)
  // Compares calendar days in local time, not a span of 24 hours: at 00:10, a run from 23:59
  // already gets its day.
  const isToday = date.toDateString() === new Date(now).toDateString()
  return date.toLocaleString([], isToday ? TIME : { month: 'short', day: 'numeric', ...TIME })
}

/** "00:01:30", "1d 02:00:05" */
export function formatCountdown(ms: number): string {
  const seconds = Math.floor(Math.max(0, ms) / 1000)
  const days = Math.floor(seconds / 86_400)
  // Whole days are taken out of the hours: 93,605 seconds are 26 hours, which leaves 2 beside
  // "1d".
  const clock = [Math.floor(seconds / 3600) % 24, Math.floor(seconds / 60) % 60, seconds % 60]
  return (days ? `${days}d ` : '') + clock.map(twoDigits).join(':')
}
