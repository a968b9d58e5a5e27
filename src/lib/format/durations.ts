import { twoDigits } from './twoDigits.ts'

const SECOND = 1000
const MINUTE = 60 * SECOND

/** How long a step took: "350ms", "2.5s". */
export const formatStepTime = (ms: number): string =>
  ms < SECOND ? `${Math.round(Math.max(0, ms))}ms` : tenths(ms)

/** How long something has been going on: "59s", "1m 05s". */
export function formatElapsed(ms: number): string {
  const seconds = Math.floor(Math.max(0, ms) / SECOND)
  if (seconds < 60) return `${seconds}s`
  return `${Math.floor(seconds / 60)}m ${twoDigits(seconds % 60)}s`
}

/** How long a reply took: "2.3s", "1m 05s". */
export const formatReplyTime = (ms: number): string =>
  ms < MINUTE ? tenths(Math.max(0, ms)) : formatElapsed(ms)

/** How long a task took: "950ms", "12s", "1m 1s", "2h 5m"; "—" for what is no length of time. */
export function formatDurationMs(ms: number): string {
  if (!(Number.isFinite(ms) && ms >= 0)) return '—'
  if (ms < SECOND) return `${Math.round(ms)}ms`
  const seconds = Math.floor(ms / SECOND)
  const minutes = Math.floor(seconds / 60)
  if (minutes === 0) return `${seconds}s`
  return minutes < 60 ? `${minutes}m ${seconds % 60}s` : `${Math.floor(minutes / 60)}h ${minutes % 60}m`
}

/** How long the program has been running: "59s", "1m", "1h 5m". */
export function formatUptime(seconds: number): string {
  const minutes = Math.floor(seconds / 60)
  if (minutes === 0) return `${Math.floor(seconds)}s`
  return minutes < 60 ? `${minutes}m` : `${Math.floor(minutes / 60)}h ${minutes % 60}m`
}

/** "01:05" */
export const formatClock = (seconds: number): string =>
  `${twoDigits(Math.floor(seconds / 60))}:${twoDigits(Math.floor(seconds) % 60)}`

const tenths = (ms: number): string => `${(ms / SECOND).toFixed(1)}s`
