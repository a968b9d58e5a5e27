import { expect, test } from 'vitest'
import { tolerantReplace } from './replace.ts'

const lines = (...all: string[]) => all.join('\n')

test.each([
  ['a literal text, whatever it holds', 'a(1)\nb', 'a(1)', "$&$$$1$'", "$&$$$1$'\nb"],
  [
    'another indentation',
    'if:\n        x = 1\nend',
    '  x  =  1',
    '  x = 2\n    y',
    'if:\n        x = 2\n          y\nend',
  ],
  ['tabs for blanks', '\tif\n\t\tx = 1\n', 'if\n    x =  1', 'if\n    y = 1', '\tif\n\t\ty = 1\n'],
  ['blank lines between', 'a\n\n\nb  c\nd', 'a\nb c', 'e', 'e\nd'],
  ['the line ends of a CRLF file', 'a\r\nb  c\r\nd\r\n', 'a\nb c', 'x\ny', 'x\r\ny\r\nd\r\n'],
  ['a small slip', 'f(a, b)\ng()', 'f(a,b)', 'h()', 'h()\ng()'],
  ['no blank line too many', 'a\nb  c\nd', '\nb c\n', '\nx\n', 'a\nx\nd'],
  ['a line that goes', 'a\nb  c\nd', 'b c\n', '', 'a\nd'],
])('replaces with %s', (_, text, oldString, newString, updated) => {
  expect(tolerantReplace(text, oldString, newString)).toMatchObject({ ok: true, updated })
})

const COPIES = lines('a', '  if x', '    go  on', 'b', 'if x', '  go  on')

test.each([
  ['', 'old_string is empty.'],
  [' \n ', 'old_string is empty after normalization.'],
  ['go  on', 'old_string matches 2 places — add surrounding context or set replace_all=true.'],
  [
    'if x\n go on',
    'old_string is ambiguous (line 2, line 5 candidate matches at 100% similarity) — include more unique surrounding lines.',
  ],
  ['nothing of it', 'old_string not found (even with'],
  ['a\n  if x\n b', 'old_string not found'],
])('refuses to replace %j', (oldString, error) => {
  expect(tolerantReplace(COPIES, oldString, 'new')).toEqual({
    ok: false,
    error: expect.stringContaining(error),
  })
})

test('replaces all copies, each with its own indentation, and no line twice', () => {
  expect(tolerantReplace(COPIES, 'if x\n go on', 'if y\n  stop', true)).toMatchObject({
    updated: lines('a', '  if y', '    stop', 'b', 'if y', '  stop'),
    occurrences: 2,
    startLine: 2,
  })
  expect(tolerantReplace('} \n} \n} \nx', '}\n}', 'end', true)).toMatchObject({ updated: 'end\n} \nx' })
})

test('says where the place was', () => {
  expect(tolerantReplace('a\nb\nc', 'b\nc', 'd')).toMatchObject({ method: 'exact', startLine: 2, endLine: 3 })
  expect(tolerantReplace('a\nb  b', 'b b', 'd\ne\nf')).toMatchObject({
    method: 'normalized',
    startLine: 2,
    endLine: 4,
  })
})
