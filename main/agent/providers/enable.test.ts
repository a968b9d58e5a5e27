import { afterEach, expect, test, vi } from 'vitest'
import type { ProviderEnableRequest } from '../../../shared/models/info.ts'
import type { ProviderId } from '../../../shared/models/providers.ts'
import { enableProvider, pickDefaultModel, shouldAdoptDefault } from './enable.ts'
import { resetRouterListForTests } from './models/routerList.ts'

afterEach(resetRouterListForTests)

test.each<[ProviderId, ProviderEnableRequest, object]>([
  ['anthropic', { apiKey: ' ' }, { apiKey: 'MISSING_KEY' }],
  ['anthropic', { apiKey: 'your-api-key' }, { apiKey: 'INVALID_KEY' }],
  ['openai', { apiKey: 'sk-xxxx' }, { apiKey: 'INVALID_KEY' }],
  ['custom', { apiKey: 'todo' }, { apiKey: 'INVALID_KEY', baseUrl: 'MISSING_BASE_URL' }],
  ['custom', { baseUrl: 'https://me:secret@host' }, { baseUrl: 'LOGIN_IN_BASE_URL' }],
])('%s cannot be enabled with %j', async (provider, request, fieldErrors) => {
  expect(await enableProvider(provider, request)).toEqual({
    ok: false,
    models: [],
    adopt: false,
    fieldErrors,
  })
})

test('a provider that nobody can reach is enabled with the ids known beforehand', async () => {
  vi.stubGlobal('fetch', () => Promise.reject(new Error('no network')))
  const request: ProviderEnableRequest = {
    apiKey: 'sk-0123456789',
    curatedModels: ['deepseek-flash', ' ', 'deepseek-chat'],
    active: { provider: 'anthropic', model: 'claude-sonnet-5.5', hasKey: false },
  }
  expect(await enableProvider('deepseek', request)).toEqual({
    ok: true,
    models: ['deepseek-flash', 'deepseek-chat'],
    adopt: true,
    defaultModel: 'deepseek-flash',
    warning: 'MODEL_LIST_UNAVAILABLE: no network',
  })
})

test('the default is a model that we offer, not the newest; the one in use stays, however it is spelled', async () => {
  const list = ['claude-haiku-5-5', 'claude-sonnet-5-5', 'claude-opus-5-5'].map((id) => ({ id }))
  vi.stubGlobal('fetch', async () => Response.json(list))
  const active = { provider: 'anthropic', model: 'claude-sonnet-5.5' } as const
  expect(await enableProvider('anthropic', { apiKey: 'sk-\u200f1234', active })).toMatchObject({
    defaultModel: 'claude-opus-5-5',
    adopt: false,
  })
})

test('the router offers its live list, and a free model first', async () => {
  const free = { prompt: '0', completion: '0' }
  const data = [{ id: 'deepseek/a' }, { id: 'google/b', pricing: free }, { id: 'qwen/c', pricing: free }]
  const asked = vi.fn(async () => Response.json({ data }))
  vi.stubGlobal('fetch', asked)
  const result = {
    ok: true,
    models: ['deepseek/a', 'google/b', 'qwen/c'],
    adopt: true,
    defaultModel: 'qwen/c',
  }
  expect(await enableProvider('openrouter', { apiKey: 'key-1' })).toEqual(result)
  expect(await enableProvider('openrouter', { apiKey: 'key-1', refresh: false })).toEqual(result)
  expect(asked).toHaveBeenCalledOnce()
})

test.each([
  ['meta-llama/b', ['mistralai/a', 'meta-llama/b'], undefined],
  ['x/b:free', ['x/a', 'x/b:free'], undefined],
  ['x/a', ['x/a', 'x/b:free'], new Set<string>()], // the live list calls none of them free
  [null, [' '], undefined],
])('the router starts with %s of %j', (chosen, ids, freeIds) => {
  expect(pickDefaultModel('openrouter', ids, freeIds)).toBe(chosen)
})

test.each([
  [undefined, true],
  [{ provider: 'xai', model: ' ' }, true],
  [{ provider: 'xai', model: 'a' }, false],
  [{ provider: 'xai', model: 'gone' }, true],
  [{ provider: 'openai', model: 'x', hasKey: false }, true],
  [{ provider: 'openai', model: 'x' }, false],
] as const)('with %j in use, the new default takes over: %s', (active, adopts) => {
  expect(shouldAdoptDefault('xai', ['a', 'b'], active)).toBe(adopts)
})
