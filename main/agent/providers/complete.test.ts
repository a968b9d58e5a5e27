import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { type ModelServer, startModelServer, turn } from '../../../test/support/modelServer/index.ts'
import { tempFolder } from '../../../test/support/tempFolder.ts'
import { invalidateSettingsCache } from '../../services/settings/store.ts'
import { aiComplete } from './complete.ts'

let folder: string
let server: ModelServer

beforeEach(async () => {
  folder = tempFolder()
  vi.stubEnv('VAVEDI_TEST_USERDATA', folder)
  vi.stubEnv('DEEPSEEK_API_KEY', '')
  server = await startModelServer([turn.text(' Done. ')])
})
afterEach(() => server.close())

function store(settings: object) {
  writeFileSync(join(folder, 'settings.json'), JSON.stringify({ schemaVersion: 4, ...settings }))
  invalidateSettingsCache()
}

test('one prompt to the model in use, with the key of the environment', async () => {
  vi.stubEnv('DEEPSEEK_API_KEY', ' env-key ')
  store({
    model: { provider: 'deepseek', model: 'deepseek-chat', temperature: 0.7, reasoning: 'high' },
    providers: { deepseek: { baseUrl: server.url } },
  })
  const context = 'c'.repeat(20_000)
  expect(await aiComplete({ prompt: 'Explain', context, system: ' Be short. ', maxTokens: 96 })).toEqual({
    ok: true,
    text: ' Done. ',
  })
  const [request] = server.requests
  expect(request?.headers.authorization).toBe('Bearer env-key')
  expect(request?.body).toMatchObject({
    model: 'deepseek-chat',
    temperature: 0.7,
    max_tokens: 96,
    messages: [
      { role: 'system', content: 'Be short.' },
      { role: 'user', content: `Explain\n\n\`\`\`\n${'c'.repeat(12_000)}\n\`\`\`` },
    ],
  })
  expect(request?.body).not.toHaveProperty('reasoning_effort')
})

test.each([
  [{ provider: 'custom', model: '' }, 'no_model: pick a model in Settings first'],
  [
    { provider: 'custom', model: 'm' },
    'no_base_url: add the custom endpoint URL in Settings → AI providers first',
  ],
  [
    { provider: 'deepseek', model: 'deepseek-chat' },
    'no_api_key: deepseek needs YOUR API key (BYOK). Open Settings → AI providers and add a key for deepseek.',
  ],
] as const)('with %j nothing is sent', async (model, error) => {
  const asked = vi.fn()
  vi.stubGlobal('fetch', asked)
  expect(await aiComplete({ prompt: 'x', model })).toEqual({ ok: false, error })
  expect(asked).not.toHaveBeenCalled()
})

test.each([
  ['its caller gives it up', true, 120],
  ['a minute has passed', false, 60_000],
])('a call ends when %s', async (_, aborted, ms) => {
  vi.useFakeTimers()
  const silent: typeof fetch = (_url, { signal } = {}) =>
    new Promise((_resolve, reject) => signal?.addEventListener('abort', () => reject(signal.reason)))
  vi.stubGlobal('fetch', silent)
  const model = { provider: 'ollama', model: 'm' } as const
  const answer = aiComplete({ prompt: 'x', model, signal: { aborted } })
  await vi.advanceTimersByTimeAsync(ms)
  expect(await answer).toEqual({ ok: false, error: 'aborted' })
})
