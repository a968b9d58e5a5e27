/*
 * Checks `tolerantReplace`, which puts a new text in place of an old one even when the old one
 * differs from the file in blanks, quotation marks, line ends or small slips. The tables go from
 * what has to be replaced, through what has to stay as the file has it, to what has to be refused.
 * The last tests cover several copies, the reported lines and the limit on work.
 */
import { expect, test } from 'vitest'
import { tolerantReplace } from './replace.ts'

const lines = (...all: string[]) => all.join('\n')

// The dollar signs would be patterns to `String.replace`, yet must arrive as they are. In the
// second row two blanks were sent where the file has eight, so the new line with four gets 8 + (4
// - 2) = 10.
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
  [
    'a small slip',
    'call(one, two);\ngo()\nx',
    'call(one, two)\ngo()',
    'call(one, two)\nstop()',
    'call(one, two);\nstop()\nx',
  ],
  ['no blank line too many', 'a\nb  c\nd', '\nb c\n', '\nx\n', 'a\nx\nd'],
  ['a line that goes', 'a\nb  c\nd', 'b c\n', '', 'a\nd'],
])('replaces with %s', (_, text, oldString, newString, updated) => {
  expect(tolerantReplace(text, oldString, newString)).toMatchObject({ ok: true, updated })
})

// In the first row a step of two blanks stands for a tab of width four, so the scale is 2. The `a`
// at six blanks lands at 4 + (6 - 2) * 2 = 12 columns, which is three tabs.
test.each([
  [
    'two blanks for a tab',
    'f {\n\tif {\n\t\ta\n\t}\n}\n',
    '  if {\n    a\n  }',
    '  if {\n    for {\n      a\n    }\n  }',
    'f {\n\tif {\n\t\tfor {\n\t\t\ta\n\t\t}\n\t}\n}\n',
  ],
  ['blanks at line ends', 'a  \nb \nc\n', 'a\nb\nc', 'a\nb\nd', 'a  \nb \nd\n'],
  [
    'other quotation marks',
    "say('a')\nsay('b')\n",
    'say(‘a’)\nsay(‘b’)',
    'say(‘a’)\nsay(‘c’, “d”)',
    "say('a')\nsay('c', \"d\")\n",
  ],
  ['quotation marks of a text', '“a” and b\n', '"a" and b', '"a" and c', '“a” and c\n'],
  ['a byte-order mark', '\uFEFFa  b\nc', 'a b', 'd', '\uFEFFd\nc'],
  ['line ends of both kinds', 'a\r\nb\nc\r\nd', 'a\nb\nc', 'a\nb\nx\nc', 'a\r\nb\nx\nc\r\nd'],
  ['a last line without an end', 'a\r\nb  c', 'b c', 'b c\nd', 'a\r\nb  c\r\nd'],
])('what both texts have stays as it is in the file: %s', (_, text, oldString, newString, updated) => {
  expect(tolerantReplace(text, oldString, newString)).toMatchObject({ ok: true, updated })
})

// The second match ends inside a line, so ` = 1` stays behind the new text.
test.each([
  ['a\r\nb\r\n', 'b', 'b\nc', 'a\r\nb\r\nc\r\n'],
  ['a\r\nb = 1\r\n', 'a\nb', 'x\ny', 'x\r\ny = 1\r\n'],
  ['a\nb\n', 'b', 'b\r\nc', 'a\nb\nc\n'],
  ['a\r\nb', 'a\r\nb', 'a\nb', 'a\nb'], // the line end is what is to change
])('in %j the line ends of what comes for %j fit', (text, oldString, newString, updated) => {
  expect(tolerantReplace(text, oldString, newString)).toMatchObject({ method: 'exact', updated })
})

const READ = lines('export function openSettingsFile(path: string) {', '  check(path)', '}')

// Each row comes close and fails by one rule. `readSettingsFile` makes 4 of 48 characters differ,
// which is about 0.92 and above the limit of 0.9, so only the comparison of words refuses it. In
// the last row the words agree, but a line that is to be changed must match in everything but
// blanks.
test.each([
  ['of another function', READ.replace('open', 'read')],
  ['that was cut', READ.replace('string) {', 'strin...')],
  ['of which nothing is the same', 'export function openSettingsFile(path: string); {'],
  ['whose changed line is another one by now', READ.replace('check(path)', 'check(!path)')],
])('a text %s is not taken for what is there', (_, oldString) => {
  const newString = `${oldString.replace(/check.*/, 'check(path, 1)')}\n// end`
  expect(tolerantReplace(READ, oldString, newString)).toMatchObject({ ok: false })
})

const COPIES = lines('a', '  if x', '    go  on', 'b', 'if x', '  go  on')

// In the last row `go  on` stands between the two lines in the file. Blank lines may be passed
// over, filled ones not.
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
  expect(tolerantReplace(COPIES, 'if x\n go on', 'if y\n stop', true)).toMatchObject({
    updated: lines('a', '  if y', '    stop', 'b', 'if y', '  stop'),
    occurrences: 2,
    startLine: 2,
  })
  expect(tolerantReplace('} \n} \n} \nx', '}\n}', 'end', true)).toMatchObject({ updated: 'end\n} \nx' })
})

// The first end is that of the two old lines, the second that of the three new ones.
test('says where the place was', () => {
  expect(tolerantReplace('a\nb\nc', 'b\nc', 'd')).toMatchObject({ method: 'exact', startLine: 2, endLine: 3 })
  expect(tolerantReplace('a\nb  b', 'b b', 'd\ne\nf')).toMatchObject({
    method: 'normalized',
    startLine: 2,
    endLine: 4,
  })
})

// Both texts are within the line limits, so the work limit has to stop the search. One comparison
// of 4001 by 4001 characters costs about 500,000, so the 100th goes over 50 million before the
// first place is complete.
test('a text that is almost everywhere is given up, instead of being looked for all day', () => {
  const line = (end: string) => `${'a word, '.repeat(500)}${end}`
  const file = Array(3000).fill(line(';')).join('\n')
  expect(tolerantReplace(file, Array(100).fill(line(':')).join('\n'), 'new')).toMatchObject({ ok: false })
})
