import { expect, test } from 'vitest'
import type { ModelConfig, ProviderId } from '../../../../shared/models/providers.ts'
import type { StreamArgs } from '../types.ts'
import { chatAddress, chatBody, chatHeaders, toMessages } from './request.ts'

const call = (model: ModelConfig, more: Partial<StreamArgs> = {}): StreamArgs => ({
  model,
  system: 'S',
  messages: [],
  tools: [],
  signal: new AbortController().signal,
  onText: () => {},
  onToolUse: () => {},
  ...more,
})

test.each<[ProviderId, string, string]>([
  ['custom', ' http://localhost:1234/ ', 'http://localhost:1234/v1/chat/completions'],
  ['custom', 'http://host/api/', 'http://host/api/chat/completions'],
  ['custom', 'not an address', 'not an address/chat/completions'],
  ['custom', '', 'https://api.openai.com/v1/chat/completions'],
  ['ollama', ' ', 'http://localhost:11434/v1/chat/completions'],
])('%s at %j is asked at %s', (provider, baseUrl, address) => {
  expect(chatAddress(call({ provider, model: 'm' }, { baseUrl }))).toBe(address)
})

test('a server without a key gets no authorization header', () => {
  expect(chatHeaders(call({ provider: 'ollama', model: 'm' }, { apiKey: '' }))).toEqual({
    'content-type': 'application/json',
  })
})

test.each<[ModelConfig, object]>([
  [
    { provider: 'openai', model: 'gpt-5.5', reasoning: 'none' },
    { max_completion_tokens: 32000, reasoning_effort: 'minimal' },
  ],
  [{ provider: 'openai', model: 'gpt-5.5', reasoning: 'off' }, { max_completion_tokens: 32000 }],
  [
    { provider: 'openrouter', model: 'openai/gpt-5.3-codex', maxTokens: 5 },
    { max_completion_tokens: 5, usage: { include: true } },
  ],
  [{ provider: 'custom', model: 'GPT-5.5' }, { max_tokens: 32000 }],
  [{ provider: 'custom', model: 'qwen3-coder-next', reasoning: 'high' }, { max_tokens: 16384 }],
  [
    { provider: 'custom', model: 'deepseek-r1', reasoning: 'high', temperature: 0 },
    { max_tokens: 16384, temperature: 0, reasoning_effort: 'high' },
  ],
  [
    { provider: 'custom', model: 'm', topP: 0.9, stop: ['', 'END'] },
    { max_tokens: 16384, top_p: 0.9, stop: ['END'] },
  ],
])('%j sends %j', (model, fields) => {
  const { body } = chatBody(call(model, { promptCaching: false }))
  expect(JSON.parse(JSON.stringify(body))).toEqual({
    model: model.model,
    messages: [{ role: 'system', content: 'S' }],
    stream: true,
    stream_options: { include_usage: true },
    ...fields,
  })
})

test('the call’s tuning goes before the model’s, even where nothing in it is usable', () => {
  const model: ModelConfig = {
    provider: 'custom',
    model: 'm',
    topP: 0.9,
    stop: ['END'],
    parallelToolCalls: true,
  }
  const tools = [{ name: 'a', description: '', parameters: {}, kind: 'fs' as const }]
  const { body } = chatBody(call(model, { topP: 0, stop: [''], parallelToolCalls: false, tools }))
  expect(body).toMatchObject({ top_p: 0.9, stop: undefined, parallel_tool_calls: false })
})

test('the conversation keeps its order; what a server would refuse is mended or left out', () => {
  const png = 'data:image/png;base64,AAAA'
  expect(
    toMessages(
      'S',
      [
        { role: 'user', text: 'Look', images: [png, 'data:image/svg+xml;base64,AAAA', 'https://x/y.png'] },
        {
          role: 'assistant',
          toolCalls: [{ id: 'a', name: 'read', args: '{"cut' }],
          thinking: 'x',
          thinkingSignature: 'y',
        },
        { role: 'tool_result', callId: 'a', content: '' },
        { role: 'tool_result', callId: 'b', content: 'from nowhere' },
      ],
      true,
    ),
  ).toEqual([
    { role: 'system', content: 'S' },
    {
      role: 'user',
      content: [
        { type: 'text', text: 'Look' },
        { type: 'image_url', image_url: { url: png } },
      ],
    },
    {
      role: 'assistant',
      content: ' ',
      tool_calls: [{ id: 'a', type: 'function', function: { name: 'read', arguments: '{}' } }],
    },
    { role: 'tool', tool_call_id: 'a', content: '(empty tool result)' },
  ])
})
