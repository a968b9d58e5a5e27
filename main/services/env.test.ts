/*
 * Checks that envInt rounds down, takes an empty variable as 0 and otherwise falls back.
 */
import { expect, test, vi } from 'vitest'
import { envInt } from './env.ts'

test.each([
  [undefined, 25],
  ['', 0],
  ['7.9', 7],
  ['-3', 25],
  ['many', 25],
])('the variable %j reads as %d', (value, number) => {
  vi.stubEnv('VAROVA_TEST_KNOB', value)
  expect(envInt('VAROVA_TEST_KNOB', 25)).toBe(number)
})
