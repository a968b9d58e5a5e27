/*
 * Runs normalizeRunParams on requests as a page might send them and compares the repaired run or
 * the refusal code. Nothing is mocked: the user's own model choice and the saved conversation go
 * in through the second argument, so the tests share only a constant model.
 */
import { expect, test } from 'vitest'
import type { ModelConfig } from '../../../shared/models/providers.ts'
import { normalizeRunParams } from './runParams.ts'

const CHOSEN: ModelConfig = { provider: 'anthropic', model: 'opus', temperature: 0.5 }

// The rows follow the order of the checks, and the first that fails names the code. In the last
// row the blank user message doesn't count as asked, and there are no saved messages to fall back
// on.
test.each([
  [undefined, 'NO_PARAMS'],
  ['hello', 'BAD_SHAPE'],
  [{ text: 'hi' }, 'NO_MODEL'],
  [{ model: 'gpt' }, 'NO_USER_MESSAGE'],
  [
    {
      model: 'gpt',
      messages: [
        { role: 'user', content: ' ' },
        { role: 'assistant', content: 'Hi' },
      ],
    },
    'NO_USER_MESSAGE',
  ],
])('%o cannot run: %s', async (request, code) => {
  expect(await normalizeRunParams(request)).toEqual({ ok: false, code })
})

test('a request of two texts is enough', async () => {
  const repaired = await normalizeRunParams({
    model: 'openai / gpt-4o',
    text: ' hi ',
    mode: 'FullAccess',
    taskMode: 'no',
  })
  // The id and timestamp of the added message come from the clock, so only its role and text are
  // compared.
  expect(repaired).toEqual({
    ok: true,
    params: {
      task: 'chat',
      sessionId: '',
      workspace: '',
      mode: 'default',
      model: { provider: 'openai', model: 'gpt-4o' },
      messages: [expect.objectContaining({ role: 'user', content: 'hi' })],
    },
  })
})

// A slash splits only when something stands before it, so "/gpt-5" stays whole and borrows the
// chosen provider. "OpenAI" in capitals is no known provider id: the choice replaces the whole
// model, or without one the provider becomes custom.
test.each([
  ['gpt-5', CHOSEN, { provider: 'anthropic', model: 'gpt-5' }],
  ['/gpt-5', CHOSEN, { provider: 'anthropic', model: '/gpt-5' }],
  ['OpenAI/gpt-5', CHOSEN, CHOSEN],
  ['OpenAI/gpt-5', undefined, { provider: 'custom', model: 'gpt-5' }],
  [{ provider: 'openai', model: ' ' }, CHOSEN, CHOSEN],
  [
    { provider: 'openai', model: 'gpt-5', temperature: '1', maxTokens: 9, reasoning: 'high' },
    CHOSEN,
    { provider: 'openai', model: 'gpt-5', maxTokens: 9, reasoning: 'high' },
  ],
])('the model %o with the choice %o', async (model, chosen, expected) => {
  const known = chosen && { model: chosen }
  expect(await normalizeRunParams({ model, text: 'hi' }, known)).toMatchObject({
    params: { model: expected },
  })
})

test('keys and addresses from the page are dropped, and rows that are none', async () => {
  const rows = [
    { id: 'a', role: 'user', content: 'hi', streaming: true, images: ['b'] },
    { role: 'user', content: [] },
  ]
  const secrets = { apiKey: 'k', baseUrl: 'http://a', providers: { openai: { apiKey: '••••' } } }
  const repaired = await normalizeRunParams({ task: 'compact', model: CHOSEN, messages: rows, ...secrets })
  expect(repaired).toMatchObject({
    params: { task: 'compact', messages: [{ ...rows[0], streaming: false }] },
  })
  // toMatchObject passes over extra fields, so the serialized text is searched for the names at
  // any depth.
  expect(JSON.stringify(repaired)).not.toMatch(/apiKey|baseUrl|providers/)
})

test('without a text of its own the request repeats what the user typed last', async () => {
  const row = (id: string, content: string, model = '') => ({
    id,
    role: 'user' as const,
    content,
    model,
    timestamp: 1,
  })
  // The search runs from the end: rows 4 and 3 are passed over as no prompts of the user, and row
  // 2 is taken and trimmed.
  const saved = [
    row('1', 'first'),
    row('2', ' typed '),
    row('3', 'sent later', 'queued'),
    row('sys:4', 'made'),
  ]
  const request = { model: CHOSEN, sessionId: 's', messages: [{ id: '5', role: 'assistant', content: 'Hi' }] }
  const repaired = await normalizeRunParams(request, { savedMessages: async () => saved })
  expect(repaired).toMatchObject({
    params: { messages: [{ content: 'Hi' }, { role: 'user', content: 'typed' }] },
  })
})
