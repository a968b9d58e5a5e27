/*
 * Tests the git tools on real temporary repositories: git_local, diff_stat and the two worktree
 * tools. Calls go through executeTool, and the results are checked both in the answers and in the
 * repository itself. The list of approvals shows which actions had to ask and with what command.
 * Steps within a test build on each other, so their order matters.
 */
import { existsSync, mkdirSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { gitRepo } from '../../../../test/support/gitRepo.ts'
import { tempFolder } from '../../../../test/support/tempFolder.ts'
import { toolContext } from '../../../../test/support/toolContext.ts'
import { executeTool } from '../dispatch.ts'

/**
 * The second parameter goes to the tool context; with allow set to false, the approvals of a test
 * are refused.
 */
function repository(files?: Record<string, string>, given?: Parameters<typeof toolContext>[1]) {
  const repo = gitRepo(files)
  const { ctx, asked } = toolContext(repo.root, given)
  const call = async (name: string, args: object) => executeTool(name, JSON.stringify(args), ctx)
  return { ...repo, asked, call, local: (args: object) => call('git_local', args) }
}

test('git_local reads without asking, and asks for what changes something', async () => {
  const { put, local, asked } = repository({ 'a.txt': 'one\n' })
  put({ 'a.txt': 'two\n', '!new.txt': '' })
  expect((await local({ action: 'status' })).output).toBe('On branch main\nM  a.txt\n?? !new.txt')
  expect((await local({ action: 'diff', paths: ['a.txt'] })).output).toContain('+two')
  expect((await local({ action: 'log' })).output).toMatch(/^\w+ \d{4}-\d\d-\d\d Ada: first$/)
  expect((await local({ action: 'branch' })).output).toMatch(/^\* main \w+$/)
  // Status, diff, log and branch have all run by now, and none of them asked.
  expect(asked).toEqual([])

  await local({ action: 'add', paths: ['!new.txt', 'a.txt'] })
  expect((await local({ action: 'commit', message: "it's done; really" })).output).toMatch(/^Committed \w+$/)
  // Nothing is staged after the first commit, so git refuses the second. It was still asked for,
  // which is why its command is in the list below.
  expect((await local({ action: 'commit', message: 'again' })).ok).toBe(false)
  // The commands are shown quoted for a shell. An apostrophe closes the quotes, stands escaped and
  // opens them again, so "it's" is written as 'it'\''s'.
  expect(asked.map(({ payload }) => payload.command)).toEqual([
    "git add -- '!new.txt' 'a.txt'",
    "git commit -m 'it'\\''s done; really'",
    "git commit -m 'again'",
  ])
  expect((await local({ action: 'status' })).output).toBe('On branch main\nNothing has changed.')
})

test('a checkout never costs local changes, and a refusal changes nothing', async () => {
  const { put, git, text, local } = repository({ 'a.txt': 'one' })
  // Both branches hold a different a.txt, and the edit on main is not committed. Switching would
  // have to overwrite it, so git refuses and "mine" must survive.
  git('checkout', '-qb', 'other')
  put({ 'a.txt': 'other' })
  git('commit', '-qam', 'other')
  git('checkout', '-q', 'main')
  put({ 'a.txt': 'mine' })
  const { ok, output } = await local({ action: 'checkout', branch: 'other' })
  expect([ok, text('a.txt')]).toEqual([false, 'mine'])
  expect(output).toContain('would overwrite your local changes')

  const refused = repository({ 'a.txt': 'one' }, { allow: false })
  refused.put({ 'b.txt': '' })
  expect(await refused.local({ action: 'add', paths: ['.'] })).toMatchObject({ refused: true })
  // The two question marks mean that b.txt is still untracked, so the refused add staged nothing.
  expect(refused.git('status', '--porcelain')).toBe('?? b.txt\n')
})

test('git_local stages a link as a link, and nothing outside the workspace', async () => {
  const { root, git, local } = repository({ 'a.txt': '' })
  // The link lies in the workspace although its target doesn't. Staging must judge the link by its
  // own place and not follow it, whereas "../x" is outside by its path.
  symlinkSync('/etc', join(root, 'link'))
  expect((await local({ action: 'add', paths: ['link'] })).ok).toBe(true)
  expect(git('status', '--porcelain')).toBe('A  link\n')
  expect((await local({ action: 'add', paths: ['../x'] })).output).toMatch(/^PathEscapesWorkspace/)
})

test('diff_stat counts what has changed since the last commit', async () => {
  // The NUL byte makes git treat b.bin as binary, so it counts as a changed file but adds no
  // lines.
  const { put, git, call } = repository({ 'a.txt': 'one\ntwo\n', 'b.bin': 'a\0' })
  put({ 'a.txt': 'one\n', 'b.bin': 'b\0', 'sub/c.txt': 'new' })
  // Only a.txt is staged, and b.bin is not, yet both are counted. The one line removed from a.txt
  // makes up the whole "-1", and the untracked sub/c.txt is counted apart as new.
  git('add', 'a.txt')
  expect((await call('diff_stat', {})).output).toBe(
    ['2 changed file(s), +0 -1; 1 new file(s)', '+0 -1  a.txt', 'binary  b.bin', 'new  sub/c.txt'].join('\n'),
  )
  // With no files given at the start, a.txt has nothing to be compared with and is counted as new,
  // not as changed.
  const young = repository()
  young.put({ 'a.txt': 'one' })
  expect((await young.call('diff_stat', {})).output).toBe(
    '0 changed file(s), +0 -0; 1 new file(s)\nnew  a.txt',
  )
  const { ctx } = toolContext(tempFolder())
  expect((await executeTool('diff_stat', '{}', ctx)).output).toContain('not a git repository')
})

test('a worktree is made and removed by the name of the work', async () => {
  const home = tempFolder()
  // The space in the folder's name is deliberate to the setup: the new worktree is placed beside
  // this folder, so its path needs quotes in the command while the branch does not.
  const root = join(home, 'my app')
  mkdirSync(root)
  const { git } = gitRepo({ 'a.txt': '' })
  // The workspace is itself a linked worktree of another repository. The expected path lies next
  // to the workspace, not next to that repository.
  git('worktree', 'add', '-q', '-b', 'app', root)
  const { ctx, asked } = toolContext(root)
  const call = (name: string, args: object) => executeTool(name, JSON.stringify(args), ctx)
  const path = join(home, 'vavedi-fix-auth')
  // "Fix Auth!" is turned into "fix-auth" for both the folder and the branch, so asking for
  // "fix-auth" afterwards meets the same worktree.
  const { output } = await call('worktree_create', { name: 'Fix Auth!' })
  expect(output).toBe(`Worktree created.\npath: ${path}\nbranch: vavedi/fix-auth`)
  expect(asked[0]?.payload.command).toBe(`git worktree add '${path}' -b vavedi/fix-auth`)
  expect((await call('worktree_create', { name: 'fix-auth' })).output).toMatch(
    /^worktree_create: WORKTREE_EXISTS/,
  )

  // One untracked file is enough to count as unsaved work; the removal then needs force, which
  // deletes the folder with it.
  writeFileSync(join(path, 'new'), '')
  expect((await call('worktree_remove', { name: 'fix-auth' })).output).toMatch(
    /^worktree_remove: WORKTREE_DIRTY/,
  )
  expect((await call('worktree_remove', { name: 'fix-auth', force: true })).output).toContain('(deleted)')
  expect(existsSync(path)).toBe(false)
  // A name made only of punctuation leaves nothing to call the folder or the branch by.
  expect((await call('worktree_create', { name: '!' })).output).toMatch(
    /^worktree_create: the name has no letter/,
  )
})
