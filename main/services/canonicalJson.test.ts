/*
 * Checks number-like names, nested members, negative zero, and undefined as a member, a list item
 * or alone.
 */
import { expect, test } from 'vitest'
import { canonicalJson } from './canonicalJson.ts'

test.each([
  [{ b: [{ d: 1, c: 'é\n' }], a: undefined, 10: null, 9: -0 }, '{"10":null,"9":0,"b":[{"c":"é\\n","d":1}]}'],
  [undefined, 'null'],
  [[undefined], '[null]'],
])('%j in canonical form', (value, text) => {
  expect(canonicalJson(value)).toBe(text)
})
