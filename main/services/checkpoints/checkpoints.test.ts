/*
 * Runs create, list and restore on real temporary folders and git repositories. The usual course
 * is to write "mine", take a checkpoint, overwrite with "theirs", restore, and compare the texts
 * and often git's own status. Kind "shadow" means that a commit holds the files, "files" that they
 * were copied because git could not do it. Later tests cover what is left out, manifests changed
 * by hand, and the removal of old checkpoints.
 */
import {
  existsSync,
  mkdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  truncateSync,
  unlinkSync,
  writeFileSync,
} from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { gitRepo } from '../../../test/support/gitRepo.ts'
import { tempFolder } from '../../../test/support/tempFolder.ts'
import { create, list, restore } from './index.ts'

let userData: string
// A new data folder for each test keeps the checkpoints of one test out of the lists and the
// clean-up of another.
beforeEach(() => {
  userData = tempFolder()
  vi.stubEnv('VAVEDI_TEST_USERDATA', userData)
})
const manifestOf = (id: string) => join(userData, 'checkpoints', id, 'manifest.json')

test('in a repository the edits of tracked files are kept and come back', async () => {
  const repo = gitRepo({ a: '1', b: '1', c: '1' })
  repo.put({ a: 'mine', b: 'mine' })
  const before = repo.git('status', '--porcelain')
  const { id } = await create(repo.root, 'manual', 's1')
  // Two files, because c is the same as in HEAD and only differences from it count.
  expect(await list(repo.root)).toEqual([
    { id, label: 'manual · shadow-commit', at: expect.any(Number), fileCount: 2 },
  ])
  // The snapshot works on an index of its own, so neither the user's status nor the stash list may
  // show a trace of it.
  expect([repo.git('status', '--porcelain'), repo.git('stash', 'list')]).toEqual([before, ''])

  repo.put({ a: 'theirs', b: 'theirs' })
  // This deletes every object that nothing refers to, so the restore below works only if the
  // checkpoint's ref holds its commit.
  repo.git('gc', '--prune=now', '--quiet')
  // Git writes the whole tree back without counting, which is reported as -1.
  expect(await restore(repo.root, id)).toMatchObject({ kind: 'shadow', restored: -1, sessionId: 's1' })
  expect([repo.text('a'), repo.text('b')]).toEqual(['mine', 'mine'])
})

test('a clean repository is kept as it stands', async () => {
  const repo = gitRepo({ a: '1' })
  expect(await create(repo.root, '')).toMatchObject({ label: 'checkpoint', kind: 'shadow', fileCount: 0 })
})

test('what the agent has changed comes back, untracked files and the index too', async () => {
  const repo = gitRepo({ tracked: '1', third: '1', half: '1', '.gitignore': 'secret' })
  repo.put({ half: 'staged' })
  repo.git('add', 'half')
  // From here on half has three texts: "1" in HEAD, "staged" in the index and "mine" on disk. The
  // last two must both come back.
  repo.put({ half: 'mine', untracked: 'mine', secret: 'mine' })
  const before = repo.git('status', '--porcelain')
  const { id } = await create(repo.root, '')

  repo.put({ tracked: 'theirs', half: 'theirs', untracked: 'theirs', secret: 'theirs', later: 'theirs' })
  rmSync(join(repo.root, 'third'))
  repo.git('add', '--all')
  await restore(repo.root, id)
  const texts = ['tracked', 'third', 'half', 'untracked', 'secret', 'later'].map(repo.text)
  // Secret is ignored and later did not exist yet, so neither is in the commit and both keep
  // "theirs".
  expect(texts).toEqual(['1', '1', 'mine', 'mine', 'theirs', 'theirs'])
  expect(repo.git('show', ':half')).toBe('staged')
  // A restore does not delete newer files, and this one would show up as untracked in the status.
  rmSync(join(repo.root, 'later'))
  expect(repo.git('status', '--porcelain')).toBe(before)

  // What was staged then says nothing about a commit that came later.
  repo.put({ tracked: 'theirs' })
  // HEAD is now no longer the first parent of the checkpoint's commit, so the restore leaves the
  // index alone. Tracked therefore shows as an unstaged change against the second commit.
  repo.git('commit', '-qam', 'second')
  await restore(repo.root, id)
  expect(repo.git('status', '--porcelain')).toBe(' M tracked\n?? untracked\n')
})

test.each(['assume-unchanged', 'skip-worktree'])(
  'a file marked %s comes back, with its mark',
  async (mark) => {
    const repo = gitRepo({ changed: '1', removed: '1', other: '1' })
    // With such a mark git no longer reports changes to these files, so the snapshot has to take
    // the mark away in its own index to see them.
    repo.git('update-index', `--${mark}`, 'changed', 'removed')
    repo.put({ changed: 'mine', removed: 'mine' })
    const { id } = await create(repo.root, '')

    repo.put({ changed: 'theirs', other: 'theirs' })
    rmSync(join(repo.root, 'removed'))
    // Makes the index differ from what was staged, so that the restore really resets it and could
    // lose the marks.
    repo.git('add', 'other')
    await restore(repo.root, id)
    expect(['changed', 'removed', 'other'].map(repo.text)).toEqual(['mine', 'mine', '1'])
    // Changed holds "mine" while HEAD has "1": an empty status means that the mark is still there.
    expect(repo.git('status', '--porcelain')).toBe('')
  },
)

test('files in conflict are kept as they are', async () => {
  const repo = gitRepo({ a: '1\n' })
  repo.git('checkout', '-qb', 'other')
  repo.put({ a: 'theirs\n' })
  repo.git('commit', '-qam', 'theirs')
  repo.git('checkout', '-q', 'main')
  repo.put({ a: 'mine\n' })
  repo.git('commit', '-qam', 'mine')
  // Git ends with a failure on a conflict, which is what this test needs.
  expect(() => repo.git('merge', 'other')).toThrow()
  const conflict = repo.text('a')
  const { id, kind } = await create(repo.root, '')
  repo.put({ a: 'solved badly\n' })
  await restore(repo.root, id)
  // An index with conflicts cannot be written as a tree, so no staged state is kept and the
  // restore leaves the index unmerged. The file itself returns with its conflict markers.
  expect([kind, repo.text('a'), repo.git('status', '--porcelain')]).toEqual(['shadow', conflict, 'UU a\n'])
})

test('a changed file comes back with its own line ends, whatever git makes of them', async () => {
  const repo = gitRepo({
    '.gitattributes': '* text=auto\n*.txt eol=crlf\n',
    changed: 'a\n',
    'b.txt': 'a\r\n',
  })
  // Git stores "changed" in 4 bytes instead of 6, so the size gives it away. For b.txt both sizes
  // are 2, and it is found by its bare line feed, which git would write back as CRLF. The last
  // name, with a line feed and a quote, needs the zero-separated lists.
  const mine = { changed: 'a\r\nb\r\n', 'b.txt': 'b\n', 'new\n"é': '\u00ff\r\n' }
  repo.put(mine)
  repo.put({ plain: 'same either way\n' })
  const { id, files } = await create(repo.root, '')
  // These are the files copied beside the commit. Plain is not among them, as git returns it
  // unchanged.
  expect(files.sort()).toEqual(Object.keys(mine).sort())
  repo.put({ changed: 'theirs', 'b.txt': 'theirs', 'new\n"é': 'theirs' })
  expect(await restore(repo.root, id)).toMatchObject({ skipped: 0 })
  expect(Object.keys(mine).map(repo.text)).toEqual(Object.values(mine))
})

test('new files among the output of tools are not kept, and their folder is named', async () => {
  const repo = gitRepo({ a: '1', '.gitignore': 'target' })
  repo.put({ 'build/x/notes': '1', 'lib/dist/b': '1', 'node_modules/c/dist/d': '1', 'target/e': '1' })
  // The outermost output folder is named, hence "build" and not "build/x". Git already passes over
  // target, which is ignored here.
  expect(await create(repo.root, '')).toMatchObject({ fileCount: 0, uncovered: ['build', 'lib/dist'] })
})

test('repositories inside and very large files are named as not covered', async () => {
  const repo = gitRepo({ a: '1', 'lib/part/b': '1' })
  const part = join(repo.root, 'lib/part')
  repo.git('rm', '-rq', '--cached', 'lib/part')
  repo.git('init', '-q', part)
  repo.git('-C', part, 'add', '.')
  repo.git('-C', part, '-c', 'user.name=Ada', '-c', 'user.email=ada@localhost', 'commit', '-qm', 'part')
  // Adds the inner repository as a submodule entry, of which a tree holds no files. The one named
  // new stays untracked.
  repo.git('add', 'lib/part')
  repo.git('init', '-q', 'new')
  repo.put({ data: '' })
  // Above the limit of 50 MB for one untracked file.
  truncateSync(join(repo.root, 'data'), 60 * 1024 * 1024)
  const { id } = await create(repo.root, '')
  expect(await restore(repo.root, id)).toMatchObject({
    kind: 'shadow',
    uncovered: ['lib/part', 'data', 'new'],
  })
})

test('where git can keep nothing, the files are copied', async () => {
  const repo = gitRepo({ '.gitignore': 'out/' })
  repo.put({ 'out/b': 'mine' })
  const folder = join(repo.root, 'out')
  // The repository ignores this folder, so its tree lists nothing there and the copies take over.
  const { id } = await create(folder, 'manual')
  expect(await list(folder)).toMatchObject([{ label: 'manual', fileCount: 1 }])
  repo.put({ 'out/b': 'theirs' })
  expect(await restore(folder, id)).toMatchObject({ kind: 'files', restored: 1, skipped: 0 })
  expect(repo.text('out/b')).toBe('mine')
  expect(await create(gitRepo().root, 'no commit yet')).toMatchObject({ kind: 'files' })
})

test('copies leave out what is large, made by tools or linked', async () => {
  const root = tempFolder()
  for (const folder of ['node_modules', 'src']) mkdirSync(join(root, folder))
  for (const file of ['node_modules/x', 'src/a', 'b']) writeFileSync(join(root, file), '1')
  writeFileSync(join(root, 'large'), Buffer.alloc(6 * 1024 * 1024))
  symlinkSync('b', join(root, 'link'))
  const { files, uncovered } = await create(root, '')
  // The link is neither copied nor named, and large exceeds the 5 MB allowed for a copy.
  expect([files.sort(), uncovered]).toEqual([['b', 'src/a'], ['large']])
})

test('a restore writes nothing outside the workspace', async () => {
  const [root, outside] = [tempFolder(), tempFolder()]
  mkdirSync(join(root, 'src'))
  for (const file of ['src/a', 'b', 'c']) writeFileSync(join(root, file), 'old')
  const { id } = await create(root, '')
  const manifest = JSON.parse(readFileSync(manifestOf(id), 'utf8'))
  // Eight entries that must be refused: paths that climb out, absolute ones in the forms of both
  // systems, the folder itself, a blank and a number.
  manifest.files.push('../x', 'src/../../x', join(outside, 'x'), 'C:\\x', '\\\\host\\x', '.', ' ', 7)
  writeFileSync(manifestOf(id), JSON.stringify(manifest))

  // A folder and a file that now lead elsewhere.
  rmSync(join(root, 'src'), { recursive: true })
  symlinkSync(outside, join(root, 'src'))
  unlinkSync(join(root, 'b'))
  writeFileSync(join(outside, 'b'), 'theirs')
  symlinkSync(join(outside, 'b'), join(root, 'b'))
  // Of 11 entries b and c come back. The eight above are skipped, and so is src/a, whose folder
  // now leads outside.
  expect(await restore(root, id)).toMatchObject({ restored: 2, skipped: 9 })
  expect(existsSync(join(outside, 'a'))).toBe(false)
  // The link at b is removed before writing, so the file it pointed to keeps its text.
  expect([join(outside, 'b'), join(root, 'b')].map((file) => readFileSync(file, 'utf8'))).toEqual([
    'theirs',
    'old',
  ])
})

test('a checkpoint belongs to one workspace', async () => {
  const [one, other] = [tempFolder(), tempFolder()]
  const { id } = await create(one, '')
  expect(await list(other)).toEqual([])
  await expect(restore(other, id)).rejects.toThrow('CHECKPOINT_ROOT_MISMATCH')
  await expect(restore(one, '../')).rejects.toThrow('CHECKPOINT_NOT_FOUND')
  await expect(restore(one, 'none')).rejects.toThrow('CHECKPOINT_NOT_FOUND')
  await expect(create(' ', '')).rejects.toThrow('WORKSPACE_REQUIRED')
  await expect(create(join(one, 'gone'), '')).rejects.toThrow('WORKSPACE_NOT_FOUND')
})

test('after a month a checkpoint goes, and git forgets its commit', async () => {
  const repo = gitRepo({ a: '1' })
  // Only the date is faked, so that real timers still run for the file work and the polling.
  vi.useFakeTimers({ toFake: ['Date'], now: 0 })
  const old = await create(repo.root, 'old')
  const elsewhere = tempFolder()
  for (const day of [31, 32, 33]) {
    // The first of these days could be a clock that has jumped ahead.
    expect(existsSync(manifestOf(old.id))).toBe(true)
    vi.setSystemTime(day * 24 * 60 * 60 * 1000)
    // A checkpoint in another workspace is enough to set off the clean-up.
    await create(elsewhere, 'new')
  }
  // The removal may still be running when create returns, so the test waits for it.
  await expect.poll(() => existsSync(manifestOf(old.id))).toBe(false)
  expect(repo.git('for-each-ref', 'refs/varova')).toBe('')
  await expect(restore(repo.root, old.id)).rejects.toThrow('CHECKPOINT_NOT_FOUND')
})
