/*
 * Checks the exact arithmetic behind prices, from reading a text to counting cost units. Expected
 * values are bigints and texts, so a rounding error cannot hide behind a float comparison.
 */
import { expect, test } from 'vitest'
import {
  costScaled,
  decimalToString,
  deriveCacheRate,
  parseDecimal,
  perMillionToPerToken,
} from './decimal.ts'

// "0010.0100" is read as 100100 with four places, then loses two zeros and two places. An exponent
// without digits counts as 0.
test.each([
  ['0.000003', 3n, 6],
  [3e-7, 3n, 7],
  ['0010.0100', 1001n, 2],
  ['2.5E-3', 25n, 4],
  ['1.5e3', 1500n, 0],
  ['-0.0', 0n, 0],
  ['1e', 1n, 0],
])('%s is %s with %s decimal places', (text, n, scale) => {
  expect(parseDecimal(text)).toEqual({ n, scale })
})

test.each(['', '.', 'abc', '1eX', '0x10', null, '1e999999999', '1e-999999999'])('%s is no price', (text) => {
  expect(parseDecimal(text)).toBeNull()
})

test.each([
  [{ n: 1500n, scale: 3 }, '1.5'],
  [{ n: -5n, scale: 1 }, '-0.5'],
  [{ n: 0n, scale: 4 }, '0'],
])('%o reads %s', (decimal, text) => {
  expect(decimalToString(decimal)).toBe(text)
})

// A write costs 1.25 times the input: 3 × 125 is 375 with two more places, so 0.000003 becomes
// 0.00000375.
test('prices change their unit without losing a digit', () => {
  expect(perMillionToPerToken(0.075)).toBe('0.000000075')
  expect(deriveCacheRate('0.000003', 'read')).toBe('0.0000003')
  expect(deriveCacheRate('0.000003', 'write')).toBe('0.00000375')
  expect(deriveCacheRate('-1', 'read')).toBeNull()
})

test.each([
  [1, '0.0000000000005', 1n], // half a unit rounds up
  [1, '0.0000000000004', 0n],
  [2.9, '0.000001', 2_000_000n], // whole tokens only
  [-5, '0.000001', 0n],
  [Number.NaN, '0.000001', 0n],
  [5, '-0.1', 0n],
])('%s tokens at %s cost %s units', (tokens, price, units) => {
  expect(costScaled(tokens, price)).toBe(units)
})
