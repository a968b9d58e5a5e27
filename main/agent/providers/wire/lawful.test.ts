/*
 * Runs `lawfulTurns` and `lawfulTools` on small made-up conversations and compares what a protocol
 * would be given to write. The helpers build a request from a few messages, with no network behind
 * it. Some tests rest on ids, names and places being derived from their input alone, so that a
 * later request repeats what an earlier one said.
 */
import { expect, test } from 'vitest'
import type { ModelConfig } from '../../../../shared/models/providers.ts'
import { CORE_DEFS } from '../../../../shared/tools/catalogue/index.ts'
import { ESSENTIAL_TOOL_NAMES } from '../../../../shared/tools/profiles.ts'
import type { ProviderMessage, StreamArgs } from '../types.ts'
import { lawfulTurns } from './lawful.ts'
import { placeOf } from './place.ts'
import type { Refused } from './refusals.ts'
import { lawfulTools } from './tools.ts'

const nothing: Refused = { members: new Set(), tools: new Set(), anyTool: false, pictures: false }
/**
 * Only the form of a data address is checked, so four base64 letters do for a picture.
 */
const png = 'data:image/png;base64,AAAA'

/**
 * Two calls with the same model and no `baseUrl` share one place, which the test of kept parts
 * relies on. The cast covers the members of `StreamArgs` that are left out.
 */
const call = (messages: ProviderMessage[], model: ModelConfig = { provider: 'custom', model: 'm' }) =>
  ({ model, messages, tools: [], system: '' }) as unknown as StreamArgs

const asks = (id: string, name = 'read'): ProviderMessage => ({
  role: 'assistant',
  toolCalls: [{ id, name, args: '{}' }],
})
const answers = (callId: string, content: string): ProviderMessage => ({
  role: 'tool_result',
  callId,
  content,
})

// A result is written into the turn of its call wherever it arrives, so the user's words in
// between become a turn after it. The answer for `elsewhere` finds no waiting call and is dropped.
test('every call has one result right behind it, and an id of its own', () => {
  const turns = lawfulTurns(
    call([
      { role: 'user', text: 'Go' },
      asks('call_0'),
      { role: 'user', text: 'And quickly!' },
      answers('call_0', 'first'),
      answers('elsewhere', 'from nowhere'),
      asks('call_0'),
      answers('call_0', ' '),
      asks('read 2'),
    ]),
    nothing,
    true,
  )
  const results = turns.flatMap((turn) => (turn.role === 'assistant' ? turn.results : []))
  expect(turns.map((turn) => turn.role)).toEqual(['user', 'assistant', 'user', 'assistant', 'assistant'])
  expect(results.map(({ text }) => text)).toEqual([
    'first',
    '(empty tool result)',
    '[interrupted — no result recorded]',
  ])
  // The second `call_0` is already taken and becomes the digest of `call_0 0`; `read 2` does not
  // have the provider's form and is renamed too.
  expect(results.map(({ callId }) => callId)).toEqual([
    'call_0',
    expect.stringMatching(/^[a-z\d]{9}$/),
    expect.stringMatching(/^[a-z\d]{9}$/),
  ])
})

test('blank texts go, and nobody is asked to go on from the model’s own last word', () => {
  const turns = lawfulTurns(
    call([
      { role: 'user', text: ' \n' },
      { role: 'user', text: '', images: [png, 'https://x/y.png'] },
      { role: 'assistant', text: ' ' },
      { role: 'assistant', text: 'Done' },
    ]),
    nothing,
    true,
  )
  // The web address is no data address and falls away, so the second message stays for its one
  // picture. `Done` would end the list without any results, hence the added user turn.
  expect(turns).toMatchObject([
    { role: 'user', text: '', pictures: [{ url: png }] },
    { role: 'assistant', said: [{ text: 'Done' }] },
    { role: 'user', text: 'Continue.' },
  ])
})

test('what a provider has said comes back whole to its own place and to no other', () => {
  const own = { type: 'thinking', thinking: '', signature: 's' }
  const here = call([])
  const message: ProviderMessage = {
    role: 'assistant',
    text: 'I read.',
    toolCalls: [{ id: 'a', name: 'read', args: '{}' }],
    kept: {
      by: placeOf(here),
      parts: [{ text: 2 }, { own }, { text: 5 }, { call: 'a', own: { seal: 1 } }, { own }],
    },
  }
  const saidTo = (args: StreamArgs, said = message) =>
    lawfulTurns({ ...args, messages: [said] }, nothing, true).flatMap((turn) =>
      turn.role === 'assistant' ? turn.said : [],
    )
  const asked = { id: 'a', name: 'read', args: '{}' }
  expect(saidTo(here)).toEqual([
    { text: 'I ' },
    { own },
    { text: 'read.' },
    { call: asked, own: { seal: 1 } },
  ])
  const plain = [{ text: 'I read.' }, { call: asked }]
  // Another address adds a digest to the place, so the kept parts no longer belong to it and only
  // text and call are sent.
  expect(saidTo({ ...here, baseUrl: 'https://other.test' })).toEqual(plain)
  expect(saidTo(call([], { provider: 'custom', model: 'n' }))).toEqual(plain)
  // The kept lengths add up to 7, but this text has 6 characters; parts that do not fit the
  // message are given up as a whole.
  expect(saidTo(here, { ...message, text: 'I read' })).toEqual([{ text: 'I read' }, { call: asked }])
})

test('without tools, calls and results are told in words', () => {
  const messages = [asks('a'), { ...answers('a', 'text of a.txt'), images: [png] } as ProviderMessage]
  // The result becomes a user turn, so the list does not end with the model and no `Continue.`
  // follows.
  expect(lawfulTurns(call(messages), { ...nothing, pictures: true }, false)).toMatchObject([
    { said: [{ text: '\n```varova-tool\n{"tool":"read","args":{}}\n```\n' }], results: [] },
    { text: '[Result of read]\ntext of a.txt\n[a picture that this model cannot see]', pictures: [] },
  ])
})

test('a name that no provider takes is replaced by one that is always the same', () => {
  const tool = { name: `mcp.${'x'.repeat(80)}`, description: '', parameters: {}, kind: 'fs' as const }
  const [first] = lawfulTools({ ...call([]), tools: [tool] }, nothing)
  // 4 + 50 + 1 + 9 makes 64 characters. The digest at the end keeps long names apart that begin
  // alike.
  expect(first?.name).toMatch(/^mcp_x{50}_[a-z\d]{9}$/)
  // A call in the history must carry the same replaced name as the tool on offer, or the two would
  // not match.
  const turns = lawfulTurns(call([asks('a', tool.name)]), nothing, true)
  expect(turns).toMatchObject([{ said: [{ call: { name: first?.name } }] }])
})

test('a schema for Kimi has its type in the branches', () => {
  const parameters = { properties: { a: { type: 'string', anyOf: [{ minLength: 1 }, { type: 'null' }] } } }
  const tool = { name: 'a', description: '', parameters, kind: 'fs' as const }
  const args = { ...call([], { provider: 'moonshot', model: 'kimi-k3' }), tools: [tool] }
  // The outer `string` moves only into the branch without a type; the `null` branch keeps its own.
  expect(lawfulTools(args, nothing)[0]?.parameters).toEqual({
    properties: { a: { anyOf: [{ type: 'string', minLength: 1 }, { type: 'null' }] } },
  })
})

test('of too many tools, those of servers and the daily ones stay', () => {
  const tools = [
    ...CORE_DEFS,
    ...Array.from({ length: 28 }, (_, n) => ({
      name: `mcp__s__t${n}`,
      description: '',
      parameters: {},
      kind: 'mcp' as const,
    })),
  ]
  const offered = (provider: ModelConfig['provider']) =>
    lawfulTools({ ...call([], { provider, model: 'm' }), tools }, nothing).map(({ name }) => name)
  expect(offered('anthropic')).toHaveLength(tools.length)
  const few = offered('openai')
  // The 28 server tools leave 100 places, so the limit only bites while `CORE_DEFS` holds more
  // than 100.
  expect(few).toHaveLength(128)
  expect(few.filter((name) => name.startsWith('mcp__'))).toHaveLength(28)
  expect(few).toEqual(expect.arrayContaining([...ESSENTIAL_TOOL_NAMES]))
})
