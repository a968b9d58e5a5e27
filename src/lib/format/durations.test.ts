import { expect, test } from 'vitest'
import { formatClock, formatElapsed, formatReplyTime, formatStepTime } from './durations.ts'

test.each([
  [-5, '0ms', '0s', '0.0s'],
  [999, '999ms', '0s', '1.0s'],
  [2345, '2.3s', '2s', '2.3s'],
  [59_940, '59.9s', '59s', '59.9s'],
  [65_000, '65.0s', '1m 05s', '1m 05s'],
])('%d ms: a step %s, elapsed %s, a reply %s', (ms, step, elapsed, reply) => {
  expect([formatStepTime(ms), formatElapsed(ms), formatReplyTime(ms)]).toEqual([step, elapsed, reply])
})

test('a clock', () => {
  expect([formatClock(5), formatClock(605)]).toEqual(['00:05', '10:05'])
})
