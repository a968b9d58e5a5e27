/*
 * Tries the worktree functions on real repositories in temporary folders, and the parsing and
 * naming functions on plain strings. `project` gives a test its own clone, with helpers to run git
 * and to commit in any folder. Most outcomes are read back from the disk and from git's branches
 * rather than from return values alone, since a refused action must also leave both untouched.
 */
import {
  existsSync,
  mkdirSync,
  readFileSync,
  realpathSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { gitRepo } from '../../../../test/support/gitRepo.ts'
import { tempFolder } from '../../../../test/support/tempFolder.ts'
import { createWorktree } from './create.ts'
import { includedPaths } from './include.ts'
import { listWorktrees, parseWorktrees, resolveWorktree } from './list.ts'
import { mergeWorktree } from './merge.ts'
import { cleanWorktreeName, sanitizeWorktreeName, worktreeName } from './names.ts'
import { removeWorktree } from './remove.ts'

/** A repository in a folder of its own, so that worktrees beside it go with the test. */
function project(files: Record<string, string> = { 'a.txt': 'one\n' }) {
  const home = tempFolder()
  const root = join(home, 'app')
  const made = gitRepo(files)
  // Cloning gives the workspace the fixed name `app` and a parent of its own, so the worktree
  // `fix` lands at `vavedi-fix` in `home`.
  made.git('clone', '-q', made.root, root)
  const git = (...args: string[]) => made.git('-C', root, ...args).trim()
  // A merge in this clone may have to write a commit, for which git needs an identity.
  git('config', 'user.name', 'Ada')
  git('config', 'user.email', 'ada@localhost')
  const commitIn = (folder: string, name: string, text: string) => {
    writeFileSync(join(folder, name), text)
    made.git('-C', folder, 'add', '.')
    made.git('-C', folder, '-c', 'user.name=Ada', '-c', 'user.email=a@b', 'commit', '-qm', name)
  }
  return { home, root, git, commitIn, branches: () => git('branch', '--format=%(refname:short)').split('\n') }
}

// The columns are the given name, its cleaned form, where null means that cleaning throws, and its
// sanitized form. With 41 letters cleaning refuses, while sanitizing cuts to 40. The Arabic word
// becomes a single dash, which is stripped, so nothing is left.
test.each([
  ['Fix-Auth ', 'fix-auth', 'fix-auth'],
  ['My Feature!', null, 'my-feature'],
  ['-x', null, 'x'],
  ['a/b', null, 'a-b'],
  ['x'.repeat(41), null, 'x'.repeat(40)],
  ['مهمة', null, null],
])('the worktree name %j', (given, clean, sanitized) => {
  if (clean) expect(cleanWorktreeName(given)).toBe(clean)
  else expect(() => cleanWorktreeName(given)).toThrow(/^INVALID_NAME: /)
  expect(sanitizeWorktreeName(given)).toBe(sanitized)
})

test('the list of git is read without bare repositories', () => {
  // Each record ends with a newline and the join adds another, which makes the empty line between
  // records. The last one has CRLF and leaves an empty record behind it, which is dropped for want
  // of a `worktree` line.
  const output = [
    'worktree /p/store.git\nbare\n',
    'worktree "/p/my app"\nHEAD 1a\nbranch refs/heads/main\n',
    'worktree /p/varova-old\r\nHEAD 1a\r\ndetached\r\n\r\n',
  ].join('\n')
  expect(parseWorktrees(output, 1)).toEqual([
    { name: 'my app', path: '/p/my app', branch: 'main', createdAt: 1 },
    { name: 'old', path: '/p/varova-old', branch: '(detached)', createdAt: 1 },
  ])
  // The base name of `/` is empty, so the path itself serves as the name.
  expect(worktreeName('/')).toBe('/')
})

test('a worktree lies beside the workspace on a branch of its own, until it is removed', async () => {
  const { home, root, branches } = project()
  const path = join(home, 'vavedi-fix')
  expect(await createWorktree(root, 'Fix')).toMatchObject({ name: 'fix', path, branch: 'vavedi/fix' })
  // `Fix` was cleaned to `fix`, so this meets the existing folder before git is asked to add
  // anything.
  await expect(createWorktree(root, 'fix')).rejects.toThrow(/^WORKTREE_EXISTS: /)
  // An untracked file, even an empty one, is enough to make the worktree dirty.
  writeFileSync(join(path, 'new.txt'), '')
  expect(await listWorktrees(root)).toMatchObject([
    { name: 'app', dirty: false },
    { name: 'fix', path, branch: 'vavedi/fix', dirty: true },
  ])
  expect(await resolveWorktree(root, ' FIX')).toMatchObject({ path })

  await expect(removeWorktree(root, 'fix')).rejects.toThrow(/^WORKTREE_DIRTY: /)
  expect(existsSync(path)).toBe(true)
  await removeWorktree(root, 'fix', true)
  expect([existsSync(path), branches()]).toEqual([false, ['main']])
})

test('commits that are nowhere else stay when a worktree is removed', async () => {
  const { root, branches, commitIn } = project()
  const { path } = await createWorktree(root, 'fix')
  commitIn(path, 'b.txt', 'b')
  await removeWorktree(root, 'fix')
  // The commit of `b.txt` is not in the workspace's `HEAD`, so the folder goes but the branch that
  // holds it stays.
  expect([existsSync(path), branches()]).toEqual([false, ['main', 'vavedi/fix']])
})

test('a worktree whose folder was deleted by hand is forgotten', async () => {
  const { root, branches } = project()
  const { path } = await createWorktree(root, 'fix')
  rmSync(path, { recursive: true })
  // With the folder gone `isDirty` can't tell, so no `force` is needed. The one worktree left is
  // the main one.
  await removeWorktree(root, 'fix')
  expect([branches(), (await listWorktrees(root)).length]).toEqual([['main'], 1])
})

test('a folder that only has the name of a worktree is left alone', async () => {
  const { home, root } = project()
  mkdirSync(join(home, 'vavedi-mine'))
  // The folder exists but was never registered, so git refuses it, and `force` makes no
  // difference.
  await expect(removeWorktree(root, 'mine', true)).rejects.toThrow(/^WORKTREE_REMOVE_FAILED: /)
  // `app` finds the main worktree by its folder name, whose path is not the expected `vavedi-app`.
  await expect(removeWorktree(root, 'app')).rejects.toThrow(/^UNSAFE_PATH: the registered path/)
  expect(existsSync(join(home, 'vavedi-mine'))).toBe(true)
})

test('a worktree needs a commit to begin with, and a place outside the repository', async () => {
  const { root, git } = project()
  const nested = join(root, 'packages/app')
  mkdirSync(nested, { recursive: true })
  // The target `packages/vavedi-fix` is outside `nested` and passes the first check, but its
  // parent belongs to the same repository.
  await expect(createWorktree(nested, 'fix')).rejects.toThrow(/^UNSAFE_PATH: /)
  expect(git('status', '--porcelain')).toBe('')
  // The leading dash fails in `safeRef`, so git never gets to read this as an option.
  await expect(createWorktree(root, 'fix', '--force')).rejects.toThrow(/^INVALID_BASE: /)
  await expect(createWorktree(root, 'fix', 'none')).rejects.toThrow(/the ref "none" does not exist/)
  await expect(createWorktree(gitRepo().root, 'fix')).rejects.toThrow(/^WORKTREE_BASE_MISSING: .*unborn HEAD/)
})

test('a new worktree gets what the project lists for it, and nothing from elsewhere', async () => {
  // The list mixes a comment, a CRLF ending, a path that leads out by its text, a link that leads
  // out, and a file that the checkout brings itself.
  const { home, root } = project({
    'a.txt': 'one\n',
    '.gitignore': '.env\nconfig/\nkeys\n',
    '.worktreeinclude': '# local\n.env\r\nconfig/\n../secret\nkeys\nkeys/id\na.txt\nnone\n',
  })
  mkdirSync(join(root, 'config/node_modules'), { recursive: true })
  mkdirSync(join(home, 'secret'))
  writeFileSync(join(home, 'secret/id'), 'x')
  symlinkSync(join(home, 'secret'), join(root, 'keys'))
  writeFileSync(join(root, 'config/local.json'), '{}')
  writeFileSync(join(root, '.env'), 'PORT=1')
  // This edit is not committed: the worktree has `one` from the commit, and copying must not
  // replace it.
  writeFileSync(join(root, 'a.txt'), 'edited')

  const { path } = await createWorktree(root, 'fix')
  const has = (name: string) => existsSync(join(path, name))
  expect(['.env', 'config/local.json', 'config/node_modules', 'keys', 'secret'].map(has)).toEqual([
    true,
    true,
    false,
    false,
    false,
  ])
  expect(readFileSync(join(path, 'a.txt'), 'utf8')).toBe('one\n')
  // `.\a\b` becomes `a/b` and `./c//` becomes `c`; absolute paths, drive letters and anything with
  // `..` are dropped.
  expect(includedPaths('.\\a\\b\n/etc\nC:\\x\na/../b\n\n./c//')).toEqual(['a/b', 'c'])
  expect(includedPaths('a\n'.repeat(65))).toHaveLength(64)
})

test('a merge brings the work in and removes the worktree', async () => {
  const { root, branches, commitIn } = project()
  const { path } = await createWorktree(root, 'fix')
  commitIn(path, 'b.txt', 'b')
  // The merged files come from comparing `HEAD` before and after. The branch is then contained in
  // `HEAD`, so it is deleted with the worktree.
  expect(await mergeWorktree(root, 'fix')).toEqual({ ok: true, merged: ['b.txt'] })
  expect([existsSync(path), branches(), existsSync(join(root, 'b.txt'))]).toEqual([false, ['main'], true])
})

test('a merge with conflicts leaves everything as it was, also a merge of the user', async () => {
  const { root, git, commitIn } = project()
  const { path } = await createWorktree(root, 'fix')
  commitIn(path, 'a.txt', 'theirs')
  commitIn(root, 'a.txt', 'ours')
  const refused = { ok: false, error: expect.stringMatching(/^MERGE_FAILED: /) }
  expect(await mergeWorktree(root, 'fix')).toEqual(refused)
  expect([git('status', '--porcelain'), existsSync(path)]).toEqual(['', true])

  // This conflict leaves `MERGE_HEAD` behind, as if the user had begun the merge. It is resolved
  // and staged but not committed, so an abort would lose the resolution.
  expect(() => git('merge', 'vavedi/fix')).toThrow()
  writeFileSync(join(root, 'a.txt'), 'resolved')
  git('add', '.')
  expect(await mergeWorktree(root, 'fix')).toEqual(refused)
  expect(readFileSync(join(root, 'a.txt'), 'utf8')).toBe('resolved')
  expect(git('rev-parse', 'MERGE_HEAD')).toBe(git('rev-parse', 'vavedi/fix'))
})

test('a workspace that is reached through a link has its worktrees too', async () => {
  const { home, root } = project()
  const link = join(tempFolder(), 'home')
  symlinkSync(home, link)
  // Created through the link, found by the real path and removed through the link again: all three
  // must come to the same folder.
  await createWorktree(join(link, 'app'), 'fix')
  expect(realpathSync((await resolveWorktree(root, 'fix'))?.path ?? '')).toBe(join(home, 'vavedi-fix'))
  expect(await removeWorktree(join(link, 'app'), 'fix')).toBe(true)
})
