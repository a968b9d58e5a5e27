/*
 * Checks the two answers about a context window, the cautious one for a run and the family's best
 * for the page, then the fallback for ids that no table covers, and the default answer limits.
 */
import { expect, test } from 'vitest'
import { defaultMaxTokensFor } from './outputLimits.ts'
import { contextWindowInfo, modelInfo } from './windows.ts'

// Where the second table has no match, as for gpt-4o, modelInfo falls back on contextWindowInfo
// and both columns agree.
test.each([
  // A run reckons with less than what the family offers at best.
  ['anthropic/claude-sonnet-4.5', 200_000, 1_000_000],
  ['claude-haiku-4-5', 200_000, 1_000_000],
  ['qwen3.7-plus', 256_000, 1_000_000],
  ['gpt-4.1-mini', 1_000_000, 1_000_000],
  ['gpt-4o', 128_000, 128_000],
  ['deepseek-coder', 64_000, 64_000],
  ['grok-4-20-beta', 2_000_000, 2_000_000],
])('%s holds %s tokens in a run, and the page says %s', (id, run, page) => {
  expect(contextWindowInfo(id)).toEqual({ ctx: run, estimated: false })
  expect(modelInfo(id)).toMatchObject({ contextWindow: page, ctxEstimated: false })
})

// Sharing its first letters with a key, as qwen3-235b does with qwen, is not enough for a match.
test.each(['acme-7', 'qwen3-235b', 'llama3.3:70b', ''])(
  'the window of "%s" is a guess, and says so',
  (id) => {
    expect(contextWindowInfo(id)).toEqual({ ctx: 200_000, estimated: true })
    expect(modelInfo(id)).toMatchObject({ contextWindow: 200_000, ctxEstimated: true })
  },
)

test.each([
  ['CLAUDE-OPUS-5-5', 32_000],
  ['MiniMax-M3', 32_000],
  ['kimi-k3', 16_384], // no limit known
  ['anthropic/claude-sonnet-5.5', 16_384], // the router's models have limits of their own
  ['constructor', 16_384],
])('%s may answer with %s tokens', (id, tokens) => {
  expect(defaultMaxTokensFor(id)).toBe(tokens)
})
