/*
 * Runs whole answers through a local model server and checks what is left of them after reading:
 * text, reasoning, tool calls, usage and the parts kept for the next call. `read` and `readAs`
 * start a server that plays the given events and record the turn, while `delta`, `call` and
 * `details` build those events in the shapes that different servers use.
 */
import { afterEach, expect, test } from 'vitest'
import type { ModelConfig } from '../../../../shared/models/providers.ts'
import { type ModelServer, startModelServer } from '../../../../test/support/modelServer/index.ts'
import { recordTurn } from '../../../../test/support/recordTurn.ts'

let server: ModelServer | undefined
afterEach(() => server?.close())

async function read(...events: unknown[]) {
  return readAs({ provider: 'custom', model: 'm' }, ...events)
}

async function readAs(model: ModelConfig, ...events: unknown[]) {
  server = await startModelServer([{ events }])
  return recordTurn({ model, baseUrl: server.as(model.provider), apiKey: 'k' })
}

const delta = (delta: object, finish_reason: string | null = null) => ({
  choices: [{ delta, finish_reason }],
})
/**
 * An `index` that is left out is undefined and does not survive JSON, which gives the form of a
 * server that does not number its calls.
 */
const call = (id: string | null, name: string | null, args: string, index?: number) =>
  delta({ tool_calls: [{ index, id, function: { name, arguments: args } }] })

/**
 * The form of an id made here, for a call that came without one or with one already taken.
 */
const own = expect.stringMatching(/^[a-f\d]{9}$/)

// Without ids the arguments decide: after `{` a further piece for `read` goes on with the same
// call, but after `{"n":1}`, which is whole, it opens another. With numbers, the index alone
// separates two calls that share the id `0`, and the second then gets an id of its own.
test.each([
  [
    'numbered',
    [call('a', 'read', '{', 0), call('b', 'list', '{', 1), call(null, null, '}', 0), call('', '', '}', 1)],
    [
      ['a', 'read', '{}'],
      ['b', 'list', '{}'],
    ],
  ],
  [
    'told apart by id',
    [call('a', 'read', '{'), call(null, null, '}'), call('b', 'read', '{}')],
    [
      ['a', 'read', '{}'],
      ['b', 'read', '{}'],
    ],
  ],
  ['without ids', [call(null, 'read', '{'), call(null, 'read', '}')], [[own, 'read', '{}']]],
  [
    'without ids, one after the other',
    [call(null, 'read', '{"n":1}'), call(null, 'read', '{"n":2}')],
    [
      [own, 'read', '{"n":1}'],
      [own, 'read', '{"n":2}'],
    ],
  ],
  [
    'of one id',
    [call('0', 'read', '{}', 0), call('0', 'list', '{}', 1)],
    [
      ['0', 'read', '{}'],
      [own, 'list', '{}'],
    ],
  ],
])('calls that are %s', async (_, events, calls) => {
  const seen = await read(...events, delta({}, 'tool_calls'))
  expect(seen.result?.stopReason).toBe('tool_use')
  expect(seen.calls.slice(-calls.length)).toEqual(calls)
})

// `nonsense` does not parse and `null` is no object, so both count as empty events. Of the two
// reasoning members only the first is read, hence `a` without `b`.
test('an answer needs no reason to stop, no usage and no sense in between', async () => {
  const seen = await read(
    'nonsense',
    'null',
    {},
    delta({ content: 'four', reasoning_content: 'a', reasoning: 'b' }),
    '[DONE]',
  )
  expect(seen).toMatchObject({ text: ['four'], thinking: ['a'], result: { stopReason: 'end_turn' } })
  expect(seen.result?.usage).toEqual({ inputTokens: 11, outputTokens: 1, costUsd: 0, estimated: true })
})

// `</think>` with nothing open is plain text, and so is a second `<think>` inside the reasoning.
// The last ` <` could still begin a tag and has to come out when the stream ends.
test('text that only looks like a tag arrives after all', async () => {
  const pieces = ['a <', 'b></think> <thi', 'nk>c<think>d', '</thi', 'nk', '>e <']
  const seen = await read(...pieces.map((content) => delta({ content })), '[DONE]')
  expect(seen.text.join('')).toBe('a <b></think> e <')
  expect(seen.thinking.join('')).toBe('c<think>d')
})

// The total leaves 1300 - 1000 = 300 for output, which beats the reported 10.
test('output is what the total says, and cached input has its own price', async () => {
  const usage = { prompt_tokens: 1000, completion_tokens: 10, total_tokens: 1300 }
  const plain = await read(delta({}, 'stop'), { usage })
  const cached = await read(delta({}, 'stop'), {
    usage: { ...usage, prompt_tokens_details: { cached_tokens: 900 } },
  })
  expect(cached.result?.usage).toMatchObject({ inputTokens: 1000, outputTokens: 300, cacheReadTokens: 900 })
  expect(cached.result?.usage.costUsd).toBeLessThan(plain.result?.usage.costUsd ?? 0)
})

// In the second row the zero is already a number and ends the search, so the 4 behind it is not
// used, and a zero is not recorded.
test.each([
  [{ prompt_tokens: 9, num_cached_tokens: 4 }, 4],
  [{ prompt_tokens: 9, prompt_cache_hit_tokens: 0, cached_tokens: 4 }, undefined],
])('%j: %j cached', async (usage, tokens) => {
  const seen = await read({ choices: [{ delta: {}, finish_reason: 'stop', usage }] })
  expect(seen.result?.usage.cacheReadTokens).toBe(tokens)
})

/**
 * The signature arrives with a null text, which must not wipe out the text gathered before it.
 */
const seal = { type: 'reasoning.text', text: null, signature: 's', index: 0 }
const details = (...reasoning_details: object[]) => delta({ reasoning_details })

// Pieces of `reasoning.text` grow together until the signature comes, while encrypted ones stay
// separate even with the same type and index.
test.each<[string, ModelConfig, object[], object]>([
  [
    'a list of parts',
    { provider: 'mistral', model: 'mistral-large-4' },
    [
      delta({ content: [{ type: 'thinking', thinking: [{ type: 'text', text: 'pl' }] }] }),
      delta({ content: [{ type: 'thinking', thinking: [{ type: 'text', text: 'an' }] }] }),
      delta({ content: [{ type: 'text', text: 'Yes' }] }),
    ],
    { type: 'thinking', thinking: [{ type: 'text', text: 'plan' }] },
  ],
  [
    'details in pieces',
    { provider: 'openrouter', model: 'm' },
    [
      details({ type: 'reasoning.text', text: 'pl', index: 0 }),
      details({ type: 'reasoning.text', text: 'an', index: 0 }),
      details(seal, { type: 'reasoning.encrypted', data: 'x', index: 0 }),
      details({ type: 'reasoning.encrypted', data: 'y', index: 0 }),
      delta({ content: 'Yes' }),
    ],
    {
      reasoning_details: [
        { type: 'reasoning.text', text: 'plan', signature: 's', index: 0 },
        { type: 'reasoning.encrypted', data: 'x', index: 0 },
        { type: 'reasoning.encrypted', data: 'y', index: 0 },
      ],
    },
  ],
  [
    'a member',
    { provider: 'deepseek', model: 'deepseek-flash' },
    [...['p', 'l', 'an'].map((reasoning_content) => delta({ reasoning_content })), delta({ content: 'Yes' })],
    { reasoning_content: 'plan' },
  ],
])('reasoning that comes as %s is kept as the provider wants it back', async (_, model, events, own) => {
  const seen = await readAs(model, ...events, delta({}, 'stop'))
  expect(seen.text).toEqual(['Yes'])
  // The reasoning stands before the text, and 3 is the length of `Yes`.
  expect(seen.result?.kept?.parts).toEqual([{ own }, { text: 3 }])
})

test('a model that asks for tools without end is not listened to', async () => {
  // Each call has an id of its own, so none joins another and the last is one more than the 1000
  // allowed.
  const calls = Array.from({ length: 1001 }, (_, index) => call(`c${index}`, 'read', '{}'))
  expect((await read(...calls)).error).toMatchObject({ message: expect.stringContaining('over 1000 tools') })
})
