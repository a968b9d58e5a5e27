/*
 * Checks the labels of cron expressions and of past times against the real English tables, which
 * are added before any label is made.
 */
import { expect, test } from 'vitest'
import { addTexts } from '../../i18n/dictionary.ts'
import schedule from '../../i18n/tables/schedule.json'
import workspace from '../../i18n/tables/workspace.json'
import { makeTranslator } from '../../i18n/translator.ts'
import { cronCadenceLabel, timeAgoLabel } from './cadence.ts'

addTexts(schedule, workspace)
const t = makeTranslator('en')

// Case and outer spaces don't matter, but a double space inside fits no shape and the expression
// is shown as written. "constructor" must not find an inherited property in the lookup of names.
test.each([
  ['* * * * *', 'Every minute'],
  ['*/10 * * * *', 'Every 10 m'],
  ['7 * * * *', 'Every hour · :07'],
  [' @DAILY', 'Every day · midnight'],
  ['5 14 * * *', 'Every day · 14:05'],
  ['30 7 * * 1-5', 'Weekdays · 07:30'],
  ['0 9  * * 1-5', 'Cron · 0 9  * * 1-5'],
  ['constructor', 'Cron · constructor'],
])('%j reads "%s"', (expression, label) => {
  expect(cronCadenceLabel(expression, t)).toBe(label)
})

const MINUTE = 60_000
const DAY = 24 * 60 * MINUTE
const now = new Date(2030, 4, 20, 12).getTime()
// A time in the future reads "now". One minute short of seven days is still "6d ago"; exactly
// seven days gives a date.
test.each([
  [undefined, 'never'],
  [now + MINUTE, 'now'],
  [now - MINUTE + 1, 'now'],
  [now - 61 * MINUTE, '1h ago'],
  [now - 7 * DAY + MINUTE, '6d ago'],
  [now - 7 * DAY, new Date(now - 7 * DAY).toLocaleDateString()],
])('%s was "%s"', (time, label) => {
  expect(timeAgoLabel(time, t, now)).toBe(label)
})
