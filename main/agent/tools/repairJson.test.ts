/*
 * Checks which small damages to a model's JSON are mended, and that a text cut off inside a value
 * stays unparseable.
 */
import { expect, test } from 'vitest'
import { repairToolArgsJson } from './repairJson.ts'

// A bare number has no closing mark: the 2 in `[1,2` could be the start of 25, so it is dropped.
test.each([
  ['valid JSON', ' {"a":"it\'s [1,]"} ', '{"a":"it\'s [1,]"}'],
  ['typographic quotes', '{“path”: “a.txt”}', '{"path": "a.txt"}'],
  ['a fence with talk around it', 'Here:\n```json\n{"a":1}\n```\nDone.', '{"a":1}'],
  ['single quotes', "{'a': 'b'}", '{"a": "b"}'],
  ['a trailing comma', '{"a":[1,2,],}', '{"a":[1,2]}'],
  ['cut off after a member', '{"a":1,', '{"a":1}'],
  ['cut off in a key', '{"a":1,"lon', '{"a":1}'],
  ['cut off in a list', '{"a":{"b":[1,2', '{"a":{"b":[1]}}'],
  ['brackets in a cut-off text', '{"a":"}]","b":[{"c":"x"},', '{"a":"}]","b":[{"c":"x"}]}'],
])('repairs %s', (_, raw, repaired) => {
  expect(repairToolArgsJson(raw)).toBe(repaired)
})

test('never invents the rest of a value', () => {
  // The last complete string is the key "content", so the cut falls behind it and leaves
  // `{"path":"a.txt","content"}`, which doesn't parse.
  expect(() => JSON.parse(repairToolArgsJson('{"path":"a.txt","content":"half a sen'))).toThrow()
})
