/*
 * Covers the tree, the search and the binary test on real files in a confined temporary workspace.
 * `put` writes the files of a case, then `namesIn` and `hitsOf` reduce the results to names
 * relative to that workspace, so that a whole result fits one comparison. The rules of
 * `.varovaignore` are tested through the tree, limits and odd patterns mostly through the search.
 */
import { mkdirSync, symlinkSync, writeFileSync } from 'node:fs'
import { dirname, join, relative } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import type { TreeEntry } from '../../../../shared/workspace/files.ts'
import { tempFolder } from '../../../../test/support/tempFolder.ts'
import { setConfineRoot } from '../roots.ts'
import { isBinary } from './binary.ts'
import { searchFiles } from './search.ts'
import { readDirTree } from './tree.ts'

let ws: string

function put(files: Record<string, string>): void {
  for (const [name, text] of Object.entries(files)) {
    mkdirSync(dirname(join(ws, name)), { recursive: true })
    writeFileSync(join(ws, name), text)
  }
}

const namesIn = (tree: TreeEntry | null): string[] =>
  (tree?.children ?? []).flatMap((entry) => [relative(ws, entry.path), ...namesIn(entry)])

const hitsOf = async (pattern: string, include?: string): Promise<string[]> =>
  (await searchFiles(ws, pattern, include))
    .map((hit) => `${relative(ws, hit.path)}:${hit.line}: ${hit.text}`)
    .sort()

beforeEach(() => {
  ws = tempFolder()
  vi.stubEnv('VAVEDI_TEST_USERDATA', tempFolder())
  setConfineRoot(ws)
})

test('the tree shows folders first, hidden names too, and leaves out what tools make', async () => {
  // Names are compared as text, so `file10` comes before `file2`; the link to `z` counts as a file
  // and is not entered.
  put({ 'z/x': '', B: '', a: '', c: '', file10: '', file2: '', '.env': '', '._a': '', bin: '', 'dist/x': '' })
  symlinkSync(join(ws, 'z'), join(ws, 'link'))
  expect(namesIn(await readDirTree(ws))).toEqual([
    'z',
    'z/x',
    '.env',
    'a',
    'B',
    'c',
    'file10',
    'file2',
    'link',
  ])
  expect(await readDirTree(join(ws, 'a'))).toBeNull()
  await expect(readDirTree(join(ws, 'gone'))).rejects.toThrow(/^READ_DIR_FAILED: ENOENT/)
})

test('of a tree too large to be shown whole, every folder keeps a part', async () => {
  put({ 'README.md': '', 'src/a.ts': '', 'src/deep/down/b.ts': '' })
  put(Object.fromEntries(Array.from({ length: 6100 }, (_, index) => [`assets/${index}`, ''])))
  const names = namesIn(await readDirTree(ws))
  // The top level takes 3 of the 6,000 places and `src` takes 2. `assets` gets 1,000 at first,
  // which leaves room for `down` and `b.ts`; the 4,993 places still free then go to `assets`,
  // which ends with 5,993.
  expect(names).toHaveLength(6000)
  expect(names).toEqual(expect.arrayContaining(['README.md', 'src/a.ts', 'src/deep/down/b.ts', 'assets/0']))
})

// Each row holds the rules, the files made and the names still listed. A bare `docs` hides that
// name at every depth, `/docs` only at the top; a folder whose files are all hidden stays listed.
test.each([
  ['*.log\n!keep.log', ['a.log', 'sub', 'sub/x.log'], ['keep.log', 'sub']],
  ['docs/', ['docs/x', 'src/docs/x'], ['src', 'src/docs', 'src/docs/x']],
  ['/docs', ['docs', 'src/docs'], ['src', 'src/docs']],
  ['docs', ['docs/x', 'src/docs/x', 'docs2'], ['src', 'docs2']],
  ['./a?c  \n# b', ['abc', 'b'], ['b']],
  ['docs/**/tmp', ['docs/x/tmp', 'docs/tmp', 'docs/a'], ['docs', 'docs/x', 'docs/a']],
  ['a[b].c', ['a[b].c', 'ab.c', 'a[b]xc'], ['a[b]xc', 'ab.c']],
  ['*a*a*a*a*a*a*a*a*b', ['a'.repeat(200)], ['a'.repeat(200)]], // a repository's own file must not hold up the program
])('.varovaignore %j', async (rules, files, shown) => {
  // `sub` is a folder that `sub/x.log` brings along; written as a file it would stand in the way.
  put(Object.fromEntries(files.filter((name) => name !== 'sub').map((name) => [name, 'text'])))
  put(files.includes('a.log') ? { 'keep.log': '' } : {})
  put({ '.varovaignore': rules })
  const names = namesIn(await readDirTree(ws)).filter((name) => name !== '.varovaignore')
  expect(names.sort()).toEqual(shown.sort())
})

test('a search compares without case, literally when the pattern is no expression', async () => {
  put({ 'a.txt': 'x\r\n  call foo(x)  ', 'sub/README.MD': 'An ERROR\n', build: 'error', 'dist/b': 'error' })
  symlinkSync(join(ws, 'a.txt'), join(ws, 'link'))
  expect(await hitsOf('foo(')).toEqual(['a.txt:2: call foo(x)'])
  expect(await hitsOf('^(an )?error')).toEqual(['build:1: error', 'sub/README.MD:1: An ERROR'])
  expect(await hitsOf('e', '*.md')).toEqual(['sub/README.MD:1: An ERROR'])
  expect(await hitsOf('')).toEqual([])
})

test('a search ends at 500 hits and looks at the first 2,000 characters of a line', async () => {
  // The 2,000 spaces put `late` just past the part of the line that is tested.
  put({ a: 'hit\n'.repeat(600), b: `${' '.repeat(2000)}late` })
  expect(await hitsOf('hit')).toHaveLength(500)
  expect(await hitsOf('late')).toEqual([])
})

test('a search refuses what it cannot answer', async () => {
  put({ file: '' })
  await expect(searchFiles(ws, '(a+)+')).rejects.toThrow('PATTERN_TOO_COMPLEX')
  await expect(searchFiles(ws, 'a'.repeat(301))).rejects.toThrow('PATTERN_TOO_LONG')
  // Even an empty pattern is refused here, since the root is checked first.
  await expect(searchFiles('/etc', '')).rejects.toThrow('ROOT_OUTSIDE_WORKSPACE')
  await expect(searchFiles(join(ws, 'file'), 'x')).rejects.toThrow('SEARCH_ROOT_UNREADABLE: NOT_A_DIRECTORY')
})

test('an expression that would never end costs a file its hits, not the other files theirs', async () => {
  // `(a|a)*b` has no repeat inside its group, so it passes the complexity check; on 2,000 letters
  // without a `b` the ways to try double with each letter.
  put({ a: 'ab', b: 'a'.repeat(2000), c: 'xab' })
  expect(await hitsOf('(a|a)*b')).toEqual(['a:1: ab', 'c:1: xab'])
})

// Two control characters among four bytes make a text binary, one does not. Arabic letters, whose
// UTF-8 bytes are all above 127, pass as text.
test.each([
  ['', false],
  ['plain\ttext\r\n\f', false],
  ['a\0', true],
  ['\u0001\u0002ab', true],
  ['\u0001abc', false],
  ['مرحبا', false],
])('%j is binary: %s', (text, binary) => {
  expect(isBinary(Buffer.from(text))).toBe(binary)
})
