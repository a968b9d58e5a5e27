import { expect, test } from 'vitest'
import { type KeptPart, keptOf } from './kept.ts'

const sealed = { own: { type: 'reasoning', encrypted_content: 'sk-0123456789abcdef' } }
const calls = (...ids: string[]) => ids.map((id) => ({ id }))
const parts: KeptPart[] = [sealed, { text: 5 }, { call: 'a' }, { call: 'b' }]

test.each([
  ['as it came', 'Look:', calls('a', 'b'), parts],
  ['a call was dropped', 'Look:', calls('a'), undefined],
  ['a call has a new id', 'Look:', calls('a', 'c'), undefined],
  ['the text was changed', 'Look', calls('a', 'b'), undefined],
  ['a text of blanks, which nobody takes back', ' \n', calls('a', 'b'), [sealed, parts[2], parts[3]]],
])('%s', (_, text, ids, left) => {
  expect(keptOf({ by: 'openai|gpt-6', parts }, text, ids)?.parts).toEqual(left)
})
