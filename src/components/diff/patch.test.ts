/*
 * Checks how a patch is parsed, counted and ranked by hunk size, and the line counts taken from
 * two texts.
 */
import { expect, test } from 'vitest'
import { lineDiffStats } from './lineStats.ts'
import { countPatchLines, largestHunks, parsePatch } from './patch.ts'

const patch = `diff --git a/x b/x
--- a/x
+++ b/x
@@ -3,2 +3,3 @@ function
 same
-old
+new
+newer
@@ odd @@
+end
`

test('a patch is numbered from its headers, and an odd header from one', () => {
  const { meta, hunks } = parsePatch(patch)
  expect(meta).toHaveLength(3)
  expect(
    hunks.map(({ lines }) => lines.map(({ kind, oldNo, newNo, text }) => [kind, oldNo, newNo, text])),
  ).toEqual([
    [
      ['hunk', undefined, undefined, '@@ -3,2 +3,3 @@ function'],
      ['context', 3, 3, 'same'],
      ['del', 4, undefined, 'old'],
      ['add', undefined, 4, 'new'],
      ['add', undefined, 5, 'newer'],
    ],
    [
      ['hunk', undefined, undefined, '@@ odd @@'],
      ['add', undefined, 1, 'end'],
    ],
  ])
  // The `---` and `+++` lines of the file header are not counted as changes.
  expect(countPatchLines(patch)).toEqual({ added: 3, removed: 1 })
})

test('the largest hunks are named in patches of three and more, ties in their order', () => {
  // Both hunks of 5 come first, in patch order, then the 2; the 1 drops out.
  const hunks = [1, 5, 2, 5].map((changed) => ({ lines: [], changed }))
  expect(largestHunks(hunks)).toEqual([hunks[1], hunks[3], hunks[2]])
  expect(largestHunks(hunks.slice(0, 2))).toEqual([])
})

// Moving `c` to the front leaves `a` and `b` in common, so one line counts as added and one as
// removed. 600 line breaks split into 601 pieces, one over the limit, hence null.
test.each([
  ['', 'a\nb\n', { added: 2, removed: 0 }],
  ['', 'a\nb', { added: 2, removed: 0 }],
  ['a\nb\nc', 'c\na\nb', { added: 1, removed: 1 }],
  ['\n'.repeat(600), '', null],
])('%j to %j counts %j', (before, after, expected) => {
  expect(lineDiffStats(before, after)).toEqual(expected)
})
