/*
 * Checks that Markdown is reduced to its words and that long texts are clipped.
 */
import { expect, test } from 'vitest'
import { clipWords, plainText } from './plainText.ts'

// Marks inside code stay, as do lone asterisks, underscores within names and tags that aren't
// drawn, such as `<T>`.
test.each([
  ['The lamp **lights at dusk** now: `src/lamp.ts`', 'The lamp lights at dusk now: src/lamp.ts'],
  ['# Done\n\n1. One\n- *two*, see [the notes](https://x.org)', 'Done One two, see the notes'],
  ['```ts\nconst a = 1\n```', 'const a = 1'],
  ['One call failed. ## Fixed\n\nIt works, see # 5.', 'One call failed. Fixed It works, see # 5.'],
  ['2 * 3 * 4 in snake_case_name and a*b', '2 * 3 * 4 in snake_case_name and a*b'],
  ['<!-- x -->H<sub>2</sub>O<br>and Array<T>', 'H2O and Array<T>'],
  ['`**/*.ts` stays', '**/*.ts stays'],
])('the words of %j', (markdown, text) => {
  expect(plainText(markdown)).toBe(text)
})

// At 10 letters the cut "one two th" goes back to its last space. Without a space the word itself
// is cut.
test.each([
  ['one two three', 13, 'one two three'],
  ['one two three', 10, 'one two…'],
  ['onetwothree', 6, 'onetwo…'],
])('%j in %i letters', (text, length, clipped) => {
  expect(clipWords(text, length)).toBe(clipped)
})
