/*
 * Checks the cron reader in three tables: single fields, whole expressions, and the next run after
 * a given time.
 */
import { expect, test } from 'vitest'
import { nextCronRun, parseCronField, readCronExpression } from './cron.ts'

test.each<[string, number, number, number[] | null]>([
  ['*/15', 0, 59, [0, 15, 30, 45]],
  ['5/15', 0, 59, [5, 20, 35, 50]],
  ['5/1', 0, 59, [5]],
  ['1-5/2', 0, 23, [1, 3, 5]],
  ['1, 15', 1, 31, [1, 15]],
  ['5-7', 0, 7, [5, 6, 0]],
  ['', 0, 59, null],
  ['1,,2', 0, 59, null],
  ['5-', 0, 59, null],
  ['*/0', 0, 59, null],
  ['22-2', 0, 23, null],
  ['60', 0, 59, null],
  ['0', 1, 31, null],
  ['jan', 1, 12, null],
])('the field %j of %i to %i: %j', (text, lowest, highest, values) => {
  const field = parseCronField(text, lowest, highest)
  // Spreading keeps insertion order, so "5-7" gives 5, 6, 0: with 7 as the upper bound, 7 % 7 is
  // stored as 0. A null passes through unspread.
  expect(field && [...field]).toEqual(values)
})

test.each([
  [' @MIDNIGHT ', true],
  ['*/15\t9-17 * *  1-5', true],
  ['@reboot', false],
  ['* * * *', false],
  ['* * * * * *', false],
  ['', false],
])('the expression %j: %s', (text, isValid) => {
  expect(readCronExpression(text) !== null).toBe(isValid)
})

/**
 * Local time, as `nextCronRun` reads it. Months count from 0, so 8 is September.
 */
const at = (...when: [number, number, number, number, number]) => new Date(...when).getTime()

// From 9:00 sharp the search starts at 9:01 and finds the next day; one millisecond earlier it
// starts at 9:00 and finds that same minute.
test.each([
  ['0 9 * * *', at(2030, 0, 1, 9, 0), at(2030, 0, 2, 9, 0)],
  ['0 9 * * *', at(2030, 0, 1, 9, 0) - 1, at(2030, 0, 1, 9, 0)],
  ['30,10 * * * *', at(2030, 0, 1, 9, 15), at(2030, 0, 1, 9, 30)],
  // Only a Friday the 13th.
  ['0 0 13 * 5', at(2030, 0, 1, 0, 0), at(2030, 8, 13, 0, 0)],
  ['0 0 31 2 *', at(2030, 0, 1, 0, 0), 0],
  ['never', at(2030, 0, 1, 0, 0), 0],
])('%s after %i: %i', (expression, from, next) => {
  expect(nextCronRun(expression, from)).toBe(next)
})
