import { expect, test } from 'vitest'
import { hasOpenThinking, splitThinkingSegments } from './thinking.ts'

/** Reasoning in brackets, answers as they are. */
const split = (text: string) =>
  splitThinkingSegments(text).map((segment) => (segment.type === 'md' ? segment.text : `(${segment.text})`))

test.each([
  ['nothing', '', []],
  ['an answer alone', 'Answer', ['Answer']],
  ['a pair of tags', '<think>plan</think>Answer', ['(plan)', 'Answer']],
  ['the other pair', 'Hi <thinking>\nplan</thinking> there', ['Hi ', '(plan)', ' there']],
  ['tags that are still open', '<think>plan <', ['(plan <)']],
  ['a fence', 'Before\n```thinking\nidea\n```\nAfter', ['Before', '(idea\n)', 'After']],
  ['a fence that is still open', '``` think\nidea', ['(idea)']],
  ['tags in a fence of their own', '```\n<think>x</think>\n```\nok', ['(x)', 'ok']],
  ['tags in a code example', '```html\n<think>x</think>\n```', ['```html\n<think>x</think>\n```']],
  ['code right after the reasoning', '<think>x</think>\n```\nnpm i\n```', ['(x)', '\n```\nnpm i\n```']],
  [
    'reasoning after code',
    '```js\na\n```\n<think>x</think>\n```js\nb\n```',
    ['```js\na\n```\n', '(x)', '\n```js\nb\n```'],
  ],
])('%s', (_, text, pieces) => {
  expect(split(text)).toEqual(pieces)
})

test.each([
  ['<think>plan', true],
  ['<think>plan</think>answer', false],
  ['```think\nplan', true],
  ['```think\nplan\n```\nanswer', false],
])('%j is still reasoning: %s', (text, open) => {
  expect(hasOpenThinking(text)).toBe(open)
})
