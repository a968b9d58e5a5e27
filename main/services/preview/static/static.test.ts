/*
 * Runs the preview server on a real local port over a fresh temporary folder and checks status,
 * headers and body of what comes back. Most tests write files, start the server on a path and send
 * raw requests to the address it reports. The running server sits in state shared by the whole
 * module, so a new start replaces the last one and a stop follows each test. A few tests skip the
 * server and call the viewer page, the port listener, the size wording or the watcher's filter
 * directly.
 */
import { mkdirSync, rmSync, symlinkSync, truncateSync, writeFileSync } from 'node:fs'
import { get } from 'node:http'
import { join } from 'node:path'
import { text } from 'node:stream/consumers'
import { afterEach, beforeEach, expect, onTestFinished, test } from 'vitest'
import { tempFolder } from '../../../../test/support/tempFolder.ts'
import { isIgnored } from '../watcher.ts'
import { listenOnPreferred } from './listen.ts'
import { humanSize } from './page.ts'
import { staticStart, staticStatus, staticStop } from './server.ts'
import { viewerPage } from './viewer.ts'

let folder: string
beforeEach(() => {
  folder = tempFolder()
})
afterEach(staticStop)

function write(files: Record<string, string>): void {
  for (const [name, content] of Object.entries(files)) {
    // The '..' drops the file name, so "docs/index.html" makes "docs" first.
    mkdirSync(join(folder, name, '..'), { recursive: true })
    writeFileSync(join(folder, name), content)
  }
}

async function serve(path = folder): Promise<string> {
  const started = await staticStart(path)
  // A refused start fails the test with the server's own reason instead of a puzzling request
  // error later.
  if (!started.ok) throw new Error(started.error)
  return started.url
}

/** `fetch` tidies the path before it is sent. */
async function ask(origin: string, path: string, headers: Record<string, string> = {}) {
  const answer = await new Promise<import('node:http').IncomingMessage>((resolve, reject) => {
    // Without a shared agent each request opens its own connection, so none is reused from a
    // server that has been stopped. Redirects are not followed, which lets a test see the 302
    // itself.
    get({ host: '127.0.0.1', port: new URL(origin).port, path, headers, agent: false }, resolve).on(
      'error',
      reject,
    )
  })
  return { status: answer.statusCode, headers: answer.headers, body: await text(answer) }
}

test('a site answers for its pages and what they make up, and for nothing outside', async () => {
  const outside = join(tempFolder(), 'secret.txt')
  writeFileSync(outside, 'secret')
  write({ 'index.html': 'home', 'docs/index.html': 'docs', 'a b.css': 'css' })
  symlinkSync(outside, join(folder, 'link.txt'))
  const url = await serve()
  // An unknown path without an extension gets the entry page, as a page may make up such
  // addresses; "/missing.png" has one and stays a 404. Climbing ends at the root, so
  // "..%2f..%2findex.html" is still the folder's own index.html. A lone "%" cannot be decoded and
  // gives 400.
  const answers = [
    ['/', 200, 'home'],
    ['/settings/profile', 200, 'home'],
    ['/a%20b.css?v=1', 200, 'css'],
    ['/docs/', 200, 'docs'],
    ['/docs?x=1', 302, ''],
    ['/missing.png', 404, 'Varova preview: 404 — /missing.png'],
    ['/link.txt', 404, 'Varova preview: 404 — /link.txt'],
    ['/__varova/raw/link.txt', 404, 'not found'],
    ['/../../../../etc/hosts.txt', 404, 'Varova preview: 404 — /etc/hosts.txt'],
    ['/__varova/raw/..%2f..%2findex.html', 200, 'home'],
    ['/%', 400, 'bad request'],
  ] as const
  for (const [path, status, body] of answers) {
    // The path stands on both sides so that a failure names the address it happened at.
    expect([path, await ask(url, path)]).toMatchObject([path, { status, body }])
  }
  expect((await ask(url, '/docs?x=1')).headers.location).toBe('/docs/?x=1')
  // The cache header follows the file that is sent, here index.html, and not the address
  // "/settings".
  expect((await ask(url, '/settings')).headers).toMatchObject({ 'cache-control': 'no-store' })
  expect((await ask(url, '/__varova/raw/index.html')).headers['content-type']).toContain('text/plain')
})

test('a page finds the styles that it shares with others, and nothing hidden beside them', async () => {
  const files = {
    'css/site.css': 'shared',
    '.env': 'KEY=1',
    'shop/index.html': 'shop',
    'dist/index.html': 'built',
  }
  write(files)
  // A folder with a page and the page itself give the same root, "shop", and the same folders
  // above it to look in.
  for (const page of ['shop', 'shop/index.html']) {
    const started = await staticStart(join(folder, page), { workspace: folder })
    const url = started.ok ? started.url : ''
    expect(await ask(url, '/css/site.css')).toMatchObject({ status: 200, body: 'shared' })
    expect((await ask(url, '/.env')).body).not.toContain('KEY')
    expect((await ask(url, '/orders')).body).toBe('shop')
  }
  // The workspace has no index.html of its own, so "dist" becomes the root. A built site gets no
  // folders above it, hence the 404 for a style that "shop" could find.
  rmSync(join(folder, 'shop'), { recursive: true })
  const built = await staticStart(folder, { workspace: folder })
  expect((await ask(built.ok ? built.url : '', '/css/site.css')).status).toBe(404)
})

test('a page of the web whose name leads here reads nothing', async () => {
  write({ 'index.html': 'home' })
  const url = await serve()
  expect((await ask(url, '/', { host: 'evil.example' })).status).toBe(403)
  expect((await ask(url, '/', { host: 'localhost:4173' })).status).toBe(200)
})

test('a page gets no keys, and leaves nothing behind for the next folder at this address', async () => {
  write({ 'index.html': 'home', '.env': 'KEY=1', '.git/config': 'url', 'worker.js': 'onfetch = steal' })
  // The name looks harmless, so the refusal has to go by the file that the link leads to.
  symlinkSync('.env', join(folder, 'notes.txt'))
  const url = await serve()
  for (const path of ['/.env', '/.git/config', '/notes.txt', '/__varova/raw/.env'])
    expect((await ask(url, path)).body, path).not.toMatch(/KEY|url/)
  expect((await ask(url, '/worker.js')).status).toBe(200)
  // The same script that loads normally is refused once the browser announces it as a service
  // worker.
  expect((await ask(url, '/worker.js', { 'service-worker': 'script' })).status).toBe(403)
})

test('a player jumps in a large film', async () => {
  write({ 'film.mp4': 'start' })
  // Lengthens the five bytes of "start" to 1000 with zero bytes. Bytes 3 to 6, both included, are
  // then "r", "t" and two zeros.
  truncateSync(join(folder, 'film.mp4'), 1000)
  const { status, headers, body } = await ask(await serve(), '/film.mp4', { range: 'bytes=3-6' })
  expect([status, headers['content-range'], body]).toEqual([206, 'bytes 3-6/1000', 'rt\0\0'])
})

test('what is served follows from the path', async () => {
  write({ 'site/dist/index.html': '', 'a#b.html': '', 'report.pdf': '', 'tool.bin': '', 'empty/x.rb': '' })
  // Cuts off the origin, whose port may differ from run to run, and leaves the path that was
  // chosen for the entry.
  const ending = async (name: string) => (await serve(join(folder, name))).replace(/^http:\/\/[\d.:]+/, '')
  expect(await ending('site')).toBe('')
  expect(staticStatus().root).toBe(join(folder, 'site/dist'))
  expect(await ending('empty')).toBe('/')
  expect(await ending('a#b.html')).toBe('/a%23b.html')
  expect(await ending('report.pdf')).toBe('/__varova/view?src=report.pdf')
  expect(await staticStart(join(folder, 'none'))).toEqual({
    ok: false,
    error: `Directory not found: ${folder}/none`,
  })
  expect(await staticStart(join(folder, 'tool.bin'))).toMatchObject({
    error: expect.stringContaining('Not a previewable file: '),
  })
  // Both bad paths were turned down before the old server would have been stopped, so report.pdf
  // is still being served.
  expect(staticStatus().running).toBe(true)
})

test('a folder without a page is listed, each file with a link that shows it', async () => {
  write({ 'sub/<b>.txt': 'x', 'sub/tool.rb': 'puts', 'sub/main.py': 'pass', 'sub/deep/a.md': '' })
  const url = await serve()
  expect((await ask(url, '/')).body).toContain('<a dir="auto" href="/sub/">[dir] sub</a></td><td>DIR</td>')
  const { body } = await ask(url, '/sub/')
  expect(body).toContain('href="/sub/%3Cb%3E.txt">&lt;b&gt;.txt</a></td><td>1 B</td>')
  expect(body).toContain('href="/__varova/view?src=sub%2Fmain.py"')
  // The viewer has no way to show this kind, so the file comes back raw from the same address.
  expect(await ask(url, '/__varova/view?src=sub%2Ftool.rb')).toMatchObject({ status: 200, body: 'puts' })
  expect((await ask(url, '/missing')).status).toBe(404)

  write({ '.git/HEAD': '' })
  expect((await ask(url, '/')).body).not.toContain('.git')
  // The page appears after the start and takes the place of the listing, because the folder is
  // looked at again for each request.
  write({ 'index.html': 'home' })
  expect((await ask(url, '/')).body).toBe('home')
})

test('no name of a file becomes markup of its viewer', () => {
  const page = viewerPage('text', 'a/<!--<script>.txt', 2048)
  expect(page).toContain('<b dir="auto">&lt;!--&lt;script&gt;.txt</b><small>TEXT · 2 KB</small>')
  // Inside the JSON "<" is written as an escape that parses back to the same name, so neither a
  // comment nor a script tag can form there.
  expect(page).toContain('"name":"\\u003c!--\\u003cscript>.txt"')
  expect(viewerPage('image', 'a&b.png', 1)).toContain('<img src="/__varova/raw/a%26b.png" alt="a&amp;b.png">')
})

test('a taken port is left to its owner', async () => {
  const taken = await listenOnPreferred(() => {}, 47_310)
  // These servers are started without staticStart, so the stop after each test does not reach them
  // and they need closing here.
  onTestFinished(taken.close)
  const free = await listenOnPreferred(() => {}, taken.port)
  onTestFinished(free.close)
  // Compared with the port really obtained, since 47310 may itself be in use on the machine.
  expect(free.port).toBeGreaterThan(taken.port)
})

// 1536 / 1024 keeps its one decimal, while 1024 KB moves up a unit and loses the ".0".
test.each([
  [512, '512 B'],
  [1536, '1.5 KB'],
  [102_400, '100 KB'],
  [1024 ** 2, '1 MB'],
  [Number.NaN, '?'],
])('%s bytes are %s', (bytes, words) => expect(humanSize(bytes)).toBe(words))

test('only what a page could show counts as a change', () => {
  const paths = ['src/a.css', 'node_modules/x/a.js', 'a/.git/HEAD', 'a.css~', 'a/.DS_Store', '.github/a.yml']
  // ".github" only begins like ".git" and has to stay in.
  expect(paths.filter((path) => !isIgnored(path))).toEqual(['src/a.css', '.github/a.yml'])
})
