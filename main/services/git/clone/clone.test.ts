/*
 * Runs real clones against a small http server on this machine, then feeds planClone alone with
 * good and bad input. The server hands out the files of a fresh repository's .git folder, and its
 * address carries a login so that redaction can be checked. The clone tests look at three things
 * together: the result, the progress steps gathered in `told`, and what is left on disk. The
 * tables at the end start no git.
 */
import { existsSync, mkdirSync, readFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import type { CloneProgress } from '../../../../shared/workspace/git.ts'
import { gitRepo } from '../../../../test/support/gitRepo.ts'
import { tempFolder } from '../../../../test/support/tempFolder.ts'
import { cloneRepo } from './clone.ts'
import { planClone } from './options.ts'

/** A repository that can be cloned over http, by an address that holds a login. */
async function served(files: Record<string, string>) {
  const { root, git } = gitRepo(files)
  // Writes the lists of refs and packs that git needs to clone from a server that just hands out
  // files; without them it could not find the branches here.
  git('update-server-info')
  const server = createServer(({ url = '' }, response) => {
    // A request for /tool.git/info/refs?service=git-upload-pack becomes .git/info/refs: the prefix
    // goes first, then the query.
    const file = join(root, '.git', url.replace('/tool.git', '').replace(/\?.*/, ''))
    if (url.startsWith('/tool.git/') && existsSync(file)) response.end(readFileSync(file))
    else response.writeHead(404).end()
  })
  // Port 0 lets the system pick a free one, so the address can be put together only after
  // listening has begun.
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done))
  onTestFinished(() => void server.close())
  const host = `127.0.0.1:${(server.address() as AddressInfo).port}`
  return { host, address: (path: string) => `http://me:pw@${host}/${path}` }
}

test('a repository is cloned into a folder of its name, and nobody reads the password', async () => {
  const { host, address } = await served({ 'a.txt': 'one\n' })
  const destDir = tempFolder()
  const told: CloneProgress[] = []
  const path = join(destDir, 'tool')
  // The slash at the end is dropped by planClone before the folder is named: tool.git/ gives
  // tool.git, then tool.
  expect(await cloneRepo({ url: address('tool.git/'), destDir }, (step) => told.push(step))).toEqual({
    ok: true,
    projectPath: path,
  })
  expect(readFileSync(join(path, 'a.txt'), 'utf8')).toBe('one\n')
  expect(told[0]?.message).toBe(`Cloning http://***@${host}/tool.git…`)
  expect(told.at(-1)).toEqual({
    step: 'done',
    message: `Repository cloned to ${path}`,
    done: 1,
    total: 1,
    projectPath: path,
  })
})

test('a clone that fails leaves no folder, and one that was there already stays', async () => {
  const { address } = await served({ 'a.txt': '' })
  const destDir = tempFolder()
  const told: CloneProgress[] = []
  const clone = (options: object, signal?: AbortSignal) =>
    cloneRepo({ url: address('tool.git'), destDir, ...options }, (step) => told.push(step), signal)

  // The server answers 404 for this path, so git itself fails, after carryOut has made the folder
  // "none". Its absence below shows that it was removed again.
  const missing = await clone({ url: address('none') })
  expect(missing).toMatchObject({
    error: 'clone_failed',
    detail: expect.stringMatching(/^git clone failed: fatal: /),
  })
  expect(told.at(-1)).toMatchObject({ step: 'error', error: 'clone_failed' })
  expect(JSON.stringify([missing, told])).not.toContain('me:pw')
  expect(existsSync(join(destDir, 'none'))).toBe(false)

  const stop = new AbortController()
  const stopped = clone({}, stop.signal)
  // planClone looks at the signal before its first await, so that check has passed by now. The
  // cancellation has to be noticed later, by faultOf, which leads to the folder's removal.
  stop.abort()
  expect(await stopped).toMatchObject({ error: 'cancelled' })
  expect(existsSync(join(destDir, 'tool'))).toBe(false)

  const path = join(destDir, 'mine')
  mkdirSync(path)
  // mkdir fails with EEXIST before git is started, and carryOut returns without reaching its rm.
  expect(await clone({ name: 'mine' })).toMatchObject({ error: 'exists', projectPath: path })
  expect(existsSync(path)).toBe(true)
})

test.each([
  ['https://host/owner/repo.git/', 'repo'],
  ['git@host.org:owner/tool', 'tool'],
  ['git@host.org:tool.git', 'tool'],
  ['ssh://git@host:22/~me/x', 'x'],
  ['file:///tmp/x', 'bad_url'],
  ['ext::sh -c id', 'bad_url'],
  ['--upload-pack=id', 'bad_url'],
  ['https://host/a b', 'bad_url'],
  ['https://host/a\nb', 'bad_url'],
  ['https://host/..', 'bad_name'],
])('the address %j: %s', async (url, expected) => {
  // The root folder exists everywhere, so what is wrong with an address or its name is all that
  // can fail.
  const plan = await planClone({ url, destDir: '/' })
  expect('error' in plan ? plan.error : plan.name).toBe(expected)
})

test.each([
  [{ branch: 'release/1.2' }, undefined],
  [{ branch: '-b' }, 'bad_branch'],
  [{ branch: 'a/../b' }, 'bad_branch'],
  [{ branch: 'a b' }, 'bad_branch'],
  [{ name: '../x' }, 'bad_name'],
  [{ name: '-x' }, 'bad_name'],
  [{ destDir: 'here' }, 'dest_not_absolute'],
  [{ destDir: '/none/such' }, 'clone_failed'],
  // The first fault in this order is the one that is told.
  [{ branch: '-b', name: '-x', destDir: 'here' }, 'bad_branch'],
])('a clone with %j: %s', async (options, expected) => {
  // The row is spread last, so its destDir replaces the root folder. "/none/such" is absolute and
  // gets as far as stat, while "here" is turned down before it.
  expect(await planClone({ url: 'https://host/repo', destDir: '/', ...options })).toMatchObject({
    ...(expected && { error: expected }),
  })
})
