/*
 * Checks which address is asked for models, how the rows are cleaned and sorted, and what a
 * failure tells. A stub takes the place of the global fetch, so no request leaves the process, and
 * each call of serve replaces the stub before it. The mock that serve returns keeps the calls,
 * from which the tests read addresses, headers and options.
 */
import { expect, test, vi } from 'vitest'
import { listModels, verify } from './listing.ts'

/** Answers each address that holds one of the texts; every other one cannot be reached. */
function serve(answers: Record<string, () => Response>) {
  // The error for an unreachable address carries a cause, as a failed fetch does; listing.ts words
  // such errors differently from those without one.
  const asked = vi.fn<typeof fetch>(async (url) => {
    const answer = Object.entries(answers).find(([part]) => String(url).includes(part))?.[1]
    // The answer is made anew for each call, because the body of a Response can be read only once.
    if (answer) return answer()
    throw new TypeError('fetch failed', { cause: new Error('connect ECONNREFUSED') })
  })
  vi.stubGlobal('fetch', asked)
  return asked
}

const list = (...data: unknown[]) => ({ '': () => Response.json({ data }) })

test.each([
  ['anthropic', undefined, 'https://api.anthropic.com/v1/models?limit=1000'],
  ['anthropic', 'http://h/v2beta/openai/', 'http://h/v2beta/openai/models?limit=1000'],
  ['anthropic', 'http://h/openai', 'http://h/openai/v1/models?limit=1000'],
  [' DeepSeek ', 'http://h', 'http://h/v1/models'],
  ['custom', 'http://h/openai', 'http://h/openai/models'],
  ['ollama', undefined, 'http://localhost:11434/api/tags'],
  ['custom', 'localhost:11434', 'http://localhost:11434/v1/models'],
])('%s at %s lists its models at %s', async (provider, baseUrl, url) => {
  const asked = serve(list())
  expect(await listModels(provider, { ...(baseUrl && { baseUrl }) })).toEqual({ ok: true, models: [] })
  expect(asked.mock.calls.map(([address]) => address)).toEqual([url])
})

// The second "old" row is dropped, so its 999 does not replace 100. A label equal to the id is
// left out, the embedding model and the row without a name disappear, and a model without a date
// goes last.
test('a list comes newest first, each model once', async () => {
  serve(
    list(
      { id: 'old', created: 100.7, display_name: 'old', context_length: '8000' },
      { name: ' timeless ' },
      { id: 'new', created_at: '2026-01-02T00:00:00Z', display_name: 'New' },
      { id: 'old', created: 999 },
      { id: 'text-embedding-3-small', created: 200 },
      {},
    ),
  )
  // The date text becomes seconds since 1970: 1767312000 is midnight UTC on 2 January 2026.
  const newest = { id: 'new', label: 'New', created: 1767312000 }
  const rest = [{ id: 'old', created: 100, context: 8000 }, { id: 'timeless' }]
  expect((await listModels('openai', {})).models).toEqual([newest, ...rest])
  expect((await verify('xai', {})).models).toEqual(['new', 'old', 'timeless'])
})

// "olive-1" stays although it contains "live", and "a-live-one" stays because its capabilities
// speak for it. A shutdown date may be a text or a number of seconds; 9e9 lies far in the future.
test.each<[string, unknown, string[]]>([
  [
    'by its name',
    [{ id: 'grok-imagine-image' }, { id: 'grok-4.7' }, { id: 'olive-1' }],
    ['grok-4.7', 'olive-1'],
  ],
  [
    'by its own words',
    [
      { id: 'a-live-one', capabilities: { completion_chat: true, function_calling: true } },
      { id: 'no-chat', capabilities: { completion_chat: false, function_calling: true } },
      { id: 'no-tools', supported_parameters: ['temperature'] },
      { id: 'draws', supported_parameters: ['tools'], architecture: { output_modalities: ['image'] } },
    ],
    ['a-live-one'],
  ],
  [
    'unless it is gone',
    [
      { id: 'past', shutdown_date: '2026-01-01' },
      { id: 'x', shutdown_date: 9e9 },
    ],
    ['x'],
  ],
  ['under its bare id', { models: [{ name: 'models/gemini-3.8-flash' }] }, ['gemini-3.8-flash']],
])('a model is listed %s', async (_, body, models) => {
  serve({ '': () => Response.json(body) })
  expect((await verify('xai', {})).models).toEqual(models)
})

// The 302 has no body, so the address in its location header becomes the explanation.
test('a listing follows no redirect, which would take the key along', async () => {
  const headers = { location: 'https://elsewhere.example/models' }
  const asked = serve({ '': () => new Response(null, { status: 302, headers }) })
  expect((await listModels('xai', {})).error).toBe('HTTP 302 — https://elsewhere.example/models')
  expect(asked.mock.calls[0]?.[1]).toMatchObject({ redirect: 'manual' })
})

// The key is given with spaces around it and is still found in the answer. The token after
// "Bearer" is hidden too, though it is not the key.
test('a failed listing says why without telling the key', async () => {
  const refusal = () => new Response('bad key sk-123456\nBearer abc', { status: 401 })
  serve({ deepseek: refusal })
  expect(await listModels('deepseek', { apiKey: ' sk-123456 ' })).toEqual({
    ok: false,
    models: [],
    error: 'HTTP 401 — bad key [REDACTED] Bearer [REDACTED]',
  })
  expect((await listModels('xai', {})).error).toBe('fetch failed: connect ECONNREFUSED')
  expect((await listModels(' Nobody', {})).error).toBe('UNKNOWN_PROVIDER:  Nobody')
  expect((await listModels('custom', {})).error).toBe('NO_BASE_URL')
  const late = new DOMException('The operation was aborted due to timeout', 'TimeoutError')
  vi.stubGlobal('fetch', () => Promise.reject(late))
  expect((await listModels('xai', {})).error).toBe('TIMEOUT')
})

// The first request, without "limit=1000", finds no answer. The second one succeeds, which is why
// the header is read from calls[1].
test('a custom address may speak the messages protocol', async () => {
  const asked = serve({ 'limit=1000': () => Response.json({ data: [{ id: 'm' }] }) })
  expect(await verify('custom', { baseUrl: 'http://h', apiKey: 'k' })).toEqual({ ok: true, models: ['m'] })
  expect(asked.mock.calls[1]?.[1]?.headers).toMatchObject({ 'x-api-key': 'k' })
})
