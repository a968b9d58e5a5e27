/*
 * Pins down the body that the messages protocol receives, from the conversation and the model's
 * tuning to the finished JSON. Each case goes through callOf first, so the repairs and limits made
 * there are tested together with the body. Caching is off throughout, which keeps cache marks out
 * of the expected values.
 */
import { expect, test } from 'vitest'
import type { ModelConfig } from '../../../../shared/models/providers.ts'
import type { ProviderMessage, StreamArgs } from '../types.ts'
import { callOf } from '../wire/ask.ts'
import { placeOf } from '../wire/place.ts'
import { messagesBody } from './request.ts'

const text = (text: string) => ({ type: 'text', text })

/**
 * The trip through JSON drops undefined members, so the comparison sees what would really be sent.
 */
const bodyOf = (model: Partial<ModelConfig>, messages: ProviderMessage[] = [], tools: object[] = []) => {
  const args = { model, system: 'S', messages, tools, promptCaching: false } as unknown as StreamArgs
  return JSON.parse(JSON.stringify(messagesBody(callOf(args))))
}

test('neighbours of one role become one message, results belong to the user, thinking keeps its place', () => {
  const model = { provider: 'anthropic', model: 'claude-opus-5-5' } as const
  const image = { type: 'image', source: { type: 'base64', media_type: 'image/jpeg', data: 'AAAA' } }
  const jpg = 'data:image/jpg;base64,AAAA'
  const own = { type: 'thinking', thinking: '', signature: 's' }
  const messages: ProviderMessage[] = [
    { role: 'user', text: '', images: [jpg, 'data:image/png;base64,A A'] },
    {
      role: 'assistant',
      text: 'I read.',
      toolCalls: [{ id: 'a', name: 'read', args: '{"n":1}' }],
      kept: { by: placeOf({ model } as StreamArgs), parts: [{ text: 7 }, { own }, { call: 'a' }] },
    },
    { role: 'tool_result', callId: 'a', content: '', images: [jpg] },
    { role: 'user', text: 'Go on' },
  ]
  expect(bodyOf(model, messages, [{ name: 'read' }]).messages).toEqual([
    { role: 'user', content: [image] },
    {
      role: 'assistant',
      content: [text('I read.'), own, { type: 'tool_use', id: 'a', name: 'read', input: { n: 1 } }],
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

const tuning = { temperature: 0.2, topP: 0.9, stop: ['END'], maxTokens: 8000 }

// With reasoning on, temperature and top_p are left out. A budget of 16384 tokens does not fit in
// the 8000 asked for, so max_tokens rises to 20480; without reasoning it stays at 8000.
test.each<[string, string | undefined, object]>([
  [
    'claude-opus-5-5',
    'high',
    {
      thinking: {
        type: 'adaptive',
        display: 'summarized',
        block_binding: { prefix_mismatch_behavior: 'drop_block' },
      },
      output_config: { effort: 'high' },
      stop_sequences: ['END'],
    },
  ],
  [
    'claude-haiku-4-5',
    'high',
    { max_tokens: 20480, thinking: { type: 'enabled', budget_tokens: 16384 }, stop_sequences: ['END'] },
  ],
  ['claude-haiku-4-5', undefined, { temperature: 0.2, top_p: 0.9, stop_sequences: ['END'] }],
])('%s, reasoning %s', (model, reasoning, fields) => {
  const asked = bodyOf({ provider: 'anthropic', model, ...tuning, ...(reasoning && { reasoning }) })
  const common = { model, max_tokens: 8000, system: [text('S')], messages: [], stream: true }
  // The case's own fields come last, so that its max_tokens can replace the common one.
  expect(asked).toEqual({ ...common, ...fields })
})
