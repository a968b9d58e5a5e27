import { expect, test } from 'vitest'
import { type EffortWire, effortLevelsFor, effortWireFor, thinkingBudgetFor } from './effort.ts'
import type { ProviderId } from './providers.ts'

const effort = { supportsReasoning: true, supportsReasoningEffort: true }
const reasoning = { supportsReasoning: true, supportsReasoningEffort: false }

test.each<[ProviderId, string, string, string | undefined, EffortWire, typeof effort?]>([
  ['anthropic', 'any-name', 'claude', 'high', { thinking: { type: 'enabled', budget_tokens: 16384 } }],
  ['anthropic', 'claude-opus-5-5', 'claude', 'off', {}],
  [
    'openrouter',
    'anthropic/claude-sonnet-5.5',
    'claude',
    'medium',
    { thinking: { type: 'enabled', budget_tokens: 8192 } },
  ],
  ['openrouter', 'anthropic/claude-sonnet-5.5', 'claude', 'medium', { reasoning_effort: 'medium' }, effort],
  ['openrouter', 'openai/o4-mini', 'o-series', 'low', { reasoning: { effort: 'low' } }, reasoning],
  ['openrouter', 'openai/o4-mini', 'o-series', 'minimal', { reasoning: { effort: 'low' } }, reasoning],
  // The signal speaks of the router's models alone.
  ['openai', 'o4-mini', 'o-series', 'high', { reasoning_effort: 'high' }, reasoning],
  // These models cannot be told not to think.
  ['openai', 'gpt-5.5', 'gpt5', 'none', { reasoning_effort: 'minimal' }],
  ['openai', ' GPT-5 ', 'gpt5', undefined, { reasoning_effort: 'minimal' }],
  ['openai', 'gpt-4o', 'generic', undefined, {}],
  ['zai', 'glm-5.3', 'glm', 'medium', { reasoning_effort: 'low' }],
  ['zai', 'glm-5.3', 'glm', 'max', { reasoning_effort: 'max' }],
  ['gemini', 'gemini-3.8-flash', 'gemini', 'high', {}],
  ['ollama', 'llama3', 'generic', 'none', {}],
  ['ollama', 'llama3', 'generic', 'high', { reasoning_effort: 'high' }],
])('%s %s is of the family %s; "%s" sends %j', (provider, model, family, level, wire, signal) => {
  const descriptor = effortLevelsFor(provider, model, signal)
  expect(descriptor).toMatchObject({ provider, model, family })
  expect(effortWireFor(descriptor, level)).toEqual(wire)
})

test('only a claude model has a thinking budget, and an unknown level asks for none', () => {
  const budgets = ['low', 'max', undefined].map((level) => thinkingBudgetFor('anthropic', 'x', level))
  expect(budgets).toEqual([2048, 0, 0])
  expect(thinkingBudgetFor('openai', 'gpt-5.5', 'high')).toBe(0)
})
