import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { clampCount, dayName, lastRecord, readWindow } from './files.ts'
import { tracesFolder } from './trace.ts'

const TAIL_BYTES = 16 * 1024
const DAY_MS = 86_400_000

export interface FailureStats {
  total: number
  failures: number
  /** How often each failure was the end of a run. */
  byFailure: Record<string, number>
}

/** Why runs failed in the last days. A run without a proper end counts in the total alone. */
export function failureStats(days = 30): FailureStats {
  const stats: FailureStats = { total: 0, failures: 0, byFailure: {} }
  const now = Date.now()
  for (let age = 0; age < clampCount(days, 30, 366); age++) {
    for (const file of tracesOf(dayName(now - age * DAY_MS))) {
      stats.total += 1
      const failure = failureOf(file)
      if (!failure) continue
      const key = failure.split('\n', 1)[0]?.trim().slice(0, 120) || 'unknown'
      stats.failures += 1
      stats.byFailure[key] = (stats.byFailure[key] ?? 0) + 1
    }
  }
  return stats
}

function tracesOf(day: string): string[] {
  const folder = join(tracesFolder(), day)
  try {
    const names = readdirSync(folder).filter((name) => name.startsWith('trace-') && name.endsWith('.jsonl'))
    return names.map((name) => join(folder, name))
  } catch {
    return []
  }
}

function failureOf(file: string): string | null {
  try {
    const end = lastRecord(readWindow(file, TAIL_BYTES, 'end').text)
    return end?.type === 'footer' && end.ok === false && typeof end.failure === 'string' ? end.failure : null
  } catch {
    return null
  }
}
