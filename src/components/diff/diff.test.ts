/*
 * Checks the diff from single lines up to hunks: rows, marked words, hunk headers and limits,
 * quick line counts, and the texts taken from tool arguments. `plain` and `numbered` keep the
 * cases short, the one by turning rows into signed strings, the other by making long texts.
 */
import { expect, test } from 'vitest'
import { buildDiffHunks } from './hunks.ts'
import { lineChangeCounts, lineDiff } from './lines.ts'
import { diffTextsFromToolArgs } from './toolTexts.ts'
import { wordDiff } from './words.ts'

const SIGNS = { ctx: ' ', del: '-', add: '+' }
const plain = (rows: ReturnType<typeof lineDiff>) => rows.map((row) => SIGNS[row.kind] + row.text)
const numbered = (count: number, changed: number[] = []) =>
  Array.from({ length: count }, (_, at) => (changed.includes(at) ? `new ${at}` : `line ${at}`)).join('\n')

// In the third case keeping either `a` is equally good, and the tie goes to deletion, so `-c`
// comes first. In the fourth the text ends in two line breaks, which makes one empty line, not
// two.
test.each([
  ['a\nb\nc', 'a\nB\nc', [' a', '-b', '+B', ' c']],
  ['b\nc\n', 'B\nC\n', ['-b', '-c', '+B', '+C']],
  ['c\na', 'a\na', ['-c', ' a', '+a']],
  ['', 'a\n\n', ['+a', '+']],
  ['a', 'a\n', [' a']],
])('%j to %j', (before, after, rows) => {
  expect(plain(lineDiff(before, after))).toEqual(rows)
})

test('one changed line: a hunk with numbers and marked words', () => {
  const { hunks, add, del, truncated } = buildDiffHunks('a\nlet b = 1\nc', 'a\nlet b = 2\nc')
  expect({ add, del, truncated }).toEqual({ add: 1, del: 1, truncated: false })
  expect(hunks).toEqual([
    {
      header: '@@ -1,3 +1,3 @@',
      rows: [
        { kind: 'ctx', oldNo: 1, newNo: 1, text: 'a' },
        {
          kind: 'del',
          oldNo: 2,
          text: 'let b = 1',
          segs: [
            { k: 'ctx', s: 'let b = ' },
            { k: 'del', s: '1' },
          ],
        },
        {
          kind: 'add',
          newNo: 2,
          text: 'let b = 2',
          segs: [
            { k: 'ctx', s: 'let b = ' },
            { k: 'add', s: '2' },
          ],
        },
        { kind: 'ctx', oldNo: 3, newNo: 3, text: 'c' },
      ],
    },
  ])
})

test.each([
  [[0, 7], ['@@ -1,11 +1,11 @@']],
  [
    [0, 8],
    ['@@ -1,4 +1,4 @@', '@@ -6,7 +6,7 @@'],
  ],
])('changes of the lines %j', (changed, headers) => {
  const { hunks } = buildDiffHunks(numbered(20), numbered(20, changed))
  expect(hunks.map((hunk) => hunk.header)).toEqual(headers)
})

test('a new file, and one that only got its last line break', () => {
  // With no old rows, that side of the header falls back to `0,0`.
  expect(buildDiffHunks('', 'a\nb\n').hunks[0]?.header).toBe('@@ -0,0 +1,2 @@')
  expect(buildDiffHunks('a', 'a\n').hunks).toEqual([])
})

test('the last hunk is shown whole, and the rest is told of', () => {
  const changed = [0, 20, 40]
  // The first hunk has 5 rows, below 6, so the second with 8 is added whole; the third is left
  // out, yet its line is still in `add`.
  const { hunks, add, truncated } = buildDiffHunks(numbered(50), numbered(50, changed), { maxRows: 6 })
  expect([hunks.length, add, truncated]).toEqual([2, 3, true])
})

test('too much to compare: everything goes, everything comes', () => {
  // 2001 × 2000 is 4,002,000 pairs, just over the limit of 4,000,000.
  expect(plain(lineDiff(numbered(2001), numbered(2000))).slice(2000, 2002)).toEqual(['-line 2000', '+line 0'])
  const line = 'a '.repeat(100)
  expect(wordDiff(line, `${line}b`).add).toEqual([{ k: 'add', s: `${line}b` }])
})

// Lines that only changed places balance out, so the result is undefined.
test.each([
  ['a\nb', 'b\na', undefined],
  ['', 'a\nb\n', { add: 2, del: 0 }],
  ['', 'a', { add: 1, del: 0 }],
  ['a\nb\nc', 'a\nB\nc', { add: 1, del: 1 }],
])('line counts from %j to %j', (before, after, counts) => {
  expect(lineChangeCounts(before, after)).toEqual(counts)
})

// In `multi_edit` the second edit rewrites what the first one wrote, and its `$&` must stay
// literal, though `String.replace` would read it as the matched text.
test.each<[string, Record<string, unknown>, unknown]>([
  ['edit_file', { old_string: 'a', new_string: 'b' }, { oldText: 'a', newText: 'b' }],
  ['edit_file', { old_string: 'a', new_string: 'a' }, undefined],
  ['write_file', { content: 'a' }, { oldText: '', newText: 'a' }],
  ['write_file', { content: ' ' }, undefined],
  [
    'multi_edit',
    {
      edits: [
        { old_string: 'x', new_string: 'one\n' },
        { old_string: 'one', new_string: '$&' },
        { old_string: 'y', new_string: 'two' },
      ],
    },
    { oldText: '', newText: '$&\ntwo' },
  ],
  ['multi_edit', { edits: 'no' }, undefined],
  ['read_file', { content: 'a' }, undefined],
])('%s %j changes', (tool, args, texts) => {
  expect(diffTextsFromToolArgs(tool, args)).toEqual(texts)
})
