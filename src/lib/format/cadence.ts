/*
 * Puts cron expressions and past times into words through the translator it is given. An
 * expression is looked up among the fixed names first, then tried against the shapes in order, and
 * otherwise shown as it is. Times get their count and unit from `ageOf`.
 */
import type { Translate } from '../../i18n/translator.ts'
import { ageOf } from './relativeTime.ts'
import { twoDigits } from './twoDigits.ts'

/**
 * Asked before the shapes, some of which fit these too: "0 0 * * *" would otherwise read as a day
 * at 00:00 instead of midnight.
 */
const NAMED: ReadonlyMap<string, string> = new Map([
  ['* * * * *', 'sch.cad.min'],
  ['*/1 * * * *', 'sch.cad.min'],
  ['@hourly', 'sch.cad.hour'],
  ['0 * * * *', 'sch.cad.hour'],
  ['@daily', 'sch.cad.day0'],
  ['0 0 * * *', 'sch.cad.day0'],
  ['@weekly', 'sch.cad.week'],
  ['0 0 * * 0', 'sch.cad.week'],
])

/** The first that fits names the cadence. */
const SHAPES: readonly [shape: RegExp, label: (t: Translate, ...numbers: string[]) => string][] = [
  [/^\*\/(\d+) \* \* \* \*$/, (t, minutes) => `${t('sch.cad.every')} ${minutes} ${t('time.m')}`],
  [
    /^(\d\d?) (\d\d?) \* \* (?:1-5|1,2,3,4,5|0-4)$/,
    (t, minute, hour) => `${t('sch.cad.weekdays')} · ${twoDigits(hour)}:${twoDigits(minute)}`,
  ],
  [
    /^(\d\d?) (\d\d?) \* \* \*$/,
    (t, minute, hour) => `${t('sch.cad.day')} · ${twoDigits(hour)}:${twoDigits(minute)}`,
  ],
  [/^(\d\d?) \* \* \* \*$/, (t, minute) => `${t('sch.cad.hourAt')} · :${twoDigits(minute)}`],
]

/** A cron expression in words, such as "Weekdays · 07:30". It tells what is written, not whether that can be. */
export function cronCadenceLabel(expression: string, t: Translate): string {
  const written = expression.trim().toLowerCase()
  const name = NAMED.get(written)
  if (name) return t(name)
  for (const [shape, label] of SHAPES) {
    const match = shape.exec(written)
    // The groups follow cron's order, minute before hour: "30 7 * * 1-5" passes "30" and "7", and
    // the label turns them round to 07:30.
    if (match) return label(t, ...match.slice(1))
  }
  // Shows the expression as it came in, not the trimmed copy in small letters.
  return `${t('sch.cad.cron')} · ${expression}`
}

/** "5m ago", or "never". */
export const timeAgoLabel = (time: number | undefined, t: Translate, now?: number): string =>
  time ? sessionAgeLabel(time, t, now) : t('wscc.never')

/** "5m ago"; a date after a week. */
function sessionAgeLabel(time: number, t: Translate, now?: number): string {
  const { count, unit } = ageOf(time, now)
  // Also catches times in the future, whose count is negative.
  if (count < 1) return t('time.now')
  if (unit === 'd' && count >= 7) return new Date(time).toLocaleDateString()
  return t('time.ago', null, { 0: `${count}${t(`time.${unit}`)}` })
}
