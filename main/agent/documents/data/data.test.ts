/*
 * Checks the data helpers, some called directly and the others as tools in a workspace made for
 * the test. Tool tests go the whole way from arguments to output, and where files are written some
 * also look at `asked`, the record of what was put to the user. Most outputs are compared word for
 * word, so a changed message has to be changed here as well.
 */
import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { toolWorkspace } from '../../../../test/support/toolWorkspace.ts'
import { colorReport, parseColorInput } from './color.ts'
import { csvSerialize, parseCsvText } from './csv.ts'
import { diffLinesUnified } from './diff.ts'
import { outlineOf } from './outline.ts'
import { statsOf } from './stats.ts'

// In the first text the blank line and the line with just `""` both vanish, while the line of two
// spaces stays a record. The delimiter ",," is not one character, so a comma is used. In the last
// text the second cell is six quotes: the first opens, four stand for two, and the last closes.
test.each([
  ['a,"b,""c""\r\n",\r\n\n""\n  \nlast', ',', [['a', 'b,"c"\r\n', ''], ['  '], ['last']]],
  ['a"b,c"d,e', ',,', [['ab,cd', 'e']]],
  ['a\tb;c\n', '\t', [['a', 'b;c']]],
  ['"never closed,\n', ',', [['never closed,\n']]],
  ['"""a""""","""""",b""', ',', [['"a""', '""', 'b']]],
])('the records of %j', (text, delimiter, records) => {
  expect(parseCsvText(text, delimiter)).toEqual(records)
})

test('what is written as CSV is read back', () => {
  const rows = [[' a ', 'b,"c"\r\n', null, 1.5, true, { k: 1 }], 'alone']
  expect(csvSerialize(rows, ',')).toBe(' a ,"b,""c""\r\n",,1.5,true,"{""k"":1}"\nalone\n')
  // Types are lost on the way: null comes back as an empty text, and numbers, booleans and objects
  // as their written form. A row that is no list becomes a record of one cell.
  expect(parseCsvText(csvSerialize(rows, ';'), ';')).toEqual([
    [' a ', 'b,"c"\r\n', '', '1.5', 'true', '{"k":1}'],
    ['alone'],
  ])
})

test('a CSV file as rows and as records, whatever its columns are called', async () => {
  const { call, put } = toolWorkspace({ 't.csv': 'name,mrr\nAda,42\nBo\n', 'bin.csv': 'a\0' })
  const read = async (args: object) => (await call('csv_read', { path: 't.csv', ...args })).output
  expect(await read({ header: true })).toBe(
    'csv_read: t.csv — 2 data rows × 2 cols (header row applied)\n[{"name":"Ada","mrr":"42"},{"name":"Bo","mrr":""}]',
  )
  // The report would show no rows for a limit of 0, so the 1 must be set before it is called.
  expect(await read({ limit: 0 })).toBe(
    'csv_read: t.csv — 3 data rows × 2 cols [showing first 1]\n[["name","mrr"]]',
  )
  put('t.csv', '__proto__,\n1,2,3\n')
  // The header has two cells, the second empty and therefore called "col1". The value 3 has no
  // name to go under and is left out, yet it counts as a third column.
  expect(await read({ header: true })).toContain(
    '× 3 cols (header row applied)\n[{"__proto__":"1","col1":"2"}]',
  )
  put('t.csv', `${'x'.repeat(99)}\n`.repeat(500))
  // Whole rows are dropped, so the JSON is closed before the note begins.
  expect(await read({})).toMatch(
    /"\]\]\n… \[JSON output capped at 12000 chars — re-run with a smaller limit\]$/,
  )
  expect(await call('csv_read', { path: 'bin.csv' })).toMatchObject({ ok: false })
})

test('a cell that begins like a formula is written as it is, and said', async () => {
  const { call, asked, text, at } = toolWorkspace()
  const rows = [['=1+1', -5, '-5', '+966 50 123', '@SUM(A1)', '-cmd']]
  const warning = '3 cell(s) begin like a formula: spreadsheet programs may run them.'
  expect(await call('csv_write', { path: 'out/f.csv', rows })).toEqual({
    ok: true,
    output: `Wrote 1 rows (37 bytes) to ${at('out/f.csv')}\n${warning}`,
  })
  expect(text('out/f.csv')).toBe('=1+1,-5,-5,+966 50 123,@SUM(A1),-cmd\n')
  // The warning must already be on the card, before the user agrees, and not just in the output
  // afterwards.
  expect(asked[0]).toMatchObject({ title: 'Create CSV file', detail: expect.stringContaining(warning) })
  await call('csv_write', { path: 'out/f.csv', rows: [['a']] })
  // The file exists by now, so the title changes. The payload describes both sides in brackets in
  // place of their content.
  expect(asked[1]).toMatchObject({
    title: 'Replace CSV file',
    payload: { oldText: '(existing file)', newText: '[csv, 1 rows]' },
  })
  expect((await call('csv_write', { path: 'f.csv', rows: Array(20_001).fill(['a']) })).output).toBe(
    'too many rows (20001; cap 20000) — split into batches.',
  )
})

// 'YQ=' passes since one or two padding marks are taken off whatever the length, but of 'YQ==='
// one is left and counts as a foreign character. 'YR==' decodes to "a", which encodes as 'YQ', so
// the comparison refuses it. The decoder itself takes no line break, so the one in 'YWJ\nj' is
// removed before it.
test.each([
  ['YWJj', 'abc'],
  ['YWJ\nj', 'abc'],
  ['YQ', 'a'],
  ['YQ=', 'a'],
  ['YR==', 'decode_base64: malformed base64 (length/padding mismatch).'],
  ['YWJjZ', 'decode_base64: malformed base64 (length/padding mismatch).'],
  ['Y=Q=', 'decode_base64: input contains non-base64 characters.'],
  ['YQ===', 'decode_base64: input contains non-base64 characters.'],
  [
    '-_8',
    'Decoded 2 bytes — binary content (not valid UTF-8). Re-run with dest:"<file>" to save the raw bytes.',
  ],
])('Base64 %j', async (text, output) => {
  expect((await toolWorkspace().call('decode_base64', { text })).output).toBe(output)
})

test('Base64 goes from file to file, and the card says what is replaced', async () => {
  const bytes = Buffer.from([0xfb, 0xff, 0, 1])
  const { call, asked, at } = toolWorkspace({ 'a.bin': bytes, 'b.bin': 'old' })
  // With both given, the path wins over the text: the 4 bytes of the file are encoded, not "no".
  expect((await call('encode_base64', { path: 'a.bin', text: 'no', dest: 'a.b64' })).output).toBe(
    `Encoded a.bin (4B) → 8 base64 chars saved to ${at('a.b64')}`,
  )
  expect((await call('decode_base64', { path: 'a.b64', dest: 'b.bin' })).output).toBe(
    `Decoded → 4 bytes saved to ${at('b.bin')}`,
  )
  expect(readFileSync(at('b.bin'))).toEqual(bytes)
  expect(asked.map(({ payload }) => payload)).toMatchObject([
    { oldText: '', newText: '[base64, 8 chars]' },
    { oldText: '(existing file)', newText: '[decoded, 4 bytes]' },
  ])
})

test('the hash of a file, and whether it is the expected one', async () => {
  const { call } = toolWorkspace({ 'a.txt': 'abc' })
  const digest = '900150983cd24fb0d6963f7d28e17f72'
  const hash = async (compare: string) =>
    (await call('hash_file', { path: 'a.txt', algorithm: 'md5', compare })).output.split('\n')
  expect(await hash(digest.toUpperCase())).toEqual([`md5: ${digest}`, 'a.txt — 3B', 'compare: MATCH ✓'])
  // A wrong digest is cut to 64 characters in the output, and one with a prefix is ignored, not
  // called a mismatch.
  expect((await hash('f'.repeat(70)))[2]).toBe(`compare: MISMATCH ✗ (expected ${'f'.repeat(64)}…)`)
  expect((await hash(`md5:${digest}`))[2]).toMatch(/^compare: ignored/)
})

// Empty matches must move the search on, or it would never end. After "aa" one more is found at 3,
// the end of the text. With the `u` flag the step over the emoji is two units, from 0 to 2.
test.each([
  ['a*', 'baa', undefined, ['1. @0 ""', '2. @1 "aa"', '3. @3 ""']],
  ['(a)|(b)', 'b', 'g', ['1. @0 "b" groups:[—, "b"]']],
  ['(?<x>a)?b', 'b', 'g', ['1. @0 "b" named:{}']],
  ['(?<x>a)?b', 'ab', 'i', ['1. @0 "ab" groups:["a"] named:{x="a"}']],
  ['(?:)', '😀', 'gu', ['1. @0 ""', '2. @2 ""']],
])('the matches of %s in %s', async (pattern, input, flags, lines) => {
  const { output } = await toolWorkspace().call('regex_test', { pattern, input, flags })
  expect(output.split('\n').slice(1)).toEqual(lines)
})

test('a pattern that cannot be used, or has too many matches', async () => {
  const test = async (args: object) =>
    (await toolWorkspace().call('regex_test', { pattern: 'a', input: 'a'.repeat(150), ...args })).output
  expect(await test({})).toMatch(/^regex_test: 100 match\(es\) \[capped at 100\] — pattern \/a\/g\n/)
  expect(await test({ pattern: 'b' })).toBe('regex_test: NO MATCH\npattern /b/g')
  // A letter that is no flag gets a message with the valid ones. A doubled flag has valid letters
  // and fails as an invalid expression.
  expect(await test({ flags: 'G' })).toBe('Invalid flags "G" — valid: d g i m s u v y.')
  expect(await test({ flags: 'gg' })).toMatch(/^Invalid regex: /)
})

// Case and punctuation do not make a word unique: both forms of "hello" are one. The emoji is one
// character but four bytes, and a final line end opens no new line. At 200 words a minute, 199
// words take 59.7 seconds, shown as 60s, and 500 take 2.5 minutes, shown as 3.
test.each([
  ['Hello world. Hello again!', '25 · words: 4 (unique 3) · lines: 1 · sentences: 2 · bytes: 25', '1s'],
  ['مرحبا 😀\n', '8 · words: 2 (unique 2) · lines: 1 · sentences: 1 · bytes: 16', '1s'],
  ['a\nb', '3 · words: 2 (unique 2) · lines: 2 · sentences: 1 · bytes: 3', '1s'],
  ['w '.repeat(199), '398 · words: 199 (unique 1) · lines: 1 · sentences: 1 · bytes: 398', '60s'],
  ['w '.repeat(500), '1000 · words: 500 (unique 1) · lines: 1 · sentences: 1 · bytes: 1000', '3 min'],
])('the measures of %j', (text, counts, time) => {
  expect(statsOf(text)).toBe(`text_stats — chars: ${counts}\nreading time: ~${time} (200 wpm)`)
})

/**
 * Every character stands for a line, which keeps the cases below short.
 */
const lines = (text: string) => text.split('')

test.each([
  ['abc', 'aBcd', 3, ['@@ -1,3 +1,4 @@', ' a', '-b', '+B', ' c', '+d']],
  ['ab', 'ba', 3, ['@@ -1,2 +1,2 @@', '-a', ' b', '+a']],
  ['', 'ab', 3, ['@@ -0,0 +1,2 @@', '+a', '+b']],
  ['12345678', '12345xy678', 0, ['@@ -5,0 +6,2 @@', '+x', '+y']],
  ['a12b', 'A12B', 1, ['@@ -1,4 +1,4 @@', '-a', '+A', ' 1', ' 2', '-b', '+B']],
  ['a123b', 'A123B', 1, ['@@ -1,2 +1,2 @@', '-a', '+A', ' 1', '@@ -4,2 +4,2 @@', ' 3', '-b', '+B']],
  ['ab', 'ab', 3, ['(files are identical)']],
])('the difference of %j and %j', (a, b, context, hunks) => {
  expect(diffLinesUnified(lines(a), lines(b), context)).toEqual(hunks)
})

test('only text files of a fitting length are compared', async () => {
  const long = 'a\n'.repeat(3000)
  const { call, at } = toolWorkspace({ a: 'x\n', b: 'x', long, longer: long + long, bin: '\0' })
  const diff = async (a: string, b: string) => (await call('diff_files', { a, b })).output
  expect(await diff('a', 'b')).toBe(`diff_files: ${at('a')} vs ${at('b')}\n(files are identical)`)
  expect(await diff('a', 'none')).toBe(`diff_files: "b" not found or not a file: ${at('none')}`)
  // 3000 lines are within the limit of 4000 but too many for the comparison itself, even of a file
  // with itself.
  expect(await diff('long', 'long')).toContain('too large for the DP diff budget')
  expect(await diff('a', 'longer')).toContain('file over 4000 lines exceeds the in-process diff budget')
  expect(await diff('bin', 'a')).toBe('diff_files: binary file — refusing to line-diff.')
})

test('the headings of a text, without those in code', () => {
  const text = '# Guide\n```\n# no\n~~~\n## **Install** it ##\r\n####### no\n #no\n### C#\n'
  // Seven marks, or none followed by a space, make no heading. The indent grows by two spaces with
  // each level.
  expect(outlineOf({ text, where: '' })).toBe(
    'markdown_outline: 3 heading(s)\nL1 # Guide\n  L5 ## Install it\n    L8 ### C',
  )
  // All 250 are counted, though 200 are shown.
  expect(outlineOf({ text: '# a\n'.repeat(250), where: '' })).toMatch(/^.*250 heading\(s\) \[showing 200\]\n/)
  expect(outlineOf({ text: ' ', where: ' in a.md' })).toBe(
    'markdown_outline: no ATX (#) headings found (1 lines in a.md).',
  )
})

// Each text is parsed and reported again, so rounding shows: opacity 80 in hex is 128/255, printed
// as 0.5, and an opacity of 2 is cut to 1 and disappears.
test.each([
  ['FFF', '#ffffff', 'rgb(255, 255, 255)', 'hsl(0, 0%, 100%)'],
  ['#ff000080', '#ff000080', 'rgba(255, 0, 0, 0.5)', 'hsla(0, 100%, 50%, 0.5)'],
  ['rgb(255, 0, 0 / 2)', '#ff0000', 'rgb(255, 0, 0)', 'hsl(0, 100%, 50%)'],
  ['rgb(255 0 1)', '#ff0001', 'rgb(255, 0, 1)', 'hsl(360, 100%, 50%)'],
  ['hsl(480, 50%, 50%)', '#40bf40', 'rgb(64, 191, 64)', 'hsl(120, 50%, 50%)'],
  ['hsl(210, 100%, 50%)', '#0080ff', 'rgb(0, 128, 255)', 'hsl(210, 100%, 50%)'],
])('the colour %s', (text, hex, rgb, hsl) => {
  const color = parseColorInput(text)
  expect(color && colorReport(color)).toBe(`hex: ${hex}\nrgb: ${rgb}\nhsl: ${hsl}`)
})

// These fail at different steps: an odd number of digits, a channel above 255, units the patterns
// don't take, and an opacity that passes its pattern but is no number.
test.each(['', '#fffff', 'rgb(256, 0, 0)', 'rgb(100%,0%,0%)', 'hsl(120deg, 50%, 50%)', 'rgb(0,0,0,1.2.3)'])(
  'no colour: %j',
  (text) => {
    expect(parseColorInput(text)).toBeNull()
  },
)

// The mode 'uri' leaves alone what has a meaning in an address: `&` is not encoded and `%2F` not
// decoded. A plus sign stays a plus in both modes. '%E2%82' is the start of a three byte
// character, so decoding fails.
test.each([
  ['url_encode', ' &', 'component', '%20%26'],
  ['url_encode', ' &', 'uri', '%20&'],
  ['url_decode', 'a+b%2F%20', 'component', 'a+b/ '],
  ['url_decode', 'a+b%2F%20', 'uri', 'a+b%2F '],
  ['url_decode', '%E2%82', 'uri', 'url_decode failed: URI malformed — malformed percent-encoding?'],
])('%s %j as %s', async (tool, text, mode, output) => {
  expect((await toolWorkspace().call(tool, { text, mode })).output).toBe(output)
})

test('as many identifiers as are wanted, none twice', async () => {
  const { output } = await toolWorkspace().call('uuid_gen', { count: 500, uppercase: true })
  const ids = output.split('\n')
  // 500 are asked for and 100 come, the most that one call gives.
  expect(new Set(ids).size).toBe(100)
  expect(ids[0]).toMatch(/^[\dA-F]{8}-[\dA-F]{4}-4[\dA-F]{3}-[89AB][\dA-F]{3}-[\dA-F]{12}$/)
})
