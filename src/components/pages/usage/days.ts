import type { UsageDay } from '../../../../shared/settings/settings.ts'
import { formatUsd } from '../../../lib/format/money.ts'
import { nonNegativeNumber } from '../../../lib/usage.ts'

/** A day of the chart. */
export interface DayBucket {
  /** "2026-02-28" */
  key: string
  /** The day of the month. */
  label: string
  runs: number
  tokens: number
  costUsd: number
  isToday: boolean
}

const DAYS = 14
const DAY_MS = 24 * 60 * 60 * 1000
const DAYS_PER_MONTH = 30.4
/** What scales a chart of days that have cost nothing. */
const LEAST_COST = 1e-6

/** The usage log counts by the days of UTC, and so does whatever is drawn from it. */
export const dayKey = (time: number): string => new Date(time).toISOString().slice(0, 10)

/** The last fourteen days, the oldest first. A day that the log doesn't have cost nothing. */
export function lastDays(log: readonly UsageDay[], today: string): DayBucket[] {
  const logged = new Map(log.map((day) => [day.date, day]))
  return Array.from({ length: DAYS }, (_, at) => {
    const key = dayKey(Date.parse(today) - (DAYS - 1 - at) * DAY_MS)
    const day = logged.get(key)
    return {
      key,
      label: String(Number(key.slice(8))),
      runs: nonNegativeNumber(day?.runs),
      tokens: nonNegativeNumber(day?.tokens),
      costUsd: nonNegativeNumber(day?.costUsd),
      isToday: key === today,
    }
  })
}

/** Averages are those of all fourteen days, whether something ran or not. */
export function summaryOf(days: readonly DayBucket[]) {
  const sum = (of: (day: DayBucket) => number) => days.reduce((total, day) => total + of(day), 0)
  const runs = sum((day) => day.runs)
  const costPerDay = sum((day) => day.costUsd) / days.length
  return {
    runs,
    tokens: sum((day) => day.tokens),
    runsPerDay: runs / days.length,
    costPerDay,
    costPerMonth: costPerDay * DAYS_PER_MONTH,
  }
}

export const largestCost = (days: readonly DayBucket[]): number =>
  Math.max(LEAST_COST, ...days.map((day) => day.costUsd))

/** "2026-02-28 · 12,345 tok · $0.21" */
export const dayTip = ({ key, tokens, costUsd }: DayBucket): string =>
  `${key} · ${groupedNumber(tokens)} tok · ${formatUsd(costUsd)}`

export const groupedNumber = (value: number): string => value.toLocaleString('en-US')

export const activeDays = (log: readonly UsageDay[]): string[] =>
  [...new Set(log.filter((day) => day.runs > 0).map((day) => day.date))].sort()

/** Days in a row until today, or until yesterday while today may still become one. */
export function currentStreak(days: readonly string[], today: string): number {
  const active = new Set(days)
  const dayBefore = (day: string) => dayKey(Date.parse(day) - DAY_MS)
  let count = 0
  for (let day = active.has(today) ? today : dayBefore(today); active.has(day); day = dayBefore(day)) count++
  return count
}

/** The most days in a row, of days in their order. */
export function longestStreak(days: readonly string[]): number {
  let [longest, run] = [0, 0]
  for (const [at, day] of days.entries()) {
    run = Date.parse(day) - Date.parse(days[at - 1] ?? '') === DAY_MS ? run + 1 : 1
    longest = Math.max(longest, run)
  }
  return longest
}
