/*
 * Checks the step size: 47 waiting characters give 47 × 0.55 = 25.85 in one frame, while 48 show
 * at once.
 */
import { expect, test } from 'vitest'
import { revealStep } from './reveal.ts'

test.each([
  [0, undefined, 0],
  [3, undefined, 3],
  [5, undefined, 4],
  [47, undefined, 25.85],
  [48, undefined, 48],
  [47, 1000, 47],
])('of %d waiting characters after %s ms, %d more show', (backlog, interval, step) => {
  expect(revealStep(backlog, interval)).toBeCloseTo(step)
})
