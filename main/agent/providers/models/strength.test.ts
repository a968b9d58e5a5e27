/*
 * Checks three lists of ids against the weak and strong tests and the profile that follows from
 * both; an id that is neither keeps "balanced".
 */
import { expect, test } from 'vitest'
import { isStrongModelId, isWeakModelId, salientToolProfile } from './strength.ts'

/**
 * Weakness wins over strength: "deepseek-r1:1.5b" has a strong name, but its size of 1.5 is within
 * the limit of 3.
 */
const WEAK =
  'claude-haiku-4-5 google/gemma-4-31b-it:free phi-2 qwen2.5-coder:1.5b llama3.2:3b model-2.5b 3b deepseek-r1:1.5b'
const STRONG =
  'claude-sonnet-4-6 anthropic/claude-opus-5.5 claude-3-5-sonnet claude-3-7-sonnet sonnet-5 gpt-5-mini gpt-6.1-sol o3 openai/o3 o4-mini gemini-3.1-pro gemini-2.5-pro deepseek-r1:7b qwen3-max grok-4.7'
/**
 * The first size in an id counts, so "foo-7b-1b" is taken as 7 and is not weak.
 */
const NEITHER =
  'qwen2.5-coder:7b mixtral-8x7b foo-7b-1b gemma2:9b claude-3-opus claude-2.1 claude45 sonnet-4-6 gpt-4o gpt-4.1 gemini-2.0-flash gemini-4-argon grok-3 qwen3.8-max glm-5.3 kimi-k3.1-pro deepseek-v4-pro'

test.each([
  ['core', WEAK],
  ['full', STRONG],
  ['balanced', NEITHER],
])('"balanced" offers the profile "%s" to %s', (profile, ids) => {
  for (const id of ids.split(' ')) {
    expect([id, isWeakModelId(id), isStrongModelId(id)]).toEqual([id, profile === 'core', profile === 'full'])
    expect(salientToolProfile(undefined, id)).toBe(profile)
  }
})

test("the user's own choice of a profile stays", () => {
  expect(salientToolProfile('essential', 'claude-opus-5-5')).toBe('essential')
})
