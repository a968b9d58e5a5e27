/*
 * Feeds short Markdown texts to `blocksFromMarkdown` and `spansOf` and compares what comes back.
 * The list cases go through `shown`, which numbers the items the way a writer of pages has to: it
 * keeps a counter for each list id. The table and span cases compare the whole structures instead.
 */
import { expect, test } from 'vitest'
import { type Block, blocksFromMarkdown, spansOf } from './blocks.ts'

/** A block in a few signs: lists with their depth, and the number that a reader sees. */
function shown(markdown: string): string[] {
  // Keyed by the id of the list and not by its depth, so an outer list finds its count again
  // behind an inner one.
  const next = new Map<number, number>()
  const show = (block: Block): string => {
    if (block.kind === 'bullet') return `${'>'.repeat(block.depth)}- ${block.text}`
    if (block.kind !== 'number') return 'text' in block ? `${block.kind} ${block.text}` : block.kind
    // Only `start` and the order count, not the number typed: "٣) a" and "3. b" share one list
    // that starts at 3, and are shown as 3 and 4.
    const number = next.get(block.list) ?? block.start
    next.set(block.list, number + 1)
    return `${'>'.repeat(block.depth)}${number} ${block.text}`
  }
  return blocksFromMarkdown(markdown).map(show)
}

test.each([
  [
    'a list goes on behind a bullet and a blank line',
    '1. Plan\n- x\n\n2. Build',
    ['1 Plan', '- x', '2 Build'],
  ],
  ['a second list begins anew', '1. a\n2. b\n\ntext\n1. c', ['1 a', '2 b', 'paragraph text', '1 c']],
  ['a list may begin later, and count by itself', '٣) a\n3. b', ['3 a', '4 b']],
  [
    'lists in one another',
    '1. a\n   1. x\n   2. y\n2. b\n   1. z\n\t\t- deep',
    ['1 a', '>1 x', '>2 y', '2 b', '>1 z', '>>- deep'],
  ],
  [
    'an item behind a text is not inside the last list',
    '- a\n  - b\n\ntext\n  - c',
    ['- a', '>- b', 'paragraph text', '- c'],
  ],
  [
    'the rest',
    '### T\n> q\n---\n####### no\n```js\n# x\n```\n',
    ['heading T', 'quote q', 'rule', 'paragraph ####### no', 'code'],
  ],
])('%s', (_, markdown, blocks) => {
  expect(shown(markdown)).toEqual(blocks)
})

// Only the second line can be dropped as a separator, so "| - | - |" further down stays a row.
// Without a separator the first row is still the head, and the short row "1" is filled up with an
// empty cell. The last case has no closing bars and counts as a table because a separator follows.
test.each([
  [
    '| a | b |\n|---|:-:|\n| 1 | |\n| - | - |',
    [
      ['1', ''],
      ['-', '-'],
    ],
  ],
  ['|a|b|\n|1|', [['1', '']]],
  ['| a | b\n|---|---\n| 1 | 2', [['1', '2']]],
])('a table: %j', (markdown, rows) => {
  expect(blocksFromMarkdown(markdown)).toEqual([{ kind: 'table', head: ['a', 'b'], rows }])
})

// A star with a blank behind it opens nothing, so "2 * 3 * 4" stays text. Of three closing stars
// the first belongs to the italics inside the bold.
test('marks inside a line', () => {
  expect(spansOf('2 * 3 * 4 **big *deal*** `a*b*` [go **on**](https://a.b)')).toEqual([
    { text: '2 * 3 * 4 ' },
    { text: 'big ', isBold: true },
    { text: 'deal', isBold: true, isItalic: true },
    { text: ' ' },
    { text: 'a*b*', isCode: true },
    { text: ' ' },
    { text: 'go ', link: 'https://a.b' },
    { text: 'on', link: 'https://a.b', isBold: true },
  ])
})
