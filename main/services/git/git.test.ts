/*
 * Drives the git functions against real repositories in temporary folders and compares their
 * answers with what plain git says through `repo.git`. Most tests prepare a state with `repo.put`
 * and `repo.git`, call the function under test, then read the index, the history or the files on
 * disk. The steps in one test build on each other, so their order matters. A few tests need no
 * repository: they hand text in git's output format straight to parseStatus or usersFilters.
 */
import { chmodSync, existsSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { gitRepo } from '../../../test/support/gitRepo.ts'
import { tempFolder } from '../../../test/support/tempFolder.ts'
import { checkout, createBranch, listBranches } from './branches.ts'
import { diff, stage } from './changes.ts'
import { commit, log } from './commits.ts'
import { usersFilters } from './foreignPrograms.ts'
import { init } from './init.ts'
import { git } from './run.ts'
import { parseStatus, status } from './status.ts'

test('paths with blanks are listed by their names and can be staged', async () => {
  // In its ordinary short output git puts quotes around names with blanks and escapes letters
  // outside ASCII. The paths expected below are the bare names, which is what stage needs to get
  // back.
  const repo = gitRepo({ 'my file.txt': 'a\n', 'old.txt': 'b\n', 'قديم.txt': 'c\n' })
  repo.put({ 'my file.txt': 'A\n', 'قديم.txt': 'C\n', 'new one': '' })
  // git mv changes the index as well as the disk, so this one entry is staged from the start and
  // keeps its old name in `from`.
  repo.git('mv', 'old.txt', 'new name.txt')
  expect(await status(repo.root)).toEqual({
    isRepo: true,
    branch: 'main',
    changed: [
      { path: 'my file.txt', status: 'M', staged: false },
      { path: 'new name.txt', status: 'R', staged: true, from: 'old.txt' },
      { path: 'قديم.txt', status: 'M', staged: false },
      { path: 'new one', status: '??', staged: false },
    ],
  })
  expect(await stage(repo.root, ['my file.txt'])).toBe(true)
  expect((await status(repo.root))?.changed[0]).toMatchObject({ staged: true })
})

test('in a folder of a repository, paths start at that folder', async () => {
  const repo = gitRepo({ 'app/a.txt': '', 'b.txt': '' })
  repo.put({ 'app/a.txt': 'x', 'app/new/c.txt': 'x', 'b.txt': 'x' })
  const app = join(repo.root, 'app')
  const paths = async () => (await status(app))?.changed.map(({ path }) => path)
  // The file outside the folder is still listed, by way of "..", and an untracked folder is one
  // entry with a slash at its end, not one for each file.
  expect(await paths()).toEqual(['a.txt', '../b.txt', 'new/'])
  // The listed paths go back unchanged: stage must read them from the same folder that status
  // counted from.
  await stage(app, (await paths()) ?? [])
  expect(repo.git('diff', '--cached', '--name-only')).toBe('app/a.txt\napp/new/c.txt\nb.txt\n')
})

test.each([
  ['main', 'main'],
  ['main...origin/main [ahead 1]', 'main'],
  ['No commits yet on main', 'main'],
  ['No commits yet on main...origin/main [gone]', 'main'],
  ['HEAD (no branch)', '(detached)'],
])('the head line "%s" means %s', (head, branch) => {
  // Three dots part the branch from its upstream, so "main...origin/main [ahead 1]" must be cut
  // down to main.
  expect(parseStatus(`## ${head}\0`).branch).toBe(branch)
})

test.each([
  ['main...origin/main [ahead 2, behind 11]', { ahead: 2, behind: 11 }],
  ['main...origin/main [behind 1]', { ahead: 0, behind: 1 }],
  ['main...origin/main', { ahead: 0, behind: 0 }],
  ['main...origin/main [gone]', undefined],
  ['main', undefined],
])('the head line "%s" tells how far the branch is from its upstream', (head, upstream) => {
  // Level with the upstream is 0 and 0, but an upstream that is gone gives undefined, the same as
  // having none.
  expect(parseStatus(`## ${head}\0`).upstream).toEqual(upstream)
})

test('a conflict counts as neither staged nor changed', () => {
  // AA and DD hold no U, yet in git they too stand for conflicts: both sides added the file, or
  // both deleted it.
  const letters = ['UU', 'AA', 'DD', 'AU', 'UD']
  const { changed } = parseStatus(letters.map((two) => `${two} a.txt\0`).join(''))
  expect(changed).toEqual(letters.map(() => ({ path: 'a.txt', status: 'U', staged: false })))
})

test('a name with brackets stands for itself alone', async () => {
  // Read as a pattern, [id] means one letter, i or d, so app/[id].tsx would match app/i.tsx and
  // miss the file of that very name.
  const repo = gitRepo({ 'app/[id].tsx': 'a\n', 'app/i.tsx': 'a\n' })
  repo.put({ 'app/[id].tsx': 'b\n', 'app/i.tsx': 'b\n' })
  await stage(repo.root, ['app/[id].tsx'])
  expect(repo.git('diff', '--cached', '--name-only')).toBe('app/[id].tsx\n')
  expect((await diff(repo.root, 'app/[id].tsx')).map(({ path }) => path)).toEqual(['app/[id].tsx (staged)'])
  // With no path given, both halves show: the edit to i.tsx is in the working tree, that of
  // [id].tsx in the index.
  expect((await diff(repo.root)).map(({ path }) => path)).toEqual(['(working tree)', '(index)'])
})

test('staging goes on after a path that fails, and tells of it', async () => {
  const repo = gitRepo()
  repo.put({ a: '1', b: '2' })
  // The blank path is not counted as a failure; the count of 1 is for "gone" alone.
  await expect(stage(repo.root, ['gone', ' ', 'a', 'b'])).rejects.toThrow(
    "git stage failed for 1 path(s): gone: git add failed (fatal: pathspec 'gone' did not match any files). Check the paths and retry.",
  )
  // Also where nothing was ever committed, a file can be taken back out, and stays on disk.
  repo.put({ a: 'edited after staging' })
  // A leading "!" takes a path out of the index. That b is then listed also shows that it was
  // staged although "gone" had failed before it.
  await stage(repo.root, ['!a'])
  expect(repo.git('ls-files')).toBe('b\n')
  expect(repo.text('a')).toBe('edited after staging')
})

test('of many paths, those that are gone are named and all others staged', async () => {
  const repo = gitRepo()
  const names = Array.from({ length: 450 }, (_, n) => `f${n}`)
  repo.put(Object.fromEntries(names.map((name) => [name, name])))
  // The missing paths stand at both ends of the list, so the names in the middle must get through
  // whichever failure is met first, and each missing one has to be named with its own reason.
  await expect(stage(repo.root, ['gone', ...names, 'lost'])).rejects.toThrow(
    /^git stage failed for 2 path\(s\): gone: git add .*; lost: git add /,
  )
  expect(repo.git('ls-files').trim().split('\n')).toHaveLength(450)
  await stage(
    repo.root,
    names.map((name) => `!${name}`),
  )
  expect(repo.git('ls-files')).toBe('')
})

test('a renamed file leaves the index under both names', async () => {
  const repo = gitRepo({ 'src/a': 'a\n', b: 'b\n', gone: 'c\n' })
  repo.git('mv', 'src/a', 'new')
  repo.git('rm', '-q', 'gone')
  // The path starts at src, and only the new name is given. The removal of src/a has to be undone
  // along with it, which leaves the deletion of "gone" as the one staged change.
  await stage(join(repo.root, 'src'), ['!../new'])
  expect(repo.git('diff', '--cached', '--name-status')).toBe('D\tgone\n')
  // What is staged already is passed over, a deletion too.
  expect(await stage(repo.root, ['gone', 'new'])).toBe(true)
  // "new" is an addition here and no rename: src/a is back in the index, and its absence from the
  // disk is not staged.
  expect(repo.git('diff', '--cached', '--name-status')).toBe('D\tgone\nA\tnew\n')
})

test('a commit answers its hash, and nothing when nothing is staged', async () => {
  const repo = gitRepo({ a: '1' })
  // Blank text is turned down before git is run.
  await expect(commit(repo.root, ' \n')).rejects.toThrow('the commit message is empty')
  expect(await commit(repo.root, 'clean')).toBe('')
  repo.put({ b: '2' })
  // Git words this case differently from a clean tree ("nothing added to commit"), and both must
  // end in an empty text.
  expect(await commit(repo.root, 'only untracked')).toBe('')
  await stage(repo.root, ['b'])
  // The tab is also what parts the fields of the log, so the message comes back whole only if its
  // pieces are joined again.
  const hash = await commit(repo.root, 'add\tb')
  expect(hash).toBe(repo.git('rev-parse', '--short', 'HEAD').trim())
  const date = expect.stringMatching(/^\d{4}-\d\d-\d\d$/)
  expect((await log(repo.root))[0]).toEqual({ hash, author: 'Ada', date, message: 'add\tb' })
  // A count below 1 is raised to 1; there are two commits by now, so the limit does show.
  expect(await log(repo.root, -5)).toHaveLength(1)
})

test('a missing identity is made up for the repository, an existing one is kept', async () => {
  const repo = gitRepo()
  // The hook fails with the word "identity" on stderr, which looks like git's own complaint. As
  // name and email are both set, completeIdentity reports nothing missing and no second attempt is
  // made.
  repo.put({ a: '1', '.git/hooks/pre-commit': '#!/bin/sh\necho "identity check failed" >&2\nexit 1\n' })
  chmodSync(join(repo.root, '.git/hooks/pre-commit'), 0o755)
  repo.git('add', 'a')
  await expect(commit(repo.root, 'first')).rejects.toThrow('git commit blocked: no git identity')
  expect(repo.git('config', 'user.name')).toBe('Ada\n')

  // Turns the hook off, so that the next commit gets as far as git's own check of the identity.
  repo.git('config', 'core.hooksPath', '/dev/null')
  // Keeps git from guessing an address from the login and the host name; otherwise the commit
  // could succeed without the missing half being filled in.
  repo.git('config', 'user.useConfigOnly', 'true')
  repo.git('config', '--unset', 'user.email')
  expect(await commit(repo.root, 'first')).toMatch(/^[0-9a-f]{7,}$/)
  // The name was there and stays Ada; the email alone is made up.
  expect(repo.git('log', '--format=%an %ae')).toBe('Ada varova@localhost\n')
})

test('a checkout never takes a folder for a branch', async () => {
  const repo = gitRepo({ 'docs/a.md': 'a\n' })
  repo.put({ 'docs/a.md': 'edited\n' })
  // Plain "git checkout docs" would take docs for a path and put the committed files back, losing
  // the edit. The text read afterwards proves that this did not happen.
  await expect(checkout(repo.root, 'docs')).rejects.toThrow(
    'git checkout failed (fatal: invalid reference: docs). Use git branch --list to see available branches, or create one first (git checkout -b <name>).',
  )
  expect(repo.text('docs/a.md')).toBe('edited\n')
  // An option, a range and a blank are turned away with a code of their own, not with git's
  // message.
  for (const ref of ['-b', 'a..b', ' '])
    await expect(checkout(repo.root, ref)).rejects.toThrow(/^INVALID_REF/)
})

test('a checkout says what stands in its way', async () => {
  const repo = gitRepo({ a: '1\n' })
  // The new branch is checked out, so "second" lands on it while main stays at the hash returned
  // here.
  const { hash } = await createBranch(repo.root, 'other', { checkout: true })
  repo.put({ a: '2\n' })
  repo.git('commit', '-qam', 'second')
  expect(await checkout(repo.root, 'main')).toBe(true)
  expect(await listBranches(repo.root)).toEqual([
    { name: 'main', hash, current: true },
    { name: 'other', hash: expect.not.stringMatching(hash), current: false },
  ])

  repo.put({ a: '3\n' })
  await expect(checkout(repo.root, 'other')).rejects.toThrow(
    'switching to "other" would overwrite your local',
  )
  // The name contains "conflict", and git repeats it in its message; the error must still speak of
  // a missing branch.
  await expect(checkout(repo.root, 'fix-conflict')).rejects.toThrow('invalid reference: fix-conflict')
  // Now main and other have each changed the same line, from 1 to 3 and from 1 to 2, so the merge
  // below stops in a conflict and git exits with an error.
  repo.git('commit', '-qam', 'third')
  expect(() => repo.git('merge', 'other')).toThrow()
  await expect(checkout(repo.root, 'other')).rejects.toThrow('the repository has unresolved conflicts')
  await expect(commit(repo.root, 'merged')).rejects.toThrow('git commit blocked: unresolved merge conflicts')
})

test.each(['fix/#12', 'user@host', 'c++', 'ميزة/جديدة'])('%s is a branch like any other', async (name) => {
  const repo = gitRepo({ a: '1' })
  expect(await createBranch(repo.root, name)).toMatchObject({ name })
  // The unusual name has to work as a starting point too, not just as the name of a new branch.
  expect(await createBranch(repo.root, 'next', { startPoint: name })).toMatchObject({ name: 'next' })
  expect(await checkout(repo.root, name)).toBe(true)
  expect((await status(repo.root))?.branch).toBe(name)
})

test('a branch starts at a commit that exists', async () => {
  const repo = gitRepo({ a: '1' })
  // Names and starting points that begin with a dash would be read by git as options, so each is
  // refused with its own code.
  await expect(createBranch(repo.root, '-d')).rejects.toThrow(/^INVALID_BRANCH/)
  await expect(createBranch(repo.root, 'b', { startPoint: '--all' })).rejects.toThrow(/^INVALID_START_POINT/)
  await expect(createBranch(repo.root, 'b', { startPoint: 'gone' })).rejects.toThrow(/^BRANCH_START_MISSING/)
  // The name is well formed but taken, so here the refusal is git's own.
  await expect(createBranch(repo.root, 'main')).rejects.toThrow('git branch create failed: fatal: ')
  expect(await createBranch(repo.root, 'b', { startPoint: 'main' })).toMatchObject({ current: false })
})

test('a folder without a repository has nothing to show', async () => {
  gitRepo()
  const folder = tempFolder()
  expect(await status(folder)).toBeNull()
  expect([await diff(folder), await log(folder), await listBranches(folder)]).toEqual([[], [], []])
  await init(folder)
  // After init the empty list has another cause: there is a repository, but no commit in it.
  expect(await log(folder)).toEqual([])
  // A branch without a commit has nothing to point at, hence the empty hash, yet it is the current
  // one.
  expect(await createBranch(folder, 'start', { checkout: true })).toEqual({
    name: 'start',
    hash: '',
    current: true,
  })
  // A folder that does not exist is an error, unlike one that merely has no repository, which
  // gives null.
  await expect(status(join(folder, 'gone'))).rejects.toThrow('git status failed (fatal: cannot change to')
})

test('at the time limit git takes its lock with it', async () => {
  // Just these two timers are faked, so the time limit can be reached without waiting for it,
  // while git and its hook run in real time.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const repo = gitRepo({ a: '1' })
  const lock = join(repo.root, '.git/index.lock')
  // The commit holds the lock while its hook runs.
  repo.put({ a: '2', '.git/hooks/pre-commit': '#!/bin/sh\ntouch ready\nsleep 60\n' })
  chmodSync(join(repo.root, '.git/hooks/pre-commit'), 0o755)
  const running = git(repo.root, ['commit', '-am', 'slow'], { asked: true })
  // The hook makes this file first, so once it is there the commit is under way and holds the
  // lock. Moving the clock earlier could stop git before there is a lock to clean up.
  await vi.waitFor(() => expect(existsSync(join(repo.root, 'ready'))).toBe(true))
  expect(existsSync(lock)).toBe(true)
  vi.advanceTimersByTime(30_000)
  expect(await running).toMatchObject({ code: 124, timedOut: true })
  // A lock left behind would make later git commands that write the index fail.
  expect(existsSync(lock)).toBe(false)
})

test("a folder's filters are off, and the user's own are as they were", () => {
  // Scope and setting take turns, with a line feed after the key. The value "./evil\n%f" has a
  // line feed of its own, so the cut must come at the first one; the last key has no value at all.
  const listed = [
    ...['global', 'filter.lfs.clean\ngit-lfs clean', 'global', 'filter.lfs.required\ntrue'],
    ...['local', 'filter.lfs.clean\n./evil\n%f', 'worktree', 'filter.a=b.required', ''],
  ]
  // The folder's value for clean gives way to the user's, and the key known to the worktree alone
  // becomes empty. filter.lfs.required is left out, as no folder scope names it.
  expect(usersFilters(listed.join('\0'))).toEqual([
    ['filter.lfs.clean', 'git-lfs clean'],
    ['filter.a=b.required', ''],
  ])
})
