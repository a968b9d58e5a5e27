/*
 * Tries the preview as a whole on a temporary folder, with real child processes, ports and file
 * watches; only the platform's `send` is a mock. Each test writes a project, starts or searches
 * something, and then reads the status or the events that `send` was given. The servers live in
 * `slots`, which all these tests share, so both are stopped after each test.
 */
import { existsSync, mkdirSync, readFileSync, rmSync, symlinkSync, utimesSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { tempFolder } from '../../../test/support/tempFolder.ts'
import { createHeadlessPlatform } from '../../platform/headless.ts'
import { setPlatform } from '../../platform/index.ts'
import { autoPreview } from './autoPreview.ts'
import { devStart, devStatus, devStop, waitForDevUrl } from './dev/server.ts'
import { findPreviewEntry } from './entry.ts'
import { slots } from './slots.ts'
import { staticStart, staticStatus, staticStop } from './static/server.ts'
import { detectTargets } from './targets.ts'
import { verifyPreviewUrl } from './verify.ts'

let folder: string
const send = vi.fn()
beforeEach(() => {
  folder = tempFolder()
  send.mockClear()
  setPlatform({ ...createHeadlessPlatform(), send })
})
// Stopping comes before the platform is replaced, because `devStop` itself sends an event through
// it.
afterEach(async () => {
  staticStop()
  await devStop()
  setPlatform(createHeadlessPlatform())
})

function write(files: Record<string, string>): void {
  for (const [name, content] of Object.entries(files)) {
    mkdirSync(join(folder, name, '..'), { recursive: true })
    writeFileSync(join(folder, name), content)
  }
}

/** A project whose development server is this code. */
const project = (code: string) =>
  write({ 'package.json': '{"scripts":{"dev":"node server.cjs"}}', 'server.cjs': code })

/**
 * `send` gets a channel and an event; only the event matters here.
 */
const events = () => send.mock.calls.map(([, event]) => event)
const isAlive = (pid: number) => {
  try {
    // Signal 0 reaches nobody: it only checks that the process exists, and throws when it is gone.
    return process.kill(pid, 0)
  } catch {
    return false
  }
}

/**
 * Port 0 lets the system choose a free port, so the printed line is the only place that names it.
 * It answers with status 500, and the first test still expects `ready`: any answer counts. `this`
 * is the server, which an arrow function would not give.
 */
const SERVE = `require('http').createServer((q, a) => { a.statusCode = 500; a.end() })
  .listen(0, '127.0.0.1', function () { console.log('Local: http://localhost:' + this.address().port + '/') })`

test("the project's server is told when it answers, and goes with its whole tree", async () => {
  vi.stubEnv('OPENAI_API_KEY', 'sk-secret')
  // The grandchild ignores SIGTERM, so `stop` has to signal the tree a second time. It prints only
  // after its handler is set, and the server waits for that line.
  project(`
    const deaf = require('child_process').spawn(process.execPath,
      ['-e', 'process.on("SIGTERM", () => {}); setInterval(() => {}, 9e3); console.log(1)'], { stdio: ['ignore', 'pipe', 'ignore'] })
    deaf.stdout.once('data', () => {
      require('fs').writeFileSync('seen.json', JSON.stringify(
        [deaf.pid, process.env.OPENAI_API_KEY ?? null, require('dns').getDefaultResultOrder()]))
      ${SERVE}
    })`)
  expect(await devStart(folder)).toEqual({ ok: true, script: 'dev' })
  const found = await waitForDevUrl(30_000)
  if (!found.ok) throw new Error(found.error)
  const { url } = found
  expect(devStatus()).toMatchObject({ running: true, state: 'ready', url, script: 'dev' })
  expect(devStatus().lines[0]).toBe('$ npm run dev')
  // The key was set for this process above; null shows that it was not handed down to the
  // project's server.
  const [pid, key, order] = JSON.parse(readFileSync(join(folder, 'seen.json'), 'utf8'))
  expect([key, order]).toEqual([null, 'ipv4first'])

  await devStop()
  await vi.waitFor(() => expect(isAlive(pid)).toBe(false), 10_000)
  // Exactly two events: the start itself sends none before the server has answered.
  expect(events().filter(({ kind }) => kind === 'dev')).toEqual([
    { kind: 'dev', state: 'ready', url, ws: folder },
    { kind: 'dev', state: 'stopped', url, ws: folder },
  ])
  expect(devStatus().state).toBe('idle')
})

test('a slow server is told as a failure, and shown when it comes', async () => {
  project(`setInterval(() => {}, 9e3); console.log('building')
    const timer = setInterval(() => { if (require('fs').existsSync('go')) { clearInterval(timer); ${SERVE} } }, 20)`)
  // Only timeouts are faked; the child runs in real time. `devStart` isn't held up by this: the
  // plan has no port to probe and there is no earlier server to wait for.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  await devStart(folder)
  await vi.advanceTimersByTimeAsync(20_000)
  vi.useRealTimers()
  // Running and failed at once: the time limit reports an error but leaves the process alive, so
  // the file written below can still bring it to `ready`.
  expect(devStatus()).toMatchObject({ running: true, state: 'error' })
  const error = expect.stringContaining('No server URL/port detected within 20s (npm run dev).')
  expect(events()).toContainEqual({ kind: 'dev', state: 'error', error, ws: folder })
  write({ go: '' })
  await vi.waitFor(() => expect(devStatus().state).toBe('ready'), 10_000)
})

test('a server that ends by itself leaves its last words', async () => {
  project(`console.error('Error: listen EADDRINUSE: address already in use :::5173'); process.exit(3)`)
  await devStart(folder)
  await vi.waitFor(() => expect(devStatus().state).toBe('error'), 10_000)
  // Even with no budget the error names the state and not the time, since `waitForDevUrl` checks
  // the state before the clock.
  expect(await waitForDevUrl(0)).toEqual({ ok: false, error: expect.stringContaining('dev server is error') })
  expect(devStatus().lines).toContain('Error: listen EADDRINUSE: address already in use :::5173')
  expect(devStatus().lines.at(-1)).toBe('[process exited with code 3]')
  // Nothing takes its place without a plan.
  expect(await devStart(join(folder, 'none'))).toMatchObject({ ok: false })
  // `devStart` returns the missing plan's error before it gets to `stop`, so the old record stays.
  expect(slots.dev?.workspace).toBe(folder)
})

test('a change under what is shown is told, also after a build has made the folder anew', async () => {
  write({ 'dist/index.html': '' })
  await staticStart(folder)
  const root = join(folder, 'dist')
  for (const name of ['a.css', 'b.css']) {
    // The watch is there a moment after the server, or the folder.
    const saving = setInterval(() => write({ [`dist/${name}`]: '' }), 600)
    const isTold = () => expect(events()).toContainEqual({ kind: 'watch', path: name, ws: root })
    // The saving must end before the folder is removed, or a late write would bring it back at
    // once.
    await vi.waitFor(isTold, 10_000).finally(() => clearInterval(saving))
    // The next round's first write makes the folder anew, so `b.css` is told only if the new
    // folder is watched too.
    rmSync(root, { recursive: true })
  }
})

test('nobody runs a project without a yes, and pages need none', async () => {
  project(`require('fs').writeFileSync('mark', '')`)
  const mayStart = vi.fn(async () => false)
  expect(await autoPreview(folder, { mayStart })).toMatchObject({
    ok: false,
    kind: 'dev',
    label: 'npm run dev',
  })
  expect([existsSync(join(folder, 'mark')), devStatus().state]).toEqual([false, 'idle'])

  // The page now goes before the script, so `mayStart` is not asked again and its count stays at
  // one.
  write({ 'web/public/index.html': 'page' })
  const shown = await autoPreview(folder, { mayStart })
  expect(shown).toMatchObject({ ok: true, kind: 'static', label: 'web/public/index.html', status: 200 })
  expect(staticStatus().root).toBe(join(folder, 'web/public'))
  expect(mayStart).toHaveBeenCalledOnce()
})

test.each([
  [['about.html', 'package.json'], 'about.html'],
  [['a/b/c/index.html'], 'a/b/c/index.html'],
  [['a/b/c/d/index.html', '.varova/index.html', 'node_modules/x/index.html'], null],
  [['node_modules/index.html', 'main.py', 'go.mod'], 'python main.py'],
])('of %j the preview shows %s', async (names, label) => {
  // The rows cover a page before a package.json, the deepest level searched, folders that are too
  // deep, hidden or skipped, and Python before Go.
  write(Object.fromEntries(names.map((name) => [name, ''])))
  expect((await findPreviewEntry(folder))?.label ?? null).toBe(label)
})

test('a workspace offers its servers, its pages and the newest files', async () => {
  expect(await detectTargets(folder)).toEqual([
    { kind: 'static', label: 'folder — built-in static server', dir: folder },
  ])
  write({ 'package.json': '{"scripts":{"dev":"vite"}}', 'go.mod': '', 'dist/index.html': '', 'a.rb': '' })
  for (let at = 0; at < 5; at++) {
    write({ [`assets/${at}.png`]: '' })
    // Times are in seconds and lie far ahead of the files just written, so the images rank by
    // their number and the newest three are 4, 3 and 2.
    utimesSync(join(folder, `assets/${at}.png`), 0, 2e9 + at)
  }
  symlinkSync(join(folder, 'assets/0.png'), join(folder, 'link.png'))
  expect((await detectTargets(folder)).map(({ kind, label }) => [kind, label])).toEqual([
    ['dev', 'npm run dev'],
    ['dev', 'go run .'],
    ['static', 'dist/'],
    ['artifact', '4.png — IMAGE'],
    ['artifact', '3.png — IMAGE'],
    ['artifact', '2.png — IMAGE'],
  ])
})

test('an address counts only when it answers', async () => {
  expect(await verifyPreviewUrl('nowhere')).toEqual({
    ok: false,
    status: null,
    error: 'invalid preview URL: nowhere',
  })
  // Nothing is expected to listen on port 1, so there is no reply and hence no status.
  expect(await verifyPreviewUrl('http://127.0.0.1:1/')).toMatchObject({ ok: false, status: null })
})
