/*
 * Plays whole model calls against a scripted server and checks both ends: the requests that
 * arrived, and what recordTurn gathered from the callbacks, the result or the error. The scripts
 * given to play answer the requests in order, so one call uses up several when it is asked again
 * or continued. The number of requests therefore shows whether a call was repeated, continued or
 * given up. The last table needs no server and checks only how a model id is rewritten.
 */
import { afterEach, expect, test } from 'vitest'
import type { ToolDef } from '../../../shared/tools/types.ts'
import {
  type ModelServer,
  type Script,
  startModelServer,
  turn,
} from '../../../test/support/modelServer/index.ts'
import { recordTurn } from '../../../test/support/recordTurn.ts'
import { sentModelId } from './turn.ts'

/**
 * Kept outside the tests so that the hook closes it even when an expectation has thrown. play
 * overwrites it, so a test should call play only once or the earlier server stays open.
 */
let server: ModelServer | undefined
afterEach(() => server?.close())

async function play(...turns: Script[]) {
  server = await startModelServer(turns)
  return server
}

/**
 * Its kind is for the program alone: the full request body compared below has no such member.
 */
const readFile: ToolDef = {
  name: 'read_file',
  description: 'Reads.',
  parameters: { type: 'object' },
  kind: 'fs',
}
/**
 * The messages protocol puts this on single blocks and tools, the chat protocol at the top level
 * of the body.
 */
const mark = { cache_control: { type: 'ephemeral' } }

test('an address with its version at the end serves the messages protocol too', async () => {
  const { url, requests } = await play(turn.text('Hi'))
  await recordTurn({
    model: { provider: 'anthropic', model: 'claude-sonnet-4.6' },
    baseUrl: `${url}/v1/`,
    messages: [{ role: 'user', text: 'Hi' }],
  })
  // The version in the address must not be doubled into /v1/v1/messages.
  expect(requests.map(({ path }) => path)).toEqual(['/v1/messages'])
})

test('the messages protocol: one request with its cache marks, an answer with its price', async () => {
  const { url, requests } = await play(
    turn.tool('read_file', ['{"path":', '"a.txt"}'], {
      thinking: ['Let me', ' see'],
      text: ['Rea', 'ding.'],
      usage: { input: 1000, output: 500 },
    }),
  )
  // The marker line splits the system prompt: "S" before it stays the same from turn to turn and
  // gets a cache mark, "D" after it may change and gets none.
  const seen = await recordTurn({
    model: { provider: 'anthropic', model: 'claude-sonnet-4.6' },
    baseUrl: `${url}/`,
    apiKey: 'key-1',
    system: 'S\n\n<!--VAROVA:STATIC_END-->\n\nD',
    messages: [
      { role: 'assistant', text: 'Hi' },
      { role: 'user', text: 'Read a.txt' },
    ],
    tools: [readFile],
  })

  expect(requests[0]).toMatchObject({ path: '/v1/messages', headers: { 'x-api-key': 'key-1' } })
  // The whole body is compared, so an extra member fails too. The conversation began with an
  // assistant entry, so a user entry is put in front of it. The last block of the last message
  // carries the third mark, beside those on the stable prompt and the tool.
  expect(requests[0]?.body).toEqual({
    model: 'claude-sonnet-4-6',
    max_tokens: 32000,
    system: [
      { type: 'text', text: 'S', ...mark },
      { type: 'text', text: 'D' },
    ],
    messages: [
      { role: 'user', content: [{ type: 'text', text: '(conversation continues)' }] },
      { role: 'assistant', content: [{ type: 'text', text: 'Hi' }] },
      { role: 'user', content: [{ type: 'text', text: 'Read a.txt', ...mark }] },
    ],
    stream: true,
    tools: [{ name: 'read_file', description: 'Reads.', input_schema: { type: 'object' }, ...mark }],
  })
  expect(seen.text).toEqual(['Rea', 'ding.'])
  // Each report holds all the arguments so far, not just the new piece. The first is therefore
  // broken JSON, and only the last can be parsed.
  expect(seen.calls[0]).toEqual(['call_1', 'read_file', '{"path":'])
  expect(seen.calls.at(-1)).toEqual(['call_1', 'read_file', '{"path":"a.txt"}'])
  // The cost fits 3 dollars per million input tokens and 15 per million output tokens: 0.003 +
  // 0.0075 = 0.0105. In the kept parts the answer stands as its length, 8 for "Reading.", while
  // the thinking is kept whole with its signature.
  expect(seen.result).toEqual({
    stopReason: 'tool_use',
    usage: {
      inputTokens: 1000,
      outputTokens: 500,
      costUsd: 0.0105,
      cacheReadTokens: 0,
      cacheCreationTokens: 0,
    },
    kept: {
      by: expect.stringMatching(/^anthropic\|claude-sonnet-4-6\|[a-z\d]{9}$/),
      parts: [
        { own: { type: 'thinking', thinking: 'Let me see', signature: expect.stringMatching(/./) } },
        { text: 8 },
        { call: 'call_1' },
      ],
    },
  })
  expect(seen.usage.at(-1)).toEqual(seen.result?.usage)
})

test('the chat protocol: thoughts between tags are no answer, and the price is the router’s', async () => {
  // Both tags are cut across two pieces, so neither can be recognised from one piece alone.
  const { url, requests } = await play({
    text: ['Hel', 'lo <thi', 'nk>plan</th', 'ink> done'],
    usage: { input: 1000, output: 500, cost: 0.00123456789 },
  })
  const seen = await recordTurn({
    model: { provider: 'openrouter', model: 'acme/m-1' },
    baseUrl: url,
    apiKey: 'key-1',
    tools: [readFile],
  })

  expect(requests[0]).toMatchObject({
    path: '/v1/chat/completions',
    headers: { authorization: 'Bearer key-1', 'x-title': 'Varova' },
    body: { max_tokens: 16384, usage: { include: true }, tool_choice: 'auto', ...mark },
  })
  // "lo " is handed on at once while "<thi" is held back until the next piece shows that it opens
  // a tag. Held text must never reach onText, because it cannot be taken back.
  expect(seen.text).toEqual(['Hel', 'lo ', ' done'])
  expect(seen.thinking).toEqual(['plan'])
  // The router's own figure is used, rounded to six decimals: 0.00123456789 becomes 0.001235.
  // billed sets it apart from a price worked out from token counts, as in the test before.
  expect(seen.result).toEqual({
    stopReason: 'end_turn',
    usage: { inputTokens: 1000, outputTokens: 500, costUsd: 0.001235, billed: true },
  })
})

test.each(['anthropic', 'custom'] as const)(
  '%s: a dropped answer goes on from its last word',
  async (provider) => {
    const { url, requests } = await play(turn.broken(['Hello ', 'wor']), turn.text('ld'))
    const seen = await recordTurn({ model: { provider, model: 'm' }, baseUrl: url })
    // The caller just joins the pieces: "Hello wor" from the first request and "ld" from the
    // second.
    expect(seen.text.join('')).toBe('Hello world')
    expect(seen.notices.map((notice) => notice.kind)).toEqual(['stream_recovered'])
    // The opening entry is skipped. After it come the words received so far, as the assistant's
    // own, and the request to go on from them.
    expect(requests[1]?.conversation.slice(1)).toEqual([
      { role: 'assistant', text: 'Hello wor' },
      { role: 'user', text: expect.stringContaining('CONTINUE EXACTLY where you left off') },
    ])
  },
)

test('a continued answer goes back in the pieces in which it came, each with its own reasoning', async () => {
  // The first two scripts serve one call, which breaks and is continued; the third serves the call
  // that sends the finished turn back.
  const { as, requests } = await play(
    turn.broken(['Hello ', 'wor']),
    turn.tool('read_file', {}, { text: 'ld' }),
    turn.text('Done.'),
  )
  const model = { provider: 'anthropic', model: 'claude-opus-5.5' } as const
  const call = { model, baseUrl: as('anthropic'), apiKey: 'k', tools: [readFile] }
  const { result, calls } = await recordTurn(call)
  // The tool result below has to name the id under which the call was reported, or it would belong
  // to no call.
  const [id = ''] = calls.at(-1) ?? []
  await recordTurn({
    ...call,
    messages: [
      { role: 'user', text: 'Hello?' },
      {
        role: 'assistant',
        text: 'Hello world',
        toolCalls: [{ id, name: 'read_file', args: '{}' }],
        ...(result?.kept && { kept: result.kept }),
      },
      { role: 'tool_result', callId: id, content: 'x' },
    ],
  })
  // Three messages went in and five come out. The one assistant entry is split where the stream
  // broke, with a user entry between the halves as in the continued request, so that each thinking
  // block stands before the text it led to.
  const kinds = requests[2]?.body.messages.map(({ content }) =>
    Array.isArray(content) ? content.map(({ type }) => type).join(' ') : content,
  )
  const last = expect.stringMatching(/^thinking text .*tool_use$/)
  expect(kinds).toEqual(['text', 'thinking text', 'text', last, 'tool_result'])
  expect(requests.map(({ refusal }) => refusal)).toEqual([undefined, undefined, undefined])
})

// Each row names the case, the scripts, the expected fields of the error and the expected notices.
// A half-sent tool call is not asked for again, and without any text there is nothing to go on
// from. A second drop has depth 1, which reaches the limit of one continuation. When the continued
// form gets a 400, the original drop of depth 0 is thrown in its place.
test.each<[string, Script[], Partial<Record<string, unknown>>, string[]]>([
  [
    'while a tool call streams',
    [turn.tool('read_file', '{"pa', { text: 'I', ending: 'broken' })],
    { partialToolCall: true, depth: 0 },
    ['stream_incomplete'],
  ],
  ['before a word was said', [{ ending: 'cut' }], { partialText: '', depth: 0 }, ['stream_incomplete']],
  [
    'a second time',
    [turn.broken('a'), turn.broken('b')],
    { depth: 1, message: expect.stringContaining('Recovery attempts were exhausted.') },
    ['stream_recovered', 'stream_incomplete'],
  ],
  [
    'and the continued form is refused',
    [turn.broken('a'), turn.error(400, 'No such form.')],
    { name: 'StreamDroppedError', depth: 0 },
    ['stream_recovered'],
  ],
])('an answer that breaks %s is not continued', async (_, turns, error, notices) => {
  const { url, requests } = await play(...turns)
  const seen = await recordTurn({ model: { provider: 'custom', model: 'm' }, baseUrl: url })
  expect(seen.error).toMatchObject({ kind: 'network', ...error })
  expect(seen.notices.map((notice) => notice.kind)).toEqual(notices)
  // Every script is used exactly once, so no further request follows the failure.
  expect(requests).toHaveLength(turns.length)
})

test('an error within the stream is the provider’s word, not a lost connection', async () => {
  // The message speaks of a socket, as a network failure might, and text has already arrived;
  // still the call must be neither continued nor repeated.
  const { url, requests } = await play({ text: 'a', events: [{ error: { message: 'socket\nlimit "x" é' } }] })
  const seen = await recordTurn({ model: { provider: 'custom', model: 'm' }, baseUrl: url })
  // The message is put on one line and the letter outside ASCII is dropped, along with the space
  // that it leaves at the end.
  expect(seen.error).toEqual(new Error('socket limit "x"'))
  expect(requests).toHaveLength(1)
})

test('a server that refuses cache marks is asked without them, now and from then on', async () => {
  const refusal = turn.error(400, 'Unrecognized request argument supplied: cache_control')
  // The first call uses two scripts, the refusal and "a"; the second is answered straight away
  // with "b".
  const { url, requests } = await play(refusal, turn.text('a'), turn.text('b'))
  const call = {
    model: { provider: 'custom', model: 'm' },
    baseUrl: url,
    system: 'S\n\n<!--VAROVA:STATIC_END-->\n\nD',
    tools: [readFile],
  } as const
  expect((await recordTurn(call)).text).toEqual(['a'])
  expect((await recordTurn(call)).text).toEqual(['b'])
  const sent = requests.map(({ body }) => JSON.stringify(body))
  expect(sent.map((body) => body.includes('cache_control'))).toEqual([true, false, false])
  // Identical text shows that the second call starts in the form that the first one had to learn.
  expect(sent[1]).toBe(sent[2])
  // Without marks there is no reason to split the system prompt: both halves go as one string, and
  // the marker line is gone.
  expect(requests[1]?.body.messages[0]).toEqual({ role: 'system', content: 'S\n\nD' })
})

test('a member that a server refuses is left out from then on; a level that somebody chose is told once', async () => {
  const refuses = (member: string) => turn.error(400, `'${member}' is not supported with this model.`)
  // The first call meets both refusals, one after the other, and is answered at its third request.
  // The second call needs only the fourth.
  const { url, requests } = await play(
    refuses('top_p'),
    refuses('reasoning_effort'),
    turn.text('a'),
    turn.text('b'),
  )
  const model = { provider: 'custom', model: 'refusing', topP: 0.9, reasoning: 'high' } as const
  const first = await recordTurn({ model, baseUrl: url })
  const second = await recordTurn({ model, baseUrl: url })
  expect([...first.text, ...second.text]).toEqual(['a', 'b'])
  // top_p is dropped silently; only the refused reasoning level is told, and the second call does
  // not tell it again.
  expect([...first.notices, ...second.notices].map(({ kind }) => kind)).toEqual(['level_refused'])
  expect(requests).toHaveLength(4)
  expect(requests[3]?.body).toEqual(requests[2]?.body)
})

test('a tool with a name that no provider takes is offered under another and called by its own', async () => {
  // The script is a function because the offered name ends in characters that the test does not
  // know beforehand; it calls the tool by whatever name the request carried.
  const { url, requests } = await play((request) => turn.tool(request.tools[0] ?? '', {}))
  const tool = { ...readFile, name: 'mcp.read file' }
  const seen = await recordTurn({ model: { provider: 'custom', model: 'm' }, baseUrl: url, tools: [tool] })
  expect(requests[0]?.tools).toEqual([expect.stringMatching(/^mcp_read_file_\w{9}$/)])
  // streamTurn maps the wire name back, so the caller sees only the name that it gave.
  expect(seen.calls.at(-1)).toEqual(['call_1', 'mcp.read file', '{}'])
})

test('a key may come with marks that nobody sees', async () => {
  const { url, requests } = await play(turn.text('a'))
  // U+200F lies outside the characters that fetch accepts in a header value, so the key has to be
  // cleaned before the header is built.
  await recordTurn({ model: { provider: 'custom', model: 'm' }, baseUrl: url, apiKey: '\u200f key-1\n' })
  expect(requests[0]?.headers.authorization).toBe('Bearer key-1')
})

test('a call that is aborted ends at once and says nothing more', async () => {
  const { url } = await play(turn.silence('Hel'))
  const abort = new AbortController()
  const seen = await recordTurn({
    model: { provider: 'custom', model: 'm' },
    baseUrl: url,
    signal: abort.signal,
    // Aborts from inside the callback, at the first piece of text, while the answer is still open.
    onText: () => abort.abort(),
  })
  // An abort treated as a dropped stream would be told as stream_incomplete; the empty list rules
  // that out.
  expect(seen).toMatchObject({ error: { name: 'AbortError' }, notices: [] })
})

// An id that the catalogue holds in any letter case stays as written, so "GPT-5.5" is not lowered.
// Otherwise a single catalogue entry with the same modelKey replaces it. "claude-next" matches
// none, and for the router and a custom server no rewriting is wanted.
test.each([
  ['anthropic', 'claude-sonnet-5.5', 'claude-sonnet-5-5'],
  ['openai', 'openai/gpt-5.5', 'gpt-5.5'],
  ['openai', 'GPT-5.5', 'GPT-5.5'],
  ['anthropic', 'claude-next', 'claude-next'],
  ['openrouter', 'claude-sonnet-5-5', 'claude-sonnet-5-5'],
  ['custom', 'claude-sonnet-5.5', 'claude-sonnet-5.5'],
] as const)('%s gets the model %s as %s', (provider, model, sent) => {
  expect(sentModelId({ provider, model })).toBe(sent)
})
