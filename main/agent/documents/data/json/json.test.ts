/*
 * Checks the formatter through its output and the scanner through its exact findings. A table
 * fixes line, column, path and hint for single faults, and a sweep of damaged texts holds the
 * scanner to the verdict of JSON.parse. The last test covers nesting, where the two may differ.
 */
import { expect, test } from 'vitest'
import { formatJson, type JsonQuestion } from './format.ts'
import { jsonFirstError } from './scanner.ts'

const format = (text: string, more: Partial<JsonQuestion> = {}) =>
  formatJson({ text, action: 'minify', indent: 2, isSorted: false, ...more })

test('a value in another form', () => {
  // The numbers change on the way through the parser: 1.0 is written as 1, -0 as 0, and 1e400
  // becomes Infinity, which JSON writes as null. The key "__proto__" must survive sorting as an
  // ordinary member.
  const text = '{"b":[1.0,{}],"a":{"d":-0,"c":1e400},"__proto__":{"z":1},"10":"é","2":[]}'
  expect(format(text, { isSorted: true }).output).toBe(
    '{"2":[],"10":"é","__proto__":{"z":1},"a":{"c":null,"d":0},"b":[1,{}]}',
  )
  expect(format('[1,{"a":[]}]', { action: 'pretty' }).output).toBe('[\n  1,\n  {\n    "a": []\n  }\n]')
  expect(format('[1, 2]', { action: 'validate' }).output).toBe(
    'json_format: VALID JSON — top-level array[2], 6B.',
  )
  expect(format('{"a":1,"a":2}', { action: 'validate' }).output).toContain('object{1}')
  // Both sides of the cap: 23,998 letters and two quotes make exactly 24,000 characters, which are
  // shown whole. One letter more gives the preview, whose 2000 characters are the opening quote
  // and 1999 letters.
  expect(format(`"${'x'.repeat(23_998)}"`).output).toHaveLength(24_000)
  expect(format(`"${'x'.repeat(23_999)}"`).output).toMatch(
    /^json_format: minify OK — result is 24001 chars \(over the 24000 inline cap\)\. First 2000 chars:\n"x{1999}\n…/,
  )
})

test('what is wrong is said with its place and its line', () => {
  expect(format('{"data":{"items":[1,2,{"name": tru}]}}')).toEqual({
    ok: false,
    output:
      'json_format: INVALID JSON — invalid literal starting at \'tru}]}}\'\nfirst error at line 1, column 32 — approximate path: data.items[2].name\n> {"data":{"items":[1,2,{"name": tru}]}}',
  })
})

test.each([
  ['', 1, 1, '(root)', 'unexpected end of input — JSON is incomplete'],
  ['\uFEFF{}', 1, 1, '(root)', "unexpected character '\uFEFF' — expected a JSON value"],
  ['{"a":1,\n}', 2, 1, '(root)', 'expected a "key": in the object, found \'}\''],
  ['[1,]', 1, 4, '[1]', "unexpected character ']' — expected a JSON value"],
  ['[1 2]', 1, 4, '[1]', "expected ',' or ']' in the array, found '2'"],
  ['[1', 1, 3, '[1]', 'unexpected end of input — array not closed'],
  ['{"a b":{"x"', 1, 12, '["a b"]', 'expected \':\' after the key "x"'],
  ['{"a":1 "b"', 1, 8, '(root)', "expected ',' or '}' in the object, found '\"'"],
  ['{"a":1', 1, 7, '(root)', 'unexpected end of input — object not closed'],
  ['{} 1', 1, 4, '(root)', 'unexpected content after the JSON value'],
  ['[01]', 1, 2, '[0]', 'invalid JSON number'],
  ['"a', 1, 3, '(root)', 'unterminated string — missing closing "'],
  ['"a\\', 1, 4, '(root)', 'unterminated escape — missing closing "'],
  ['"\\u12', 1, 2, '(root)', 'bad \\u escape — need 4 hex digits'],
  ['"\\x"', 1, 2, '(root)', 'invalid escape \\x inside a string'],
  ['"\n"', 1, 2, '(root)', 'raw control character inside a string'],
])('%j', (text, line, column, path, hint) => {
  expect(jsonFirstError(text)).toEqual({ line, column, path, hint })
})

test('the scanner refuses exactly what the reader refuses', () => {
  const text = '{"a\\u00e9\\n":[1.5e-3,true,null,{"b":"x"},[]],"c":-0 }'
  for (let at = 0; at < text.length; at++)
    for (const put of ['', ',', '"', '\\', '}', ']', '0', '.', 'e', '\t', '\u00a0']) {
      // Replaces one character at a time; the empty string deletes it instead. Some results are
      // still valid, so both verdicts occur. The no-break space is a blank in many places, but not
      // in JSON.
      const broken = text.slice(0, at) + put + text.slice(at + 1)
      // The text stands on both sides so that a failure shows which one was judged differently.
      expect([broken, jsonFirstError(broken) === null]).toEqual([broken, isRead(broken)])
    }
})

function isRead(text: string): boolean {
  try {
    JSON.parse(text)
    return true
  } catch {
    return false
  }
}

test('lists that are too deep in one another to be written are no crash', () => {
  const deep = '['.repeat(100_000) + ']'.repeat(100_000)
  expect(format(deep).output).toContain('nesting deeper than 200 levels')
  // Validating writes nothing, so the depth that stops the other actions does not matter here.
  expect(format(deep, { action: 'validate' }).ok).toBe(true)
  // The innermost of 202 lists is at depth 201, which the scanner would refuse. It passes because
  // the scanner is not asked while reading and writing succeed.
  expect(format('['.repeat(202) + ']'.repeat(202)).ok).toBe(true)
})
