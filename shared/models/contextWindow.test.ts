import { expect, test } from 'vitest'
import { compactionThresholdTokens, isCompactionEligible } from './contextWindow.ts'

test.each([
  [200_000, 180_000],
  [262_144, 235_929],
  [0, 0],
  [Number.NaN, 0],
])('a window of %s tokens is compacted at %s', (window, threshold) => {
  expect(compactionThresholdTokens(window)).toBe(threshold)
})

test('an unknown window is never full', () => {
  expect(isCompactionEligible(179_999, 200_000)).toBe(false)
  expect(isCompactionEligible(180_000, 200_000)).toBe(true)
  expect(isCompactionEligible(5, 0)).toBe(false)
})
