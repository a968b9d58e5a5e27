/*
 * Drives the router's model list from a stubbed `fetch` through parsing into the module's cache,
 * then checks what the look-ups, `priceFor` and `modelInfo` draw from it. The router look-ups do
 * not fetch, so a test must await `openrouterLiveModels` first. All tests share that one cache,
 * which is why it is emptied after each.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { priceFor } from './prices.ts'
import {
  openrouterContextFor,
  openrouterLiveModels,
  openrouterReasons,
  resetRouterListForTests,
} from './routerList.ts'
import { parseOpenRouterModels } from './routerParse.ts'
import { modelInfo } from './windows.ts'

afterEach(resetRouterListForTests)

function serve(...answers: Response[]) {
  // Each request takes the next answer. Once they run out it gets `Response.error()`, whose `ok`
  // is false, so the request yields no rows.
  const asked = vi.fn<typeof fetch>(async () => answers.shift() ?? Response.error())
  vi.stubGlobal('fetch', asked)
  return asked
}

const list = (...data: unknown[]) => Response.json({ data })

test('what the router says of a model becomes a row', () => {
  const rows = parseOpenRouterModels({
    data: [
      { id: ' a/b ', name: '  ', context_length: 131072.9 },
      { id: 'a/b', name: 'again' },
      { id: 'x/y:FREE', architecture: { input_modalities: ['text'], modality: 'text+image->text' } },
      {
        id: 'x/z',
        name: 'Z',
        context_length: '400000',
        pricing: { prompt: 3e-7, completion: '-1', input_cache_read: ' 0.0000001 ' },
        architecture: { input_modalities: ['text', 'Image'] },
        supported_parameters: ['', ' ', 'Reasoning', 5],
      },
      { id: 'x/zero', pricing: { prompt: '0', completion: '0' } },
      { id: 'x/half', pricing: { prompt: '0' } },
      { id: '' },
      'nonsense',
    ],
  })
  const plain = { ctx: 0, free: false, price: {} }
  // The first "a/b" wins and its window is rounded down. A list of inputs without images outweighs
  // a modality that names one, so "x/y:FREE" has no `vision`. The number 3e-7 is kept as text,
  // while "-1" leaves no completion price. "x/half" is not free, since only one of its prices is
  // given.
  expect(rows).toEqual([
    { ...plain, id: 'a/b', name: 'a/b', ctx: 131072 },
    { ...plain, id: 'x/y:FREE', name: 'x/y:FREE', free: true },
    {
      ...plain,
      id: 'x/z',
      name: 'Z',
      ctx: 400000,
      vision: true,
      price: { prompt: '3e-7', cacheRead: '0.0000001' },
      supportedParameters: ['Reasoning'],
    },
    { ...plain, id: 'x/zero', name: 'x/zero', free: true, price: { prompt: '0', completion: '0' } },
    { ...plain, id: 'x/half', name: 'x/half', price: { prompt: '0' } },
  ])
})

test('the router is asked once in ten minutes for a key, and a failure keeps what is known', async () => {
  vi.useFakeTimers()
  const asked = serve(list({ id: 'a/m', context_length: 5 }), new Response('no', { status: 401 }), list())

  expect(await openrouterLiveModels('  ')).toEqual([])
  expect(asked).not.toHaveBeenCalled()
  const rows = await openrouterLiveModels(' key-1 ')
  expect(await openrouterLiveModels('key-1')).toBe(rows)
  expect(asked).toHaveBeenCalledOnce()
  expect(asked.mock.calls[0]?.[1]?.headers).toEqual({ Authorization: 'Bearer key-1' })

  // Another key does not share the cached rows, so this asks again. The 401 gives an empty list
  // and leaves the rows of key-1 in place.
  expect(await openrouterLiveModels('key-2')).toEqual([])
  expect(await openrouterLiveModels('key-1', { force: true })).toEqual([])
  // Rows aged exactly ten minutes are no longer fresh, so the next call is the fourth request. It
  // fails too, and the window of 5 still comes from the first list.
  vi.advanceTimersByTime(10 * 60_000)
  expect(await openrouterLiveModels('key-1')).toEqual([])
  expect(asked).toHaveBeenCalledTimes(4)
  expect(openrouterContextFor('a/m')).toBe(5)
})

test('a model is found by its vendor, and without one only where a single vendor has it', async () => {
  const prices = { prompt: '0.0000031', completion: '0.0000155' }
  serve(
    list(
      {
        id: 'anthropic/claude-sonnet-4.5',
        context_length: 900_000,
        pricing: prices,
        supported_parameters: ['reasoning'],
      },
      { id: 'other/claude-sonnet-4.5', context_length: 100_000 },
      { id: 'acme/half', pricing: { prompt: '1' } },
    ),
  )
  await openrouterLiveModels('key')

  expect(openrouterContextFor('Anthropic/Claude-Sonnet-4-5')).toBe(900_000)
  // Two vendors list this name with different windows, so the bare id has no single answer.
  expect(openrouterContextFor('claude-sonnet-4.5')).toBeNull()
  expect(openrouterContextFor('vendor2/claude-sonnet-4.5')).toBeNull()
  expect(openrouterReasons('claude-sonnet-4.5')).toBe(true)
  expect(openrouterReasons('acme/half')).toBe(false)
  expect(openrouterReasons('unheard')).toBeNull()

  // The row gives no cache prices, so they follow from the input price: 3.1 × 0.1 = 0.31 for
  // reading and 3.1 × 1.25 = 3.875 for writing.
  expect(modelInfo(' anthropic/claude-sonnet-4.5 ')).toMatchObject({
    contextWindow: 900_000,
    ctxEstimated: false,
    price: {
      input: 3.1,
      output: 15.5,
      cacheRead: 0.31,
      cacheWrite: 3.875,
      source: 'openrouter-live',
      match: 'exact',
      matchedId: 'anthropic/claude-sonnet-4.5',
      fetchedAt: expect.stringMatching(/^\d{4}-.*Z$/),
      sourceUrl: expect.stringMatching(/\/api\/v1\/models$/),
    },
  })
  // Only one of the two has a price, so the bare id means that one.
  expect(priceFor('claude-sonnet-4.5').match).toBe('suffix')
  // Half a price is none.
  expect(priceFor('acme/half').estimated).toBe(true)
})
