/*
 * Checks how the words of a refusal become a lesson, and how the lessons change the next request.
 * The table gives learnRefusal one refusal at a time against the same sample request, with a fresh
 * record for each row. The next test repeats refusal and resending on one shared record, and the
 * last hands withoutRefused a ready set of paths.
 */
import { expect, test } from 'vitest'
import { learnRefusal, type Refused, withoutRefused } from './refusals.ts'

const nothing = (): Refused => ({ members: new Set(), tools: new Set(), anyTool: false, pictures: false })
const tool = (name: string) => ({ type: 'function', function: { name } })
const picture = { role: 'user', content: [{ type: 'image_url', image_url: { url: 'data:' } }] }
/**
 * Holds what the rows need to find, since a member is learned only when the request has it. The
 * mark on tool b is what lets a bare "unknown field" end in cache_control.
 */
const body = {
  model: 'm',
  messages: [picture],
  stream: true,
  stream_options: { include_usage: true },
  max_tokens: 5,
  temperature: 0,
  reasoning: { effort: 'high', summary: 'auto' },
  stop: ['x'],
  tools: [tool('a'), { ...tool('b'), cache_control: {} }],
}
const said = (message: string, more = {}) => JSON.stringify({ error: { message, ...more } })
/**
 * The path is in `loc`. The name under `input` repeats what was sent, and the reader passes over
 * it.
 */
const placed = (...loc: unknown[]) => ({ loc, msg: 'Extra inputs are not permitted', input: '"temperature"' })

// For one tool, the place body, tools, 1, function loses its leading "body", and tools[1] is b. In
// the row about a message, the line begins with a path into `messages`, so the quoted `stop` is
// not taken for the request's own member.
test.each([
  ['in quotes', said("Unsupported parameter: 'temperature' is not supported."), { member: 'temperature' }],
  ['in plain words', 'Unsupported parameter: stop', { member: 'stop' }],
  ['as a place before the words', said('stop: Extra inputs are not permitted'), { member: 'stop' }],
  ['within another', said('Verify first.', { param: 'reasoning.summary' }), { member: 'reasoning.summary' }],
  [
    'by its place',
    JSON.stringify({ message: { detail: [placed('body', 'stream_options')] } }),
    { member: 'stream_options' },
  ],
  [
    'in a refusal within a refusal',
    said('Provider returned error', { metadata: { raw: said('Unknown name "stop"') } }),
    { member: 'stop' },
  ],
  ['a mark', said('Unrecognized request argument supplied: cache_control'), { member: 'cache_control' }],
  ['nothing, where the marks are strange', 'unknown field', { member: 'cache_control' }],
  ['one tool', JSON.stringify({ detail: [placed('body', 'tools', 1, 'function')] }), { tool: 'b' }],
  ['all tools', said('registry.ollama.ai/library/m does not support tools'), 'any tool'],
  ['pictures', said('messages[1]: unknown variant `image_url`, expected `text`'), 'pictures'],
  ['pictures, by the router', said('No endpoints found that support image input'), 'pictures'],
  ['thinking', said('"m" does not support thinking'), { member: 'reasoning' }],
  ['only plain words', said('Stop reasoning about the temperature'), null],
  ['a message', said('messages.1.content.0: Invalid `stop` in block'), null],
  ['what it cannot do without', said("Invalid 'model'", { param: 'model' }), null],
])('a refusal that names %s', (_, reason, lesson) => {
  expect(learnRefusal(nothing(), reason, { headers: {}, body })).toEqual(lesson)
})

test('the limit of the output has two names, and a server may know neither', () => {
  const refused = nothing()
  // Built anew at each call, because learnRefusal adds to this same set in between.
  const sent = () => withoutRefused({ model: 'm', max_tokens: 5, stop: 1 }, refused.members)
  const refuse = (name: string) => learnRefusal(refused, said(`'${name}'`), { headers: {}, body: sent() })
  refuse('max_tokens')
  // Compared as text because the order counts too: the new name stands where the old one stood.
  expect(JSON.stringify(sent())).toBe('{"model":"m","max_completion_tokens":5,"stop":1}')
  // Can be learned only because the request now carries this name. With both names refused there
  // is none left to change to, so the limit goes.
  refuse('max_completion_tokens')
  expect(sent()).toEqual({ model: 'm', stop: 1 })
})

test('what is refused within a member goes alone, and an empty member goes too', () => {
  const refused = new Set(['reasoning.summary', 'stream_options.include_usage'])
  expect(withoutRefused(body, refused)).toMatchObject({ reasoning: { effort: 'high' } })
  // include_usage was all that stream_options held, so nothing is left of it to send.
  expect(withoutRefused(body, refused)).not.toHaveProperty('stream_options')
})
