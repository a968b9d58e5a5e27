/*
 * Checks which model a run gets from complete, partial and missing choices, and what a typed model
 * name means. The expected ids come from the real presets, so a change there has to be followed
 * here.
 */
import { expect, test } from 'vitest'
import type { ModelConfig } from '../../shared/models/providers.ts'
import type { AppSettings } from '../../shared/settings/settings.ts'
import { pickActiveModel, resolveModelQuery } from './providers.ts'

/**
 * The model is taken as unknown so that null and providers that do not exist can be tried.
 */
const settings = (model: unknown, providers: AppSettings['providers'] = {}) => ({
  model: model as ModelConfig,
  providers,
})
const named = (found: { provider: string; model: string } | null) =>
  found && `${found.provider}/${found.model}`

// Blank ids in lastModels are skipped, so ['', 'o3'] yields o3. An unknown provider such as "gone"
// starts the walk through all providers, where ollama is offered without a key unless it is
// disabled.
test.each<[string, ReturnType<typeof settings>, string | null]>([
  ['as chosen', settings({ provider: 'openai', model: ' o3 ' }), 'openai/o3'],
  ['the first of the chosen provider', settings({ provider: 'openai', model: '' }), 'openai/gpt-6.1-terra'],
  [
    'the first that it listed',
    settings({ provider: 'openai', model: '' }, { openai: { lastModels: ['', 'o3'] } }),
    'openai/o3',
  ],
  ['one that needs no key', settings({ provider: 'gone', model: 'x' }), 'ollama/qwen3-coder'],
  ['none', settings(null, { ollama: { enabled: false } }), null],
  ['one that has a key', settings(null, { zai: { apiKey: 'k' }, ollama: { enabled: false } }), 'zai/glm-5.3'],
])('the model of a run: %s', (_, choice, expected) => {
  expect(named(pickActiveModel(choice))).toBe(expected)
})

test('the other members of a choice stay with it', () => {
  expect(pickActiveModel(settings({ provider: 'zai', model: '', temperature: 0 }))).toMatchObject({
    temperature: 0,
  })
})

// A part of a name is sought with the chosen provider first, so "sonnet" follows the choice. A
// provider prefix matches in any case, and what follows it keeps its letters and need not be
// known.
test.each([
  ['sonnet', 'anthropic', 'anthropic/claude-sonnet-5.5'],
  ['sonnet', 'openrouter', 'openrouter/anthropic/claude-sonnet-5.5'],
  ['GPT-5.5', 'anthropic', 'openai/gpt-5.5'],
  ['OpenRouter/Acme/New', 'anthropic', 'openrouter/Acme/New'],
  ['nosuch', 'anthropic', null],
  [' ', 'anthropic', null],
])('the name %j, with %s chosen, means %s', (query, provider, expected) => {
  expect(named(resolveModelQuery(settings({ provider, model: 'x' }), query))).toBe(expected)
})
