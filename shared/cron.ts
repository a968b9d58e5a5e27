/*
 * When a scheduled job runs: "minute hour day-of-month month day-of-week", in the machine's local time. Names, seconds
 * and marks such as "L" mean nothing here, and a day has to fit both of its fields.
 */

/** The values that each field allows. */
export interface Cron {
  minute: ReadonlySet<number>
  hour: ReadonlySet<number>
  day: ReadonlySet<number>
  month: ReadonlySet<number>
  /** Sunday is 0. */
  weekday: ReadonlySet<number>
}

/** What may be written in place of the five fields. */
export const CRON_MACROS: Readonly<Record<string, string>> = {
  '@hourly': '0 * * * *',
  '@daily': '0 0 * * *',
  '@midnight': '0 0 * * *',
  '@weekly': '0 0 * * 0',
  '@monthly': '0 0 1 * *',
  '@yearly': '0 0 1 1 *',
  '@annually': '0 0 1 1 *',
}

/** Null for what is no expression. `macros` are the words that may stand for one. */
export function readCronExpression(text: string, macros = CRON_MACROS): Cron | null {
  const written = text.trim().toLowerCase()
  const [minutes, hours, days, months, weekdays, ...more] = (macros[written] ?? written).split(/\s+/)
  const minute = parseCronField(minutes, 0, 59)
  const hour = parseCronField(hours, 0, 23)
  const day = parseCronField(days, 1, 31)
  const month = parseCronField(months, 1, 12)
  const weekday = parseCronField(weekdays, 0, 7)
  if (!minute || !hour || !day || !month || !weekday || more.length > 0) return null
  return { minute, hour, day, month, weekday }
}

/** The values of one field, such as "1,15" or "9-17/2"; null when it is invalid. */
export function parseCronField(text = '', lowest: number, highest: number): Set<number> | null {
  const values = new Set<number>()
  for (const part of text.split(',')) {
    const range = parseRange(part.trim(), lowest, highest)
    if (!range) return null
    const { from, to, step } = range
    // Sunday is both ends of the week.
    for (let value = from; value <= to; value += step) values.add(highest === 7 ? value % 7 : value)
  }
  return values
}

function parseRange(part: string, lowest: number, highest: number) {
  const [, body, first, last, steps] = /^(\*|(\d+)(?:-(\d+))?)(?:\/(\d+))?$/.exec(part) ?? []
  if (!body) return null
  const step = Number(steps ?? 1)
  const from = Number(first ?? lowest)
  // "5/15" goes on to the end, "5" and "5/1" are that one value.
  const to = Number(last ?? (body === '*' || step > 1 ? highest : first))
  return step >= 1 && lowest <= from && from <= to && to <= highest ? { from, to, step } : null
}

const MINUTE_MS = 60_000
const LOOK_AHEAD_MS = 400 * 24 * 60 * MINUTE_MS

/** The next time after this minute; 0 when there is none, or the expression is invalid. */
export function nextCronRun(expression: string, from = Date.now()): number {
  const cron = readCronExpression(expression)
  if (!cron) return 0
  const start = new Date(from).setSeconds(0, 0) + MINUTE_MS
  const end = from + LOOK_AHEAD_MS
  const [hours, minutes] = [cron.hour, cron.minute].map((values) => [...values].sort((a, b) => a - b))
  const day = new Date(start)
  day.setHours(0, 0, 0, 0)
  for (; day.getTime() <= end; day.setDate(day.getDate() + 1)) {
    if (!isDayOf(cron, day)) continue
    for (const hour of hours ?? []) {
      for (const minute of minutes ?? []) {
        const time = new Date(day).setHours(hour, minute)
        // On the night when clocks go forward, an hour is missing.
        if (start <= time && time <= end && cronMatches(cron, new Date(time))) return time
      }
    }
  }
  return 0
}

/** Whether a job is due in this minute. */
export const cronMatches = (cron: Cron, date: Date): boolean =>
  cron.minute.has(date.getMinutes()) && cron.hour.has(date.getHours()) && isDayOf(cron, date)

const isDayOf = ({ day, month, weekday }: Cron, date: Date): boolean =>
  month.has(date.getMonth() + 1) && day.has(date.getDate()) && weekday.has(date.getDay())
