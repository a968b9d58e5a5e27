/*
 * Turns a file's size and time into short display texts, with a fallback for values that cannot be
 * shown.
 */
import { formatDay, formatTimeOfDay } from '../../../lib/format/timeOfDay.ts'

const KB = 1024
const MB = KB * KB

/** Empty for a file whose size nobody knows. */
export function formatLibrarySize(bytes: number | undefined): string {
  if (bytes === undefined || !Number.isFinite(bytes)) return ''
  // 1536 bytes become `2 KB`, rounded to whole units; 1572864 bytes become `1.5 MB`.
  if (bytes < KB) return `${bytes} B`
  return bytes < MB ? `${Math.round(bytes / KB)} KB` : `${(bytes / MB).toFixed(1)} MB`
}

/** "May 3 · 09:05 AM" */
export const formatLibraryDate = (time: number, language: string): string =>
  Number.isNaN(new Date(time).getTime())
    ? '—'
    : `${formatDay(time, language)} · ${formatTimeOfDay(time, language)}`
