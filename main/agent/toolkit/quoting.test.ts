import { execFileSync } from 'node:child_process'
import { expect, test } from 'vitest'
import { embedPathArg, embedPattern, sanitizePatternArg, shQuote } from './quoting.ts'

test.each(["it's; touch owned", '$(id) `id` "x"', 'two\nlines', '-n', ''])(
  '%j is one word of a shell',
  (text) => {
    expect(execFileSync('sh', ['-c', `printf '<%s>' ${shQuote(text)}`], { encoding: 'utf8' })).toBe(
      `<${text}>`,
    )
  },
)

test.each([
  ['adds; rm -rf $HOME `x`', 'adds rm -rf HOME x', "'adds rm -rf HOME x'", '"adds rm -rf HOME x"'],
  ['adds', 'adds', "'adds'", 'adds'],
  ['  $  ', '', '', ''],
])('of the pattern %j stays %j', (text, clean, posix, windows) => {
  const pattern = sanitizePatternArg(text)
  expect(pattern).toBe(clean)
  expect([embedPattern(pattern, false), embedPattern(pattern, true)]).toEqual([posix, windows])
})

test.each([
  ['', "'.'", '"."'],
  ['-x.ts', "'./-x.ts'", '"./-x.ts"'],
  ['a & b', "'a & b'", '"a & b"'],
])('the path %j in a command', (path, posix, windows) => {
  expect([embedPathArg(path, false), embedPathArg(path, true)]).toEqual([posix, windows])
})

test('a path that could end its own quotes is refused on Windows', () => {
  for (const path of ['a" & calc', 'a\nb']) expect(() => embedPathArg(path, true)).toThrow('cannot hold')
})
