/*
 * Compares whole edits, not only the resulting text, so ambiguous cases are pinned down: from "aa"
 * to "aaa" the shared beginning is matched first, and the insertion lands at 2, not at 0.
 */
import { expect, test } from 'vitest'
import { smallestEdit } from './smallestEdit.ts'

test.each([
  ['one\ntwo\nthree', 'one\n2\nthree', { from: 4, to: 7, text: '2' }],
  ['a\nb', 'a\nb\nb', { from: 3, to: 3, text: '\nb' }],
  ['aa', 'aaa', { from: 2, to: 2, text: 'a' }],
  ['aaa', 'aa', { from: 2, to: 3, text: '' }],
  ['', 'new', { from: 0, to: 0, text: 'new' }],
  ['x😀y', 'x😁y', { from: 1, to: 3, text: '😁' }],
  // These two share their second half.
  ['x😀y', 'x🈀y', { from: 1, to: 3, text: '🈀' }],
  ['same', 'same', null],
])('from %j to %j', (before, after, edit) => {
  expect(smallestEdit(before, after)).toEqual(edit)
})
