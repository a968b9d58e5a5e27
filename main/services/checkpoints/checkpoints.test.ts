import { existsSync, mkdirSync, readFileSync, rmSync, symlinkSync, unlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { gitRepo } from '../../../test/support/gitRepo.ts'
import { tempFolder } from '../../../test/support/tempFolder.ts'
import { create, list, restore } from './index.ts'

let userData: string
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
  expect(await list(repo.root)).toEqual([
    { id, label: 'manual · shadow-commit', at: expect.any(Number), fileCount: 2 },
  ])
  expect([repo.git('status', '--porcelain'), repo.git('stash', 'list')]).toEqual([before, ''])

  repo.put({ a: 'theirs', b: 'theirs' })
  repo.git('gc', '--prune=now', '--quiet')
  expect(await restore(repo.root, id)).toMatchObject({ kind: 'shadow', restored: -1, sessionId: 's1' })
  expect([repo.text('a'), repo.text('b')]).toEqual(['mine', 'mine'])
})

test('a clean repository is kept as it stands', async () => {
  const repo = gitRepo({ a: '1' })
  expect(await create(repo.root, '')).toMatchObject({ label: 'checkpoint', kind: 'shadow', fileCount: 0 })
})

test('where git cannot take the edits, the files are copied', async () => {
  const repo = gitRepo({ a: '1' })
  repo.put({ a: 'mine', '.git/index.lock': '' })
  const locked = await create(repo.root, 'manual')
  expect((await list(repo.root))[0]).toMatchObject({ label: 'manual', fileCount: 1 })
  repo.put({ a: 'theirs' })
  expect(await restore(repo.root, locked.id)).toMatchObject({ kind: 'files', restored: 1, skipped: 0 })
  expect(repo.text('a')).toBe('mine')

  rmSync(join(repo.root, '.git/index.lock'))
  repo.put({ 'untracked/b': '1' })
  expect(await create(join(repo.root, 'untracked'), '')).toMatchObject({ kind: 'files', files: ['b'] })
  expect(await create(gitRepo().root, 'no commit yet')).toMatchObject({ kind: 'files' })
})

test('copies leave out what is large, made by tools or linked', async () => {
  const root = tempFolder()
  for (const folder of ['node_modules', 'src']) mkdirSync(join(root, folder))
  for (const file of ['node_modules/x', 'src/a', 'b']) writeFileSync(join(root, file), '1')
  writeFileSync(join(root, 'large'), Buffer.alloc(6 * 1024 * 1024))
  symlinkSync('b', join(root, 'link'))
  const { files } = await create(root, '')
  expect(files.sort()).toEqual(['b', 'src/a'])
})

test('a restore writes nothing outside the workspace', async () => {
  const [root, outside] = [tempFolder(), tempFolder()]
  mkdirSync(join(root, 'src'))
  for (const file of ['src/a', 'b', 'c']) writeFileSync(join(root, file), 'old')
  const { id } = await create(root, '')
  const manifest = JSON.parse(readFileSync(manifestOf(id), 'utf8'))
  manifest.files.push('../x', 'src/../../x', join(outside, 'x'), 'C:\\x', '\\\\host\\x', '.', ' ', 7)
  writeFileSync(manifestOf(id), JSON.stringify(manifest))

  // A folder and a file that now lead elsewhere.
  rmSync(join(root, 'src'), { recursive: true })
  symlinkSync(outside, join(root, 'src'))
  unlinkSync(join(root, 'b'))
  writeFileSync(join(outside, 'b'), 'theirs')
  symlinkSync(join(outside, 'b'), join(root, 'b'))
  expect(await restore(root, id)).toMatchObject({ restored: 2, skipped: 9 })
  expect(existsSync(join(outside, 'a'))).toBe(false)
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
  vi.useFakeTimers({ toFake: ['Date'], now: 0 })
  const old = await create(repo.root, 'old')
  vi.setSystemTime(31 * 24 * 60 * 60 * 1000)
  const { ref } = await create(repo.root, 'new')
  expect(existsSync(manifestOf(old.id))).toBe(false)
  expect(repo.git('for-each-ref', '--format=%(refname)', 'refs/varova')).toBe(`${ref}\n`)
  await expect(restore(repo.root, old.id)).rejects.toThrow('CHECKPOINT_NOT_FOUND')
})
