/*
 * Pins how an id becomes a price and how tokens become dollars while no router list has been read.
 * Nothing here fills the router's cache, so `priceFor` and `estimateCost` answer from the curated
 * table or, where no key fits, from the fallback of 3 and 15 dollars.
 */
import { expect, test } from 'vitest'
import { PROVIDER_PRESETS } from '../../../../shared/models/providers.ts'
import { estimateCost, priceFor } from './prices.ts'

test.each([
  ['anthropic/claude-sonnet-4.5', 'exact', 'claude-sonnet-4-5', 3, 15],
  ['claude-sonnet-4-20250514', 'prefix', 'claude-sonnet-4', 3, 15],
  ['gpt-5.1-codex-max', 'prefix', 'gpt-5-1-codex', 1.25, 10],
  ['o3-pro', 'prefix', 'o3', 2, 8],
  ['glm-4.7-flash', 'exact', 'glm-4-7-flash', 0, 0],
])('the price of %s: %s match with %s', (id, match, matchedId, input, output) => {
  const found = { source: 'curated', estimated: false, unknown: false, fetchedAt: null, sourceUrl: null }
  expect(priceFor(id)).toMatchObject({ ...found, match, matchedId, input, output })
})

// A key answers only for an equal id or one that continues it after a dash. In "llama3.1:8b" the
// key "llama" is followed by "3", so it does not match.
test.each(['o30', 'llama3.1:8b', 'gpt-4o', ''])('nobody knows the price of "%s"', (id) => {
  expect(priceFor(id)).toEqual({
    input: 3,
    output: 15,
    cacheRead: 0.3,
    cacheWrite: 3.75,
    estimated: true,
    unknown: true,
    source: 'unknown',
    match: 'none',
    matchedId: null,
    fetchedAt: null,
    sourceUrl: null,
  })
})

test('every model that we know or offer has a price', () => {
  const ids = Object.values(PROVIDER_PRESETS).flatMap((preset) => [...preset.catalogue, ...preset.models])
  expect(ids.filter((id) => priceFor(id).unknown)).toEqual([])
})

test('costs are exact', () => {
  expect(estimateCost('claude-sonnet-4-6', 1e6, 1e6)).toBe(18)
  expect(estimateCost('claude-sonnet-4-6', 1e6, 1e6, 1e6, 1e6)).toBe(22.05)
  // In millionths of a dollar: 12,345 × 4 + 678 × 20 + 100,000 × 0.4 + 2,000 × 5 = 112,940.
  expect(estimateCost('claude-opus-5-5', 12_345, 678, 100_000, 2_000)).toBe(0.11294)
  expect(estimateCost('gpt-6-luna', 1, 0)).toBe(0.0000001)
  // Nobody knows this model, so a common price stands in.
  expect(estimateCost('acme-7', 1000, 1000)).toBe(0.018)
})
