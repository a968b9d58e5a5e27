/*
 * Runs the probe on small texts and pins which come back with an error, which with a warning and
 * which with neither. The third argument is what the file held before, null where nothing did. The
 * faulty Python row needs an interpreter on the machine, because without one the probe finds
 * nothing.
 */
import { expect, test } from 'vitest'
import { syntaxProbe } from './syntaxProbe.ts'

test.each([
  ['CONFIG.JSON', '{"a":1,}', /^JSON parse failed after this edit: .+ The file was NOT saved\.$/],
  [
    'a.py',
    'def f(:\n',
    /^Python syntax check failed [\s\S]+SyntaxError: [\s\S]+ Fix the syntax in new_string/,
  ],
  ['a.ts', 'function f( {', /^TypeScript syntax check failed after this edit \(file NOT saved\): /],
  ['a.mjs', 'if (a) {', /^JavaScript syntax check failed after this edit \(file NOT saved\): /],
])('%s with the text %s is not saved', async (file, text, error) => {
  // Equality with the error alone also pins that no warning comes with it.
  expect(await syntaxProbe(file, text, null)).toEqual({ error: expect.stringMatching(error) })
})

test.each([
  ['a.js', `const view = <p>{name}</p>\n${'go()\n'.repeat(1000)}export { view }`],
  ['a.cjs', '#!/usr/bin/env node\nif (done) return\n'],
  ['a.d.ts', 'export const version: string\nexport function f(): void'],
  ['a.ts', '@Entity() export class User { constructor(@Inject() private db: Db) {} }'],
  ['a.tsx', 'const f = <T,>(x: T) => <b>{x as string}</b>'],
  ['a.py', ''],
  ['a.md', '({['],
  ['a.go', 'func f() { s := "}}" // )\n}'],
  ['a.css', '#top { color: #999 }\n#top { background: url(https://a.test/b.png) }'],
])('%s may be saved with the text %s', async (file, text) => {
  expect(await syntaxProbe(file, text, null)).toEqual({})
})

test('a bracket that closes nothing is a warning', async () => {
  expect(await syntaxProbe('a.go', 'func f() {}\n}', null)).toEqual({
    warn: '[syntax] 1 unclosed bracket(s) after this edit — if intentional (block spans calls) ignore, otherwise fix now.',
  })
})

test('only a fault that the file did not have before stops an edit', async () => {
  const commented = '{ // paths\n"strict": true }'
  // Comments make both texts fail as JSON, so the earlier failure excuses the later one.
  expect(await syntaxProbe('tsconfig.json', commented.replace('true', 'false'), commented)).toEqual({})
  expect(await syntaxProbe('a.json', '\uFEFF{"a":2}', '\uFEFF{"a":1}')).toEqual({})
  expect(await syntaxProbe('a.json', '\uFEFF{"a":}', '\uFEFF{"a":1}')).toHaveProperty('error')
  // An earlier text of nothing but blanks counts as none. Parsed as JSON it would fail too, and
  // would wrongly excuse the fault.
  expect(await syntaxProbe('a.json', '{"a":}', '\n')).toHaveProperty('error')
})
