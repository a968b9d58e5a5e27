import { expect, test } from 'vitest'
import { effortLevelsFor, effortRequest, nearestLevel } from './effort.ts'
import type { ProviderId } from './providers.ts'

const levelsOf = (...choice: Parameters<typeof effortLevelsFor>) =>
  effortLevelsFor(...choice)
    .levels.map((level) => level.name)
    .join(' ')

test.each<[ProviderId, string, string]>([
  ['anthropic', 'claude-opus-5.5', 'low medium high xhigh max'],
  ['anthropic', 'claude-opus-5-5-20261101', 'low medium high xhigh max'],
  ['anthropic', 'claude-fable-5', 'low medium high xhigh max'],
  ['anthropic', 'claude-opus-7', 'low medium high xhigh max'], // unknown is newer
  ['anthropic', 'claude-haiku-5-5', 'off low medium high xhigh max'],
  ['anthropic', 'claude-sonnet-5', 'off low medium high xhigh max'],
  ['anthropic', 'claude-opus-4-8', 'off low medium high xhigh max'],
  ['anthropic', 'claude-sonnet-4-6', 'off low medium high max'],
  ['anthropic', 'claude-sonnet-4-20250514', 'off low medium high'],
  ['openai', 'gpt-6.1-sol', 'low medium high xhigh max'],
  ['openai', 'gpt-9', 'low medium high xhigh max'],
  ['openai', 'gpt-6.1-terra-pro', 'off low medium high xhigh max'],
  ['openai', 'gpt-5.6', 'off low medium high xhigh max'],
  ['openai', 'gpt-5.3-codex', 'off low medium high xhigh'],
  ['openai', 'gpt-5.1', 'off low medium high'],
  ['openai', 'gpt-5-2025-08-07', 'minimal low medium high'],
  ['openai', 'o3', 'low medium high'],
  ['openai', 'gpt-4.1', ''],
  ['gemini', 'gemini-3.6-flash', 'minimal low medium high'],
  ['gemini', 'gemini-3.8-flash', 'low medium high'],
  ['deepseek', 'deepseek-v4-pro', 'off low high max'],
  ['moonshot', 'kimi-k3.1-pro', 'low high max'],
  ['moonshot', 'kimi-k2.7-code', ''],
  ['zai', 'glm-5.3-flash', 'low high max'],
  ['xai', 'grok-4.7', 'low medium high xhigh'],
  ['xai', 'grok-4.3', 'off low medium high'],
  ['xai', 'grok-4.20', ''],
  ['xai', 'grok-build-0.1', ''],
  ['mistral', 'mistral-large-4', 'off high'],
  ['mistral', 'codestral-2508', ''],
  ['qwen', 'qwen3.8-max', 'off high'],
  ['qwen', 'qwen3-coder-next', ''],
  ['openrouter', 'anthropic/claude-opus-5.5', 'low medium high xhigh max'],
  ['ollama', 'qwen3-coder', 'off low medium high'],
  ['custom', 'claude-opus-5.5', 'off low medium high'],
])('%s with %s: %s', (provider, model, levels) => {
  expect(levelsOf(provider, model)).toBe(levels)
})

test('the router offers no level of a model that does not reason', () => {
  expect(levelsOf('openrouter', 'google/gemini-3.8-flash', false)).toBe('')
  expect(levelsOf('openrouter', 'acme/new', true)).toBe('off low medium high')
})

test.each([
  ['claude-opus-5-5', 'off', 'low'],
  ['claude-sonnet-4-5', 'max', 'high'],
  ['claude-sonnet-4-6', 'xhigh', 'high'], // the lower of two
  ['claude-sonnet-4-6', 'none', 'off'],
  ['claude-sonnet-4-6', 'gone', undefined],
  ['claude-sonnet-4-6', undefined, undefined],
])('for %s, %s becomes %s', (model, chosen, level) => {
  expect(nearestLevel(effortLevelsFor('anthropic', model).levels, chosen)?.name).toBe(level)
})

const BOUND = {
  type: 'adaptive',
  display: 'summarized',
  block_binding: { prefix_mismatch_behavior: 'drop_block' },
}

test.each<[ProviderId, string, string | undefined, object]>([
  ['anthropic', 'claude-opus-5-5', 'xhigh', { thinking: BOUND, output_config: { effort: 'xhigh' } }],
  ['anthropic', 'claude-opus-5-5', undefined, { thinking: BOUND }],
  ['anthropic', 'claude-haiku-5-5', 'off', { thinking: { type: 'disabled' } }],
  ['anthropic', 'claude-opus-5', undefined, {}],
  ['anthropic', 'claude-haiku-4-5', 'medium', { thinking: { type: 'enabled', budget_tokens: 8192 } }],
  ['anthropic', 'claude-haiku-4-5', 'off', {}],
  ['openai', 'gpt-6.1-terra', 'off', { reasoning: { effort: 'none', summary: 'auto' } }],
  ['openrouter', 'anthropic/claude-opus-5.5', 'max', { reasoning: { effort: 'max' } }],
  ['ollama', 'llama3', 'off', { reasoning_effort: 'none' }],
  ['deepseek', 'deepseek-flash', 'off', { thinking: { type: 'disabled' } }],
  ['deepseek', 'deepseek-flash', 'medium', { reasoning_effort: 'low' }],
  ['qwen', 'qwen3.8-max', 'high', { enable_thinking: true }],
  ['qwen', 'qwen3.8-max', undefined, {}],
  ['xai', 'grok-build-0.1', 'high', {}],
])('%s with %s at %s is sent %j', (provider, model, reasoning, members) => {
  expect(effortRequest({ provider, model, ...(reasoning && { reasoning }) }, 100).members).toEqual(members)
})

test.each<[ProviderId, string, string | undefined, number]>([
  ['anthropic', 'claude-opus-5-5', 'off', 4192], // it thinks all the same
  ['openai', 'gpt-6.1-sol', 'off', 4192],
  ['moonshot', 'kimi-k2.7-code', 'off', 4192],
  ['openai', 'gpt-6.1-terra', 'off', 96],
  ['mistral', 'codestral-2508', 'off', 96],
  ['anthropic', 'claude-opus-5-5', 'low', 96],
  ['anthropic', 'claude-haiku-4-5', 'high', 20_480],
])('an answer of 96 tokens from %s with %s at %s has a limit of %s', (provider, model, reasoning, limit) => {
  expect(effortRequest({ provider, model, ...(reasoning && { reasoning }) }, 96).limit).toBe(limit)
})

test.each<[ProviderId, string, string | undefined, boolean]>([
  ['anthropic', 'claude-opus-4-8', undefined, false],
  ['anthropic', 'claude-sonnet-4-6', undefined, true],
  ['anthropic', 'claude-sonnet-4-6', 'low', false],
  ['deepseek', 'deepseek-flash', undefined, false],
  ['deepseek', 'deepseek-flash', 'off', true],
  ['openai', 'gpt-4.1', undefined, false],
  ['xai', 'grok-4.7', 'high', true],
])('%s with %s at %s takes a temperature: %s', (provider, model, reasoning, taken) => {
  expect(effortRequest({ provider, model, ...(reasoning && { reasoning }) }, 96).sampling).toBe(taken)
})
