/*
 * Tests code_search in small workspaces and rankLines by itself. rgAvailable is replaced, so both
 * ways of choosing files are tried whether or not ripgrep is installed.
 */
import { expect, test, vi } from 'vitest'
import { standIns } from '../../../../test/support/programs.ts'
import { toolWorkspace } from '../../../../test/support/toolWorkspace.ts'
import * as versions from '../../../services/shell/versionOf.ts'
import { rankLines } from './codeRanking.ts'

test('the definition of a name stands before its uses', async () => {
  vi.spyOn(versions, 'rgAvailable').mockResolvedValue(false)
  const { call } = toolWorkspace({
    'a.ts': 'parseLog(text)\nconst rows = parseLog(text)\n',
    'b.ts': 'parseLogLine()\nexport async function parseLog(text: string) {\n',
    'vendor/c.ts': 'function parseLog() {}',
    'd.lock': 'parseLog',
  })
  const lines = (await call('code_search', { query: 'parselog' })).output.split('\n')
  expect(lines[0]).toBe('b.ts:2: export async function parseLog(text: string) {')
  // Two lines each from a.ts and b.ts; the vendor folder and the .lock file are not searched.
  expect(lines).toHaveLength(4)
  expect((await call('code_search', { query: 'nowhere' })).output).toBe('No matches.')
})

// An exact name beats login_page, `if` is not taken for a method, and a comment that holds both
// words beats a definition that holds one.
test.each([
  [
    'login',
    ['login()', 'def login_page(x):', 'func (s *Server) Login(w Writer) {', 'const user = login()'],
    2,
  ],
  ['login', ['if (login(user)) {', 'public async login(user: User): Promise<void> {'], 1],
  ['create checkpoint', ['function create() {', '// checkpoint: create it'], 1],
])('the first line for %j', (query, texts, first) => {
  const hits = texts.map((text, at) => ({ file: 'a', line: at, text }))
  expect(rankLines(hits, query.split(' '))[0]?.line).toBe(first)
})

test('without ripgrep the answer says what was not read, with it the one file is found', async () => {
  // The needle is in the last of 230 files, and no path holds the word. With room for 200, the
  // walk leaves out 30 files, this one among them.
  const files = Object.fromEntries(Array.from({ length: 230 }, (_, at) => [`src/${1000 + at}.ts`, 'x']))
  const { call, at } = toolWorkspace({ ...files, 'src/1229.ts': '\n  needle(1)' })
  const ripgrep = vi.spyOn(versions, 'rgAvailable').mockResolvedValue(false)
  expect((await call('code_search', { query: 'needle' })).output).toMatch(/^No matches\.\n… \[30 more files/)

  ripgrep.mockResolvedValue(true)
  // The script prints the same path for each word, ended by a zero byte as with --null.
  const calls = standIns({ rg: `printf '${at('src/1229.ts')}\\0'` })
  expect((await call('code_search', { query: '-needle needle' })).output).toBe('src/1229.ts:2: needle(1)')
  expect(calls('rg').map(({ args }) => args.slice(-3))).toContainEqual(['-e', '-needle', at('')])
})
