/*
 * Plays scripted answers from a local model server through the whole path of a turn, then looks at
 * what was recorded and at the requests the server received. Covered are a tool call with its
 * follow-up turn, the ways an answer can end, and the fallback to the chat protocol.
 */
import { afterEach, expect, test } from 'vitest'
import {
  type ModelServer,
  type Script,
  startModelServer,
  turn,
} from '../../../../test/support/modelServer/index.ts'
import { recordTurn } from '../../../../test/support/recordTurn.ts'
import type { ProviderMessage } from '../types.ts'

let server: ModelServer
afterEach(() => server.close())

const model = { provider: 'openai', model: 'gpt-5.5', reasoning: 'high', temperature: 0.2 } as const
const tool = { name: 'read_file', description: 'Reads.', parameters: { type: 'object' }, kind: 'fs' as const }

/**
 * Scripts are used up in order, one for each request. The returned function puts the same user
 * message before whatever it is given, so a later turn has to pass the earlier answer in again.
 */
async function play(...turns: Script[]) {
  server = await startModelServer(turns)
  const call = { model, baseUrl: server.as('openai'), apiKey: 'k', tools: [tool] }
  return (...messages: ProviderMessage[]) =>
    recordTurn({ ...call, messages: [{ role: 'user', text: 'Read' }, ...messages] })
}

test('a turn with a call, and the next one with its sealed reasoning', async () => {
  const ask = await play(
    turn.tool('read_file', ['{"path":', '"a.txt"}'], {
      thinking: ['Let me', ' see'],
      text: ['Rea', 'ding.'],
      usage: { input: 1000, output: 500, cacheRead: 900 },
    }),
    turn.text('Done.'),
  )
  const first = await ask()
  expect(first).toMatchObject({ text: ['Rea', 'ding.'], thinking: ['Let me', ' see'] })
  // Partial reports may come before, so only the last one is sure to hold the joined arguments.
  expect(first.calls.at(-1)).toEqual(['call_1', 'read_file', '{"path":"a.txt"}'])
  // The kept text is recorded by its length: "Rea" and "ding." make 8 characters.
  expect(first.result).toMatchObject({
    stopReason: 'tool_use',
    usage: { inputTokens: 1000, outputTokens: 500, cacheReadTokens: 900 },
    kept: {
      parts: [{ own: { type: 'reasoning' } }, { text: 8, own: { phase: 'commentary' } }, { call: 'call_1' }],
    },
  })

  const png = 'data:image/png;base64,AAAA'
  // Handing back kept is what brings the sealed reasoning and the phase into the next request; the
  // row's own text and toolCalls have neither.
  const second = await ask(
    {
      role: 'assistant',
      text: 'Reading.',
      toolCalls: [{ id: 'call_1', name: 'read_file', args: '{"path":"a.txt"}' }],
      ...(first.result?.kept && { kept: first.result.kept }),
    },
    { role: 'tool_result', callId: 'call_1', content: 'text', images: [png] },
  )
  expect(second.text).toEqual(['Done.'])
  // Arrays must match in length and order here, so this also proves that reasoning, message, call
  // and result keep their sequence. The output is a list instead of plain text because the result
  // has a picture.
  expect(server.requests[1]?.body).toMatchObject({
    instructions: 'You help.',
    store: false,
    max_output_tokens: 32000,
    reasoning: { effort: 'high', summary: 'auto' },
    input: [
      { role: 'user', content: [{ type: 'input_text', text: 'Read' }] },
      { type: 'reasoning', encrypted_content: expect.stringMatching(/./) },
      { role: 'assistant', phase: 'commentary', content: [{ type: 'output_text', text: 'Reading.' }] },
      { type: 'function_call', call_id: 'call_1', name: 'read_file' },
      {
        type: 'function_call_output',
        call_id: 'call_1',
        output: [
          { type: 'input_text', text: 'text' },
          { type: 'input_image', image_url: png },
        ],
      },
    ],
  })
})

test.each([
  [
    { type: 'response.incomplete', response: { incomplete_details: { reason: 'max_output_tokens' } } },
    'max_tokens',
  ],
  [{ type: 'response.failed', response: { error: { code: 'server_error', message: 'Busy.' } } }, 'Busy.'],
  [{ type: 'error', code: 'x', message: 'Gone.' }, 'Gone.'],
])('%j ends an answer with %s', async (event, end) => {
  // A refused answer has no result, so the message of the error is compared in its place.
  const ask = await play({ events: [{ type: 'response.output_text.delta', delta: 'a' }, event] })
  const { result, error } = await ask()
  expect(result?.stopReason ?? (error as Error).message).toBe(end)
})

test('an address that does not know this protocol is asked over chat, now and from then on', async () => {
  const unknown = turn.error(404, 'Not Found')
  await play(unknown, turn.text('a'), turn.text('b'))
  const call = { model: { provider: 'openai', model: 'local' }, baseUrl: server.url } as const
  expect((await recordTurn(call)).text).toEqual(['a'])
  expect((await recordTurn(call)).text).toEqual(['b'])
  // Two calls make three requests: the first tries both protocols, the second goes straight to
  // chat.
  expect(server.requests.map(({ path }) => path)).toEqual([
    '/v1/responses',
    '/v1/chat/completions',
    '/v1/chat/completions',
  ])
})
