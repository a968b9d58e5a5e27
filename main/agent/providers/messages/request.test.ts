import { expect, test } from 'vitest'
import type { StreamArgs } from '../types.ts'
import { messagesBody, toMessages } from './request.ts'

const text = (text: string) => ({ type: 'text', text })

test('neighbours of one role become one message, and results belong to the user', () => {
  const image = { type: 'image', source: { type: 'base64', media_type: 'image/jpeg', data: 'AAAA' } }
  const jpg = 'data:image/jpg;base64,AAAA'
  expect(
    toMessages([
      { role: 'user', text: '', images: [jpg, 'data:image/png;base64,A A'] },
      { role: 'assistant', thinking: 'unsigned', text: 'I read.' },
      {
        role: 'assistant',
        thinking: 'plan',
        thinkingSignature: 's',
        toolCalls: [{ id: 'a', name: 'read', args: '{"n":1}' }],
      },
      { role: 'tool_result', callId: 'a', content: '', images: [jpg] },
      { role: 'tool_result', callId: 'b', content: 'from nowhere' },
      { role: 'user', text: 'Go on' },
    ]),
  ).toEqual([
    { role: 'user', content: [image] },
    {
      role: 'assistant',
      content: [
        text('I read.'),
        { type: 'thinking', thinking: 'plan', signature: 's' },
        { type: 'tool_use', id: 'a', name: 'read', input: { n: 1 } },
      ],
    },
    {
      role: 'user',
      content: [
        {
          type: 'tool_result',
          tool_use_id: 'a',
          content: [text('(empty tool result)'), image],
          is_error: false,
        },
        text('Go on'),
      ],
    },
  ])
})

test.each([
  ['high', 8000, { max_tokens: 20480, temperature: 1, thinking: { type: 'enabled', budget_tokens: 16384 } }],
  ['low', 9000, { max_tokens: 9000, temperature: 1, thinking: { type: 'enabled', budget_tokens: 2048 } }],
  ['minimal', 8000, { max_tokens: 8000, temperature: 0.2, top_p: 0.9, stop_sequences: ['END'] }],
])('reasoning %s within %i tokens', (reasoning, maxTokens, fields) => {
  const model = {
    provider: 'anthropic',
    model: 'm',
    reasoning,
    maxTokens,
    temperature: 0.2,
    topP: 0.9,
    stop: ['END'],
  }
  const args = { model, system: 'S', messages: [], tools: [], promptCaching: false } as unknown as StreamArgs
  expect(JSON.parse(JSON.stringify(messagesBody(args)))).toEqual({
    model: 'm',
    system: [text('S')],
    messages: [],
    stream: true,
    ...fields,
  })
})
