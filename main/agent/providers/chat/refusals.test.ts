/*
 * Checks how a refused request body is cut down before it is sent again, and what is remembered of
 * the refusal. That memory lives in the module under test and is keyed by provider, address and
 * model, so what one test teaches it for model `a` is still there in the next.
 */
import { expect, test } from 'vitest'
import type { StreamArgs } from '../types.ts'
import { bodyAfterRefusal, refusedToolIndex, refusedTools } from './refusals.ts'

const callTo = (model: string) => ({ model: { provider: 'custom', model } }) as StreamArgs
const tool = (name: string) => ({ type: 'function', function: { name } })

test('a refused tool is dropped alone and remembered for its endpoint', () => {
  // The step after `tools` is 1, so the second tool, `y`, is the one that goes.
  const reason = JSON.stringify({ detail: [{ loc: ['body', 'tools', 1, 'type'] }] })
  const sent = { model: 'a', messages: [], tools: [tool('x'), tool('y'), tool('z')], tool_choice: 'auto' }
  const body = bodyAfterRefusal(callTo('a'), false, reason, JSON.stringify(sent))
  expect(JSON.parse(body ?? '')).toEqual({ ...sent, tools: [tool('x'), tool('z')] })
  expect([...refusedTools(callTo('a'))]).toEqual(['y'])
  expect([...refusedTools(callTo('b'))]).toEqual([])
})

test('reasoning goes when the server speaks of it', () => {
  const refuse = (body: object) =>
    bodyAfterRefusal(callTo('a'), false, 'Reasoning is not supported', JSON.stringify(body))
  expect(refuse({ model: 'a', reasoning_effort: 'high' })).toBe('{"model":"a"}')
  // `thinking` is not among the members this retry can take out, so the body would be unchanged
  // and null comes back.
  expect(refuse({ model: 'a', thinking: {} })).toBeNull()
})

test.each([
  [{ detail: [{ loc: ['tools', 'x'] }, { loc: ['body', 'tools', '5'] }] }, 5],
  [{ errors: [{ loc: 'body.tools.2.function' }] }, 2],
  [{ detail: [{ loc: 'body.tools.two' }] }, null],
  [{ detail: [{ loc: ['body', 'tools'] }, null] }, null],
  [null, null],
])('%j is about tool %j', (error, index) => {
  expect(refusedToolIndex(JSON.stringify(error))).toBe(index)
})
