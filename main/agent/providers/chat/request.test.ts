/*
 * Checks what a chat-completions call looks like on the wire: its address, its headers, the fields
 * each provider takes and the way a conversation becomes messages. `call` fills in a minimal set
 * of arguments, `bodyOf` builds the body from them as it would be sent, and `conversation` puts
 * one fixed turn with two tool calls through it. The cases therefore differ only in the model and
 * in what was kept of the earlier answer.
 */
import { expect, test } from 'vitest'
import type { ModelConfig, ProviderId } from '../../../../shared/models/providers.ts'
import type { KeptPart } from '../../../../shared/run/kept.ts'
import type { ProviderMessage, StreamArgs } from '../types.ts'
import { callOf } from '../wire/ask.ts'
import { operationUrl, placeOf } from '../wire/place.ts'
import { chatBody, chatHeaders } from './request.ts'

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

// An address without a path gains `/v1`, one with a path keeps it as it is, one without a scheme
// gets https, and a blank one falls back to a default that depends on the provider.
test.each<[ProviderId, string, string]>([
  ['custom', ' http://localhost:1234/ ', 'http://localhost:1234/v1/chat/completions'],
  ['custom', 'http://host/api/', 'http://host/api/chat/completions'],
  ['custom', 'host.test/v2', 'https://host.test/v2/chat/completions'],
  ['custom', '', 'https://api.openai.com/v1/chat/completions'],
  ['ollama', ' ', 'http://localhost:11434/v1/chat/completions'],
])('%s at %j is asked at %s', (provider, baseUrl, address) => {
  expect(operationUrl(call({ provider, model: 'm' }, { baseUrl }), 'chat/completions')).toBe(address)
})

test('a server without a key gets no authorization header', () => {
  expect(chatHeaders(call({ provider: 'ollama', model: 'm' }, { apiKey: '' }))).toEqual({
    'content-type': 'application/json',
  })
})

/**
 * The round trip through JSON drops members that are undefined, just as sending does, so the tests
 * compare only what a server would get.
 */
const bodyOf = (args: StreamArgs) => JSON.parse(JSON.stringify(chatBody(args, callOf(args))))

// Each row gives only what differs from the shared body in the test. Where a model sets
// `temperature` or `stop` and the row does not expect it, the member must be left out for that
// provider. `stream_options: undefined` takes the shared member back, since `toEqual` treats
// undefined as absent.
test.each<[ModelConfig, object]>([
  [
    { provider: 'custom', model: 'm', reasoning: 'high', temperature: 0, topP: 0.9, stop: ['', 'END'] },
    { max_tokens: 16384, reasoning_effort: 'high', temperature: 0, top_p: 0.9, stop: ['END'] },
  ],
  [
    { provider: 'openrouter', model: 'acme/m-1', maxTokens: 5 },
    { max_tokens: 5, usage: { include: true } },
  ],
  [
    { provider: 'xai', model: 'grok-4.7', temperature: 0.2, stop: ['END'] },
    { max_completion_tokens: 32000, temperature: 0.2 },
  ],
  [{ provider: 'moonshot', model: 'kimi-k3', temperature: 0.2 }, { max_completion_tokens: 16384 }],
  [{ provider: 'deepseek', model: 'deepseek-flash', temperature: 0.2 }, { max_tokens: 32000 }],
  [
    { provider: 'mistral', model: 'codestral-2508', temperature: 0.2 },
    { max_tokens: 16384, temperature: 0.2, stream_options: undefined },
  ],
])('%j sends %j', (model, fields) => {
  const body = {
    messages: [{ role: 'system', content: 'S' }],
    stream: true,
    stream_options: { include_usage: true },
  }
  expect(bodyOf(call(model, { promptCaching: false }))).toEqual({ model: model.model, ...body, ...fields })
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
  // `topP: 0` yields to the model's 0.9, but `stop: ['']` still displaces `['END']` and then has
  // nothing left to send. `false` for parallel calls is a real value and beats the model's `true`.
  const body = bodyOf(call(model, { topP: 0, stop: [''], parallelToolCalls: false, tools }))
  expect(body).toMatchObject({ top_p: 0.9, parallel_tool_calls: false })
  expect(body).not.toHaveProperty('stop')
})

const png = 'data:image/png;base64,AAAA'
const picture = { type: 'image_url', image_url: { url: png } }
const text = (text: string) => ({ type: 'text', text })

/** One turn with two calls, whose second result shows a picture, and a question behind it. */
function conversation(model: ModelConfig, kept?: KeptPart[]) {
  const args = call(model, { promptCaching: false, tools: [tool] })
  // The kept parts carry the place of these same `args`, so they belong to the provider that is
  // being asked. The arguments `{"cut` are broken JSON on purpose.
  const messages: ProviderMessage[] = [
    {
      role: 'assistant',
      text: 'I look.',
      toolCalls: ['aaaaaaaa1', 'aaaaaaaa2'].map((id) => ({ id, name: 'look', args: '{"cut' })),
      ...(kept && { kept: { by: placeOf(args), parts: kept } }),
    },
    { role: 'tool_result', callId: 'aaaaaaaa1', content: 'one' },
    { role: 'tool_result', callId: 'aaaaaaaa2', content: 'two', images: [png] },
    { role: 'user', text: 'And?' },
  ]
  // Without caching the system prompt is exactly one message, so cutting off the first leaves just
  // the turns.
  return bodyOf({ ...args, messages }).messages.slice(1)
}
const tool = { name: 'look', description: '', parameters: {}, kind: 'fs' as const }
const said = [{ text: 7 }, { call: 'aaaaaaaa1' }, { call: 'aaaaaaaa2' }]
/**
 * Arguments that cannot be parsed go back as an empty object, so `{"cut` becomes `{}`.
 */
const asked = ['aaaaaaaa1', 'aaaaaaaa2'].map((id) => ({
  id,
  type: 'function',
  function: { name: 'look', arguments: '{}' },
}))

test('a tool’s picture follows all results of the turn', () => {
  expect(conversation({ provider: 'custom', model: 'm' })).toEqual([
    { role: 'assistant', content: 'I look.', tool_calls: asked },
    { role: 'tool', tool_call_id: 'aaaaaaaa1', content: 'one' },
    { role: 'tool', tool_call_id: 'aaaaaaaa2', content: 'two' },
    { role: 'user', content: [text('What the tools above have shown:'), picture] },
    { role: 'user', content: 'And?' },
  ])
})

test('for Mistral, whatever follows a result joins it, and thinking begins the message', () => {
  const own = { type: 'thinking', thinking: [text('plan')] }
  // No user message may follow a result here, so the picture and the question both end up in the
  // last tool message, whose text turns into a part.
  expect(conversation({ provider: 'mistral', model: 'mistral-large-4' }, [{ own }, ...said])).toEqual([
    { role: 'assistant', content: [own, text('I look.')], tool_calls: asked },
    { role: 'tool', tool_call_id: 'aaaaaaaa1', content: 'one' },
    { role: 'tool', tool_call_id: 'aaaaaaaa2', content: [text('two'), picture, text('And?')] },
  ])
})

const signature = (thought_signature: string) => ({ extra_content: { google: { thought_signature } } })

test.each<[ModelConfig, KeptPart[] | undefined, object]>([
  [
    { provider: 'gemini', model: 'gemini-3.8-flash' },
    [{ text: 7 }, { call: 'aaaaaaaa1', own: signature('s') }, { call: 'aaaaaaaa2' }],
    { tool_calls: [{ ...asked[0], ...signature('s') }, asked[1]] },
  ],
  [
    { provider: 'gemini', model: 'gemini-3.8-flash' },
    undefined,
    { tool_calls: [{ ...asked[0], ...signature('skip_thought_signature_validator') }, asked[1]] },
  ],
  [
    { provider: 'deepseek', model: 'deepseek-flash' },
    [{ own: { reasoning_content: 'plan' } }, ...said],
    { reasoning_content: 'plan', tool_calls: asked },
  ],
  [
    { provider: 'deepseek', model: 'deepseek-flash' },
    undefined,
    { reasoning_content: '(not recorded)', tool_calls: asked },
  ],
  [
    { provider: 'openrouter', model: 'm' },
    [{ own: { reasoning_details: [{ data: 's' }] } }, ...said],
    { reasoning_details: [{ data: 's' }], tool_calls: asked },
  ],
  [{ provider: 'qwen', model: 'qwen3.8-max' }, undefined, { tool_calls: asked }],
])('%j gets back %j as %j', (model, kept, members) => {
  expect(conversation(model, kept)[0]).toEqual({ role: 'assistant', content: 'I look.', ...members })
})
