/*
 * Runs the search tools by name against small workspaces and compares the text they answer with.
 * The cases cover matching and globs, the limits on hits and file size, patterns that could take
 * very long, and links that leave the workspace or form circles. The grep cases run once for each
 * engine, because both must give nearly the same answers.
 */
import { mkdirSync, symlinkSync } from 'node:fs'
import { expect, test, vi } from 'vitest'
import { toolWorkspace } from '../../../../../test/support/toolWorkspace.ts'
import * as versions from '../../../../services/shell/versionOf.ts'

/**
 * Each entry has a purpose: CRLF endings and outer spaces must not show up in hits, while
 * `node_modules` and the file with a zero character must yield none.
 */
const FILES = {
  'a.md': 'one\r\n  Two foo( \r\n',
  'docs/b.md': 'two',
  'src/app.ts': 'two();\r\nthree',
  'src/sub/c.tsx': 'three',
  'node_modules/x/index.ts': 'two',
  'a.bin': 'two\0',
}

test.each([
  [{ pattern: 'TWO' }, 'a.md:2: Two foo(\ndocs/b.md:1: two\nsrc/app.ts:1: two();'],
  [{ pattern: 'foo(' }, 'a.md:2: Two foo('],
  [{ pattern: ';$', include: '*.{js,ts}' }, 'src/app.ts:1: two();'],
  [{ pattern: 'three', include: 'src/**/*' }, 'src/app.ts:2: three\nsrc/sub/c.tsx:1: three'],
  [{ pattern: '^$', include: 'a.*' }, 'a.md:3: '],
  [{ pattern: 'three', path: 'docs' }, 'No matches.'],
])('search_files finds %j', async (args, output) => {
  const { call } = toolWorkspace(FILES)
  const answer = await call('search_files', args)
  // Sorted, so that the test doesn't depend on the order in which files are searched.
  expect(answer.output.split('\n').sort().join('\n')).toBe(output)
})

test('search_files says why it found nothing', async () => {
  const { call } = toolWorkspace(FILES)
  expect((await call('search_files', { pattern: 'x', path: 'a.md' })).output).toContain('is a file, not a')
  expect((await call('search_files', { pattern: 'x', path: 'none' })).output).toContain('ENOENT')
  // Forty pairs of alternatives would make 2^40 globs if written out, so this has to end as an
  // error.
  const { output } = await call('search_files', { pattern: 'x', path: '.', include: '{a,b}'.repeat(40) })
  expect(output).toMatch(/^search_files: search aborted: /)
})

test('search_files shows 200 lines', async () => {
  // 300 lines match; 200 are shown and the notice makes it 201.
  const { call } = toolWorkspace({ 'a.txt': 'two\n'.repeat(150), 'b.txt': 'two\n'.repeat(150) })
  const lines = (await call('search_files', { pattern: 'two' })).output.split('\n')
  expect([lines.length, lines.at(-1)]).toEqual([201, '… [capped at 200 hits]'])
})

test('a file in which a pattern would never end is left out, and the answer says so', async () => {
  // On forty `a` and a `!`, the nested repeats make the expression try an exponential number of
  // splits. The hit in `b.txt` must survive that.
  const { call } = toolWorkspace({ 'a.txt': `${'a'.repeat(40)}!`, 'b.txt': 'aa' })
  const { output } = await call('search_files', { pattern: '(a+)+$' })
  expect(output).toMatch(/^b\.txt:1: aa\n… \[not all files could be searched/)
})

test.each([
  ['*.md', ['a.md']],
  ['**/*.md', ['a.md', 'docs/b.md']],
  ['src/**/*.ts', ['src/app.ts']],
  ['src/**/**/c.*', ['src/sub/c.tsx']],
  ['src**/app.ts', ['src/app.ts']],
  ['**/pp.ts', null],
  ['SRC/**.ts?', ['src/sub/c.tsx']],
  ['{docs,src}/*.{md,ts}', ['docs/b.md', 'src/app.ts']],
  ['*.nothing', null],
])('glob_files finds %s', async (pattern, files) => {
  const { call } = toolWorkspace(FILES)
  const output = files ? [`${files.length} file(s):`, ...files].join('\n') : 'No matches.'
  expect(await call('glob_files', { pattern })).toEqual({ ok: true, output })
})

test('an answer names what was not searched', async () => {
  // Four bytes and 2,097,149 more make 2,097,153, one above 2 MiB. The large binary file is not
  // expected in the notes.
  const { call, put, at } = toolWorkspace({
    'large.txt': `two\n${'x'.repeat(2_097_149)}`,
    'large.bin': Buffer.alloc(3_000_000),
  })
  put('../outside/b.txt', 'two')
  symlinkSync('../outside', at('docs'))
  const links = '… [links that lead elsewhere, not followed: docs]'
  expect((await call('search_files', { pattern: 'two' })).output.split('\n')).toEqual([
    'No matches.',
    '… [not searched, larger than 2 MB: large.txt]',
    links,
  ])
  // Listing names opens no file, so only the link is noted, not the large file.
  expect((await call('glob_files', { pattern: '*.md' })).output).toBe(`No matches.\n${links}`)
})

test('a glob of many stars has its answer at once', async () => {
  // The name has no `b`, so a matcher that backtracks would try a huge number of ways to share 200
  // letters among the stars.
  const { call } = toolWorkspace({ [`${'a'.repeat(200)}.ts`]: '' })
  expect((await call('glob_files', { pattern: `${'*a'.repeat(20)}*b*` })).output).toBe('No matches.')
})

test('links count like what they lead to inside the workspace, and never go in circles', async () => {
  const { call, put, at } = toolWorkspace({ 'src/a.txt': '', 'lib/b.txt': '' })
  put('../outside/secret.txt', '')
  mkdirSync(at('links'))
  symlinkSync('../src', at('links/src'))
  symlinkSync('../src/a.txt', at('links/b.txt'))
  symlinkSync('../../outside', at('links/outside'))
  // `src/lib` and `lib/src` lead into each other, and `src/up` leads back to the top.
  symlinkSync('../lib', at('src/lib'))
  symlinkSync('../src', at('lib/src'))
  symlinkSync('..', at('src/up'))
  const { output } = await call('glob_files', { pattern: '**' })
  expect(output.split('\n')).toEqual(expect.arrayContaining(['src/a.txt', 'lib/b.txt', 'links/b.txt']))
  // Either route to the file will do, since the order of the walk decides which is taken.
  expect(output).toMatch(/^(links|lib)\/src\/a\.txt$/m)
  expect(output).not.toContain('secret')
  expect(output.split('\n').length).toBeLessThan(10)
})

test.each(['ripgrep', 'js-walker'])('search_grep searches with %s', async (engine) => {
  // Without ripgrep on the machine its round ends here and passes without checking anything.
  if (engine === 'js-walker') vi.spyOn(versions, 'rgAvailable').mockResolvedValue(false)
  else if (!(await versions.rgAvailable())) return
  const { call } = toolWorkspace({ ...FILES, 'sub/node_modules/y.ts': 'two', 'many.txt': 'four\n'.repeat(9) })
  const grep = async (args: object) => (await call('search_grep', args)).output

  expect(await grep({ pattern: 'two', glob: '*.ts' })).toMatch(/^1 match .*\n.*src\/app\.ts:1:two\(\);$/)
  expect(await grep({ pattern: 'foo(', literal: true })).toMatch(/^1 match line/)
  const none = await grep({ pattern: 'TWO', case_sensitive: true })
  expect(none.split('\n')).toEqual([
    `No matches (${engine}).`,
    ...(engine === 'ripgrep' ? [expect.stringContaining('git-ignored')] : []),
  ])
  const many = (await grep({ pattern: 'four' })).split('\n')
  expect([many[0], many.at(-1)]).toEqual([
    `5 match line(s) [engine: ${engine}]:`,
    '… [of each file at most 5 lines are shown]',
  ])
  // Ripgrep refuses a look-ahead by default, so the walker must answer in both rounds.
  expect(await grep({ pattern: 'tw(?=o)', path: 'docs' })).toContain('[engine: js-walker]')
  expect(await grep({ pattern: 'a(b' })).toMatch(
    /^Invalid regex: .* — pass literal:true to search fixed text\.$/,
  )
})
