/*
 * Holds the duration formats side by side, since they round and clamp differently.
 */
import { expect, test } from 'vitest'
import { formatClock, formatDurationMs, formatElapsed, formatReplyTime, formatStepTime } from './durations.ts'

// At 999 ms the elapsed time rounds down to 0s while the reply rounds to 1.0s. Negative times
// count as 0.
test.each([
  [-5, '0ms', '0s', '0.0s'],
  [999, '999ms', '0s', '1.0s'],
  [2345, '2.3s', '2s', '2.3s'],
  [59_940, '59.9s', '59s', '59.9s'],
  [65_000, '65.0s', '1m 05s', '1m 05s'],
])('%d ms: a step %s, elapsed %s, a reply %s', (ms, step, elapsed, reply) => {
  expect([formatStepTime(ms), formatElapsed(ms), formatReplyTime(ms)]).toEqual([step, elapsed, reply])
})

// Seconds are cut, not rounded, so 59,999 ms stays below a minute.
test.each([
  [Number.NaN, '—'],
  [950, '950ms'],
  [59_999, '59s'],
  [61_000, '1m 1s'],
  [7_500_000, '2h 5m'],
])('a task of %d ms took %s', (ms, text) => {
  expect(formatDurationMs(ms)).toBe(text)
})

test('a clock', () => {
  expect([formatClock(5), formatClock(605)]).toEqual(['00:05', '10:05'])
})
