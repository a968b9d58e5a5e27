/*
 * Drives the web tools `http_request`, `web_download` and `download_file` through a tool workspace
 * and checks their output, what the server saw and what is left on disk. Local servers give the
 * answers, while the refusals are tested with addresses that need no server. `tools.asked`
 * collects the questions put to the user, so an empty list shows that a refusal came before any
 * question. The tests of approval keys check that a kept rule reaches as far as the card said, and
 * no further.
 */
import { createHash } from 'node:crypto'
import { mkdirSync, readdirSync, symlinkSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { tempFolder } from '../../../test/support/tempFolder.ts'
import { toolWorkspace } from '../../../test/support/toolWorkspace.ts'
import { webServer } from '../../../test/support/webServer.ts'
import { allowableKeys, ruleKeysFor, ruleVerdict, scopeText } from '../../services/approvals/keys.ts'
import { getSettings, saveSettings } from '../../services/settings/store.ts'

/**
 * Needed wherever a test talks to its own server: that one listens on loopback, which the guard
 * refuses without full access.
 */
const full = { fullAccess: true }

test('a request answers with status, type and body', async () => {
  // The root answers with 8193 bytes, one more than the cap of 8192, so the note about the cut
  // must appear. Any other address answers 404 with a single byte.
  const { url, seen } = await webServer((request, response) => {
    response.writeHead(request.url === '/' ? 200 : 404, { 'content-type': 'text/x' })
    response.end('a'.repeat(request.url === '/' ? 8_193 : 1))
  })
  const tools = toolWorkspace({}, full)
  // The method is in lower case, `Host` is one that the caller may not set, and `x-a` is blank.
  // The server must see `PUT`, its own host and no `x-a`.
  const args = {
    url: `${url}/gone`,
    method: 'put',
    headers: { Accept: 'a/b', Host: 'x', 'x-a': ' ' },
    body: 'text',
  }
  expect(await tools.call('http_request', args)).toEqual({
    ok: false,
    output: expect.stringMatching(/^HTTP 404 Not Found\ncontent-type: text\/x\nNOTE: HTTP 404 .*\n\na\n$/),
  })
  expect(seen[0]).toMatchObject({
    method: 'PUT',
    body: 'text',
    headers: { accept: 'a/b', host: url.slice(7) },
  })
  expect(seen[0]?.headers['x-a']).toBeUndefined()
  // Without a method the body is not sent: the server sees an empty one.
  const long = await tools.call('http_request', { url, body: 'dropped' })
  expect([long.ok, seen[1]?.body]).toEqual([true, ''])
  expect(long.output).toMatch(/\n\na{8192}\n\n… \[body capped at 8192 bytes of the response\]$/)
})

test.each([
  [{ url: 'ftp://x.test' }, 'Only http/https URLs are supported.'],
  [
    { url: 'http://127.1:8080/' },
    'Blocked host (SSRF guard): 127.0.0.1. Loopback/link-local/private addresses require fullAccess mode.',
  ],
  [{ url: 'http://x.test', method: 'trace' }, 'Unsupported method: TRACE'],
  [{ url: 'http://x.test', method: 'M-SEARCH' }, 'Unsupported method: M-SEARCH'],
])('%j is refused without a question', async (args, output) => {
  const tools = toolWorkspace()
  expect(await tools.call('http_request', args)).toEqual({ ok: false, output })
  expect(tools.asked).toEqual([])
})

test('"always" covers the host of a request, whatever its address holds', async () => {
  const tools = toolWorkspace({}, { allow: false })
  // The first question yields the rule and the other three are judged by it. The quote in the
  // second address must not hide its host, so it is allowed. `b.test` is another host and `:8443`
  // another port, so both get `null`, which is no verdict.
  for (const url of [
    'https://a.test/?a=1&b=2',
    "https://a.test/it's",
    'https://b.test/',
    'https://a.test:8443/',
  ])
    await tools.call('http_request', { url, method: 'POST' })
  const [first, ...others] = tools.asked
  const allow = new Set(first && ruleKeysFor(first))
  expect([...allow]).toEqual(['cmd:post https://a.test'])
  expect(others.map((request) => ruleVerdict({ allow, deny: new Set() }, request))).toEqual([
    'allow',
    null,
    null,
  ])
})

// A web address shrinks to scheme, host and port, without path and query. A `file:` address has no
// host and keeps its path.
test.each([
  ["POST 'https://a.test/?a=1&b=2'", ['cmd:post https://a.test']],
  ["browser_tabs new 'http://127.0.0.1:5173/'", ['cmd:browser_tabs http://127.0.0.1:5173']],
  ["browser_navigate 'file:///a'", ['cmd:browser_navigate file:///a']],
])('the scope that the card of %s offers is the one that is kept', (command, keys) => {
  expect(allowableKeys(command)).toEqual(keys)
  // The text shown on the card goes through the same function again. Were the keys to differ, the
  // user would agree to one scope and get another.
  expect(allowableKeys(scopeText(command))).toEqual(keys)
})

test('a download stands whole, with its hash, or not at all', async () => {
  const { url } = await webServer((request, response) => {
    if (request.url === '/cut') {
      // Nine bytes are announced and three sent before the connection breaks, so the failure falls
      // in the middle of the body.
      response.writeHead(200, { 'content-length': '9' }).write('hel')
      setImmediate(() => response.destroy())
    } else response.writeHead(200, { 'content-type': 'text/plain; a=b' }).end('hello')
  })
  const tools = toolWorkspace({ 'd/a.txt': 'old' }, full)
  const dest = 'd/a.txt'
  const cut = await tools.call('web_download', { url: `${url}/cut`, dest })
  expect(cut.output).toMatch(/^Download failed mid-stream: .* \(timeout 60000ms\)\. Nothing was written\./)
  // `hello` has 5 bytes, one above the cap of 4. The cap must be the reason given, even with a
  // time limit of 1 ms asked for.
  const long = await tools.call('web_download', { url, dest, max_bytes: 4, timeout_ms: 1 })
  expect(long.output).toBe('Aborted mid-download: exceeded the 4-byte cap. Nothing was written.')
  // Both failures leave the old text in place and no partial file beside it.
  expect([tools.text(dest), readdirSync(tools.at('d'))]).toEqual(['old', ['a.txt']])

  const saved = await tools.call('web_download', { url, dest, accept: 'image/*, TEXT/*' })
  expect(saved.output.split('\n').slice(0, 3)).toEqual([
    `Downloaded 5 bytes → ${tools.at(dest)}`,
    'content-type: text/plain',
    `sha256: ${createHash('sha256').update('hello').digest('hex')}`,
  ])
  expect([tools.text(dest), tools.asked.at(-1)?.title]).toEqual(['hello', 'Overwrite downloaded file'])

  // This tool makes the missing folder `new` and repeats the content type with its parameters,
  // where `web_download` gives the bare type.
  const plain = await tools.call('download_file', { url, dest: 'new/b.txt' })
  expect(plain.output).toBe(
    `Downloaded 5 bytes → ${tools.at('new/b.txt')}\ncontent-type: text/plain; a=b\nverified: 5 byte(s) present on disk inside the workspace`,
  )
})

test('types that were not asked for, and programs, are not saved', async () => {
  const { url } = await webServer((request, response) => {
    // The root sends no type at all. The other type has mixed case and a parameter, and must still
    // be recognised as `application/x-sh`.
    response.writeHead(200, request.url === '/' ? {} : { 'content-type': 'Application/X-SH; a' }).end('x')
  })
  const tools = toolWorkspace({}, full)
  const save = async (path: string, args = {}) =>
    (await tools.call('web_download', { url: url + path, dest: 'x', ...args })).output
  expect(await save('/', { accept: 'image/*' })).toContain('got "(none)" but accept was "image/*". Nothing')
  expect(await save('/sh')).toContain('"application/x-sh" is an executable/script type. Nothing was written.')
  expect(readdirSync(tools.at('.'))).toEqual([])
  expect(await save('/sh', { allow_unsafe_content: true })).toMatch(/^Downloaded 1 bytes/)
})

test('a destination outside the workspace is refused without a question, behind a link too', async () => {
  const tools = toolWorkspace()
  // The link's target is relative to the workspace, so `d/a` looks like a path inside but lies in
  // the sibling folder `other`.
  mkdirSync(join(tools.at('.'), '../other'))
  symlinkSync('../other', tools.at('d'))
  const url = 'https://x.test/a'
  expect((await tools.call('web_download', { url, dest: 'd/a' })).output).toMatch(/^Destination refused: /)
  expect((await tools.call('download_file', { url, dest: '../a' })).output).toMatch(/^PathEscapesWorkspace: /)
  expect(tools.asked).toEqual([])
})

test("the user's list of hosts holds for requests", async () => {
  // Comes before `saveSettings`, so that the settings of this test land in a folder of their own.
  vi.stubEnv('VAVEDI_TEST_USERDATA', tempFolder())
  saveSettings({ ...getSettings(), agent: { allowModelFailover: false, networkAllowlist: ['a.test'] } })
  const tools = toolWorkspace({}, { fullAccess: true })
  // Full access opens private addresses, but it does not lift the user's own list.
  const { output } = await tools.call('http_request', { url: 'https://b.test' })
  expect([output.slice(0, 60), tools.asked]).toEqual([
    'Blocked by network allowlist: "b.test" is not on the allowed',
    [],
  ])
})
