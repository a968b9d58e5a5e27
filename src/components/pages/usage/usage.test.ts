/*
 * Checks the arithmetic behind the usage page without rendering anything: how a price is read and
 * applied, how replies are billed and grouped by model, and how logged days become a window,
 * averages and streaks. Small builders fill in the fields that a case doesn't care about. Today's
 * date is passed in as a string, so the results don't depend on the clock.
 */
import { expect, test } from 'vitest'
import type { UsageRecord } from '../../../../shared/run/usage.ts'
import type { ChatMessage } from '../../../../shared/session.ts'
import { formatUptime } from '../../../lib/format/durations.ts'
import { buildModelBreakdown, cacheFigures, messageUsage, perMessageRows } from './billing.ts'
import { activeDays, currentStreak, lastDays, longestStreak, summaryOf } from './days.ts'
import { priceCostUsd, priceViewFromModelInfo } from './price.ts'

/**
 * The spread comes last, so that a case can replace the curated source with its own.
 */
const price = (more: object) => priceViewFromModelInfo({ price: { source: 'curated', ...more } })
const used = (inputTokens: number, more: object = {}): UsageRecord => ({
  inputTokens,
  outputTokens: 0,
  costUsd: 0,
  ...more,
})
const reply = (usage: object, model = 'm1') =>
  ({ id: 'a', role: 'assistant', content: '', timestamp: 1, model, usage }) as ChatMessage

test('what the cache costs follows from the price of the input, where no list says', () => {
  // A tenth of 3 is not exact in floating point, hence closeTo; 1.25 × 3 is exactly 3.75.
  expect(price({ input: 3, output: 15 })).toMatchObject({
    cacheRead: expect.closeTo(0.3),
    cacheWrite: 3.75,
    unknown: false,
  })
})

test.each([
  ['another source', { input: 3, output: 15, source: 'hearsay' }],
  ['half a price', { input: 3 }],
  ['a price that is no number', { input: '3', output: 15 }],
])('%s is no known price, and costs nothing', (_, origin) => {
  const view = price(origin)
  expect(view).toMatchObject({ unknown: true, source: 'unknown', estimated: true })
  // At an input price of 3 per million these tokens would come to 6, so a zero shows that the
  // unknown mark decides.
  expect(priceCostUsd(view, { fresh: 2e6, cacheRead: 0, cacheWrite: 0, generated: 0 })).toBe(0)
})

test('tokens from the cache are part of the input, and are billed at their own price', () => {
  const prices = new Map([['m1', price({ input: 3, output: 15, cacheRead: 0.3, cacheWrite: 3.75 })]])
  // The input of 2M includes 1M read from the cache, which leaves room for 1M of the 5M said to be
  // written. Nothing is left as fresh, so the bill is 0.3 + 3.75 + 15, and the tokens are 2M in
  // and 1M out.
  const usage = used(2e6, { outputTokens: 1e6, cacheReadTokens: 1e6, cacheCreationTokens: 5e6 })
  const [row] = perMessageRows([reply(usage)], prices)
  expect(row).toMatchObject({ tokens: 3e6, catalogCostUsd: 0.3 + 3.75 + 15 })
})

test('each attempt counts for its own model; a guess anywhere marks the reply', () => {
  // The attempts add up to the 120 tokens of their reply. Their 0.1 + 0.2 must come out as exactly
  // 0.3, which plain addition of floats would not give.
  const attempts = [
    { provider: 'anthropic', model: 'm1', ...used(10, { costUsd: 0.1 }) },
    { provider: 'anthropic', model: 'm1', ...used(20, { costUsd: 0.2 }) },
    { provider: 'openai', model: 'm2', ...used(90, { priceAssumed: true }) },
  ]
  // The second reply has no attempts, so it counts under its own trimmed model and without a
  // provider: "/m1" stays apart from "anthropic/m1".
  const messages = [reply(used(120, { costUsd: 0.3, attempts })), reply(used(5), ' m1 ')]
  expect(
    buildModelBreakdown(messages).map(({ key, runs, tokens, costUsd }) => [key, runs, tokens, costUsd]),
  ).toEqual([
    ['openai/m2', 1, 90, 0],
    ['anthropic/m1', 2, 30, 0.3],
    ['/m1', 1, 5, 0],
  ])
  expect(perMessageRows(messages)).toMatchObject([
    { estimated: false, costEstimated: true },
    { model: 'm1', costEstimated: false },
  ])
})

test('usage that was stored as a provider sent it is read, with its own cost', () => {
  const stored = { prompt_tokens: 10, completion_tokens: 5, costUsd: 0.01 } as unknown as UsageRecord
  expect(messageUsage(stored)).toMatchObject({ inputTokens: 10, outputTokens: 5, costUsd: 0.01 })
})

// 900 of 1000 tokens are 90 percent, and the 810 saved are nine tenths of those 900. Where nothing
// was read from the cache the percentage is undefined, not 0.
test.each([
  [used(1000, { cacheReadTokens: 900 }), 90, 810],
  [used(100, { cacheCreationTokens: 100 }), undefined, 0],
  [used(0), undefined, 0],
])('cache of %o: %s percent hit, %i tokens saved', (usage, hitPercent, saved) => {
  expect(cacheFigures(usage)).toMatchObject({ hitPercent, saved })
})

const day = (date: string, runs = 1, costUsd = 0) => ({ date, runs, tokens: 0, costUsd })

test('the window has fourteen days, across the end of a month, and averages count all of them', () => {
  // Thirteen days before March 2 is February 17, which puts the 28th at index 11. February 1 falls
  // outside, so its 99 runs are left out: 7 / 14 is 0.5 runs a day, and 1.4 / 14 is 0.1 in cost.
  const days = lastDays([day('2026-02-28', 7, 1.4), day('2026-02-01', 99)], '2026-03-02')
  expect([days.length, days[0]?.key, days[11]?.label, days[13]?.isToday]).toEqual([
    14,
    '2026-02-17',
    '28',
    true,
  ])
  expect(summaryOf(days)).toMatchObject({ runs: 7, runsPerDay: 0.5, costPerDay: expect.closeTo(0.1) })
})

test.each([
  [['2026-03-01', '2026-02-28'], 2, 2], // today may still count
  [['2026-03-02', '2026-02-28'], 1, 1],
  [['2026-02-28', '2026-02-27', '2026-02-25'], 0, 2],
  [[], 0, 0],
])('runs on %o: a streak of %i, at most %i', (dates, current, longest) => {
  // Today is logged with no runs and must not count, or the first case would give 3. The dates
  // come newest first; activeDays sorts them, as longestStreak needs.
  const days = activeDays([...dates.map((date) => day(date)), day('2026-03-02', 0)])
  expect([currentStreak(days, '2026-03-02'), longestStreak(days)]).toEqual([current, longest])
})

test.each([
  [59, '59s'],
  [61, '1m'],
  [3600, '1h 0m'],
])('%i seconds of uptime: %s', (seconds, words) => {
  expect(formatUptime(seconds)).toBe(words)
})
