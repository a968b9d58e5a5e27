import { afterEach, expect, test } from 'vitest'
import { type ModelServer, startModelServer } from '../../../../test/support/modelServer/index.ts'
import { recordTurn } from '../../../../test/support/recordTurn.ts'

let server: ModelServer | undefined
afterEach(() => server?.close())

async function read(...events: unknown[]) {
  server = await startModelServer([{ events }])
  return recordTurn({ model: { provider: 'custom', model: 'm' }, baseUrl: server.url })
}

const delta = (delta: object, finish_reason: string | null = null) => ({
  choices: [{ delta, finish_reason }],
})
const call = (id: string | null, name: string | null, args: string, index?: number) =>
  delta({ tool_calls: [{ index, id, function: { name, arguments: args } }] })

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
  ['without ids', [call(null, 'read', '{'), call(null, 'read', '}')], [['varova_tmp_call_0', 'read', '{}']]],
])('calls that are %s', async (_, events, calls) => {
  const seen = await read(...events, delta({}, 'tool_calls'))
  expect(seen.result?.stopReason).toBe('tool_use')
  expect(seen.calls.slice(-calls.length)).toEqual(calls)
})

test('an answer needs no reason to stop, no usage and no sense in between', async () => {
  const seen = await read(
    'nonsense',
    'null',
    {},
    delta({ content: 'four', reasoning_content: 'a', reasoning: 'b' }),
    '[DONE]',
  )
  expect(seen).toMatchObject({ text: ['four'], thinking: ['a'], result: { stopReason: 'end_turn' } })
  expect(seen.result?.usage).toEqual({ inputTokens: 11, outputTokens: 1, costUsd: 0 })
})

test('text that only looks like a tag arrives after all', async () => {
  const pieces = ['a <', 'b></think> <thi', 'nk>c<think>d', '</thi', 'nk', '>e <']
  const seen = await read(...pieces.map((content) => delta({ content })), '[DONE]')
  expect(seen.text.join('')).toBe('a <b></think> e <')
  expect(seen.thinking.join('')).toBe('c<think>d')
})
