/*
 * Covers the short labels for money, age and provider.
 */
import { expect, test } from 'vitest'
import { formatUsd } from './money.ts'
import { shortProviderLabel } from './provider.ts'
import { sessionTimeAgo } from './relativeTime.ts'

// Four decimals, less up to two closing zeros: 1.5000 becomes 1.50. Amounts of zero or less, and
// NaN, read $0.00.
test.each([
  [1.5, '$1.50'],
  [0.12345, '$0.1235'],
  [2, '$2.00'],
  [0.00004, '$0.00'],
  [-1, '$0.00'],
  [Number.NaN, '$0.00'],
])('%d dollars: %s', (dollars, text) => {
  expect(formatUsd(dollars)).toBe(text)
})

const [MINUTE, DAY] = [60_000, 86_400_000]
// One millisecond short of 30 days still counts as 29. `now` lies 30 days after 2 March at noon,
// so the last row lands on that date.
test.each([
  [59_999, 'just now', 'الآن'],
  [MINUTE, '1m ago', 'قبل دقيقة'],
  [119 * MINUTE, '1h ago', 'قبل ساعة'],
  [30 * DAY - 1, '29d ago', 'قبل 29 يوماً'],
  [30 * DAY, '3/2/2026', new Date(2026, 2, 2, 12).toLocaleDateString('ar')],
])('%d ms ago: %s', (ago, en, ar) => {
  const now = new Date(2026, 2, 2, 12).getTime() + 30 * DAY
  expect([sessionTimeAgo(now - ago, 'en', now), sessionTimeAgo(now - ago, 'ar', now)]).toEqual([en, ar])
})

test.each([
  ['anthropic', 'Anthropic'],
  ['openrouter', 'OpenRouter'],
  ['someone-else', 'someone-else'],
])('provider %s: %s', (id, label) => {
  expect(shortProviderLabel(id)).toBe(label)
})
