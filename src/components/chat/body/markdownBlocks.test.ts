/*
 * Checks where Markdown is cut. Each row lists the expected blocks, and the input is those blocks
 * joined, so a row also proves that no character is lost, blank lines included.
 */
import { expect, test } from 'vitest'
import { markdownBlocks } from './markdownBlocks.ts'

test.each([
  ['paragraphs', ['One\nline\n\n', 'Two\n\n\n', '# Three\n\n', '> four']],
  ['a list with gaps', ['1. one\n\n   more\n\n2. two\n\n', 'After']],
  ['code with gaps', ['```js\na\n\nb\n```\n\n', 'After']],
  ['code about code', ['````md\n```\n\na\n```\n\nb\n````\n\n', 'After']],
  ['code that is still open', ['```\na\n\nb\n```js\n\nc']],
  ['a link explained at the end', ['See [x].\n\nMore\n\n[x]: https://example.org']],
  ['a fold', ['<details>\n\na\n\n<details>b</details>\n\n</details>\n\n', 'After']],
  ['a comment', ['<!--\n\na\n\n--> b\n\n', 'After']],
  ['a comment without an end', ['<!-- a\n\n', 'After']],
  ['nothing', ['']],
])('%s', (_, blocks) => {
  // Blank lines belong to the block before them.
  expect(markdownBlocks(blocks.join(''))).toEqual(blocks)
})
