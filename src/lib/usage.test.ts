/*
 * Pins the figures that the usage helpers and the context tooltip give for small, hand-checkable
 * inputs. One base record is spread into several cases, and each adds or replaces just the fields
 * it is about. Nothing is mocked, since the helpers get their results from their arguments alone.
 */
import { expect, test } from 'vitest'
import { contextTooltipText } from './contextReport.ts'
import {
  addUsage,
  contextPercent,
  estimateTokens,
  runUsageFromEvent,
  usageBreakdown,
  usageFromProviderCounts,
  usageSource,
} from './usage.ts'

const usage = { inputTokens: 1000, outputTokens: 50, costUsd: 0.1 }

test('costs add up without noise', () => {
  // In floating point 0.1 + 0.2 is 0.30000000000000004, so this holds only because the sum is
  // rounded.
  expect(addUsage(usage, { ...usage, costUsd: 0.2 })).toMatchObject({ inputTokens: 2000, costUsd: 0.3 })
})

test('a run has used its totals, and what the last turn tells where there are none', () => {
  const attempts = [{ ...usage, provider: 'zai', model: 'm', estimated: true } as const]
  // `runInput` 7 wins over the 1000 of the last turn, while output and cost fall back to the turn.
  // `estimated` comes from the attempt, as the event itself has no such flag.
  expect(runUsageFromEvent({ ...usage, runInput: 7, attempts })).toEqual({
    inputTokens: 7,
    outputTokens: 50,
    costUsd: 0.1,
    estimated: true,
    attempts,
  })
})

// 250,000 of 200,000 would be 125 percent: capped at 100, or hidden when the window may be wrong.
// A window of 0 must not be divided by.
test.each([
  [250_000, 200_000, false, 100],
  [250_000, 200_000, true, undefined],
  [180_000, 200_000, true, 90],
  [1, 0, false, undefined],
])('%d of %d tokens', (used, window, hideWhenFull, percent) => {
  expect(contextPercent(used, window, hideWhenFull)).toBe(percent)
})

test('what fills the window never adds up to more than there is', () => {
  // Cache reads of 1500 are cut to the input of 1000, which leaves nothing for cache writes or
  // fresh input. Of the fill, 1100 - 1000 - 50 = 50 is left as streamed.
  const parts = usageBreakdown({ ...usage, cacheReadTokens: 1500, cacheCreationTokens: 20 }, 1100)
  expect(parts).toEqual({
    cacheRead: 1000,
    cacheWrite: 0,
    fresh: 0,
    generated: 50,
    streamed: 50,
    total: 1100,
  })
})

test('scripts differ in how much a token holds', () => {
  const scripts = ['latin', 'arabic', 'mixed', 'cjk'] as const
  // Rounded up from 2.5, 5, 3.33 and 6.67.
  expect(scripts.map((script) => estimateTokens(10, script))).toEqual([3, 5, 4, 7])
})

test('counts as a provider sends them', () => {
  expect(usageFromProviderCounts({ prompt_tokens: 5, cache_read_input_tokens: 2 })).toMatchObject({
    inputTokens: 5,
    outputTokens: 0,
    cacheReadTokens: 2,
  })
  // A bare total does not say how much was prompt and how much answer, so there is no record.
  expect(usageFromProviderCounts({ total: 5 })).toBe(undefined)
  expect(usageSource({ ...usage, inputTokens: 0, outputTokens: 0 })).toBe('none')
})

test('the report of the context marks what is a guess', () => {
  const report = {
    model: 'm',
    fill: 180_000,
    window: 200_000,
    windowEstimated: false,
    approximate: false,
    cacheRead: 120_000,
    cacheWrite: 0,
    generated: 10_000,
    sessionTokens: 190_000,
    sessionCostUsd: 0.5,
    sessionEstimated: false,
  }
  // Fresh input is what the other parts leave of the fill: 180,000 - 120,000 - 0 - 10,000 =
  // 50,000.
  expect(contextTooltipText(report, 'en').split('\n')).toEqual([
    'VAVEDI context — m',
    'Context: 180000 / 200000 tokens',
    'Remaining: 20000 tokens',
    'Cache read 120000 · cache write 0 · fresh input 50000 · generated 10000',
    'Session total 190000 tokens · $0.5000',
    'Source: provider reported usage',
  ])
  const unsure = contextTooltipText({ ...report, model: '', window: 0, approximate: true }, 'ar').split('\n')
  expect(unsure[0]).toBe('سياق zurar — نموذج غير معروف')
  expect(unsure[1]).toBe('السياق: ≈180000 / غير معروف رمزاً')
  expect(unsure).toHaveLength(7)
})
