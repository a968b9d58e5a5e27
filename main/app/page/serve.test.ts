/*
 * Serves a small page from a temporary folder and checks the answers to its addresses, the
 * pictures of the workspace and the script rules of the policy. The platform is replaced by a
 * headless one that keeps the handler given to it, and the tests call this handler as the desktop
 * would.
 */
import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createHeadlessPlatform } from '../../platform/headless.ts'
import { type PageHandler, setPlatform } from '../../platform/index.ts'
import { setConfineRoot } from '../../services/files/roots.ts'
import { rendererPolicy, rendererScriptSrc } from './csp.ts'
import { serveRenderer } from './serve.ts'

let folder: string
let serve: PageHandler

beforeEach(() => {
  // Keeps log lines out of the test output; `true` is what a write returns when the stream can
  // take more.
  vi.spyOn(process.stdout, 'write').mockReturnValue(true)
  folder = mkdtempSync(join(tmpdir(), 'page-'))
  mkdirSync(join(folder, 'assets'))
  writeFileSync(join(folder, 'index.html'), '<p>page</p>')
  writeFileSync(join(folder, 'assets/main.css'), 'p{}')
  // Must come before `serveRenderer`, which hands over its handler at once.
  setPlatform({ ...createHeadlessPlatform(), serve: (handler) => (serve = handler) })
  serveRenderer(folder)
})
afterEach(() => {
  setPlatform(createHeadlessPlatform())
  rmSync(folder, { recursive: true })
})

const HTML = 'text/html; charset=utf-8'

// An unknown path and a folder both get the page itself. `%2f` survives the parsing of the
// address, so `..%2f..%2fetc/passwd` becomes a way out only when decoded, and must then give 403.
// `%zz` cannot be decoded and ends as 500.
test.each([
  ['varova://bundle', 200, HTML, '<p>page</p>'],
  ['varova://bundle/', 200, HTML, '<p>page</p>'],
  ['varova://bundle/nothing.js', 200, HTML, '<p>page</p>'],
  ['varova://bundle/assets', 200, HTML, '<p>page</p>'],
  ['varova://bundle/assets/main.css?v=1', 200, 'text/css; charset=utf-8', 'p{}'],
  ['varova://bundle/..%2f..%2fetc/passwd', 403, undefined, 'forbidden'],
  ['varova://other/', 404, undefined, 'not found'],
  ['varova://bundle/%zz', 500, undefined, 'internal error'],
])('%s: %i', async (url, status, type, body) => {
  const answer = await serve(url)
  expect([answer.status, answer.headers['content-type'], String(answer.body)]).toEqual([status, type, body])
  expect(answer.headers['content-security-policy']).toBe(type === HTML ? rendererPolicy(folder) : undefined)
})

test('pictures of the workspace are shown, nothing else from the disk', async () => {
  const workspace = join(folder, 'ws')
  mkdirSync(workspace)
  setConfineRoot(workspace)
  // The space tests the encoding of the path, the capital ending the lookup of the type.
  for (const file of ['ws/a b.PNG', 'ws/notes.txt', 'secret.png']) writeFileSync(join(folder, file), 'x')
  // The link lies in the workspace but its target does not, and the target decides.
  symlinkSync(join(folder, 'secret.png'), join(workspace, 'link.png'))

  const show = (path: string) =>
    serve(`varova://bundle/local-image?path=${encodeURIComponent(join(folder, path))}`)
  expect(await show('ws/a b.PNG')).toMatchObject({ status: 200, headers: { 'content-type': 'image/png' } })
  for (const path of ['ws/notes.txt', 'ws/link.png', 'secret.png', 'ws/missing.png'])
    expect(await show(path)).toMatchObject({ status: 404 })
  // The root outlives this test, so it is taken back for those that follow.
  setConfineRoot(null)
})

test('inline scripts run by the hashes of the build, else by those of the page, else not at all', () => {
  expect(rendererScriptSrc(folder)).toBe("script-src 'self' varova:")
  writeFileSync(
    join(folder, 'index.html'),
    `<meta http-equiv='content-security-policy' content="script-src 'self' 'sha256-a=' 'sha256-b='">`,
  )
  expect(rendererScriptSrc(folder)).toBe(
    "script-src 'self' varova: 'sha256-a=' 'sha256-b=' blob: 'wasm-unsafe-eval'",
  )
  // The file of the build now wins over the hashes in the page. `md5-x` is dropped for its prefix,
  // which leaves `sha256-c=` alone.
  writeFileSync(join(folder, 'csp-hashes.json'), '{"bootHash":"md5-x","entryHash":"sha256-c="}')
  expect(rendererScriptSrc(folder)).toBe("script-src 'self' varova: 'sha256-c=' blob: 'wasm-unsafe-eval'")
})
