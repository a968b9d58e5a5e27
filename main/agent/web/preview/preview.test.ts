/*
 * Runs the preview tools against temporary workspaces and real loopback servers, and compares
 * their answers, the panel events and the approvals asked for. toolWorkspace supplies the call
 * function and records what was asked and emitted, while webServer plays a server that is already
 * running. The dev and static servers are state shared by the whole module, so they are stopped
 * after each test. Two tests call pure helpers directly, with markup or log lines.
 */
import { mkdirSync, readdirSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, expect, test } from 'vitest'
import { toolWorkspace } from '../../../../test/support/toolWorkspace.ts'
import { webServer } from '../../../../test/support/webServer.ts'
import { devStatus, devStop } from '../../../services/preview/dev/server.ts'
import { staticStart, staticStatus, staticStop } from '../../../services/preview/static/server.ts'
import { causesIn } from './diagnose.ts'
import { loadsFromElsewhere } from './externalResources.ts'

// Both servers live in module state, not in a workspace. One left running would show up in the
// next test's status and break the checks for "idle" and "not running".
afterEach(async () => {
  staticStop()
  await devStop()
})

const textAt = async (url: string) => (await fetch(url)).text()

// The rows cover what a simple search would miss: line breaks between attributes, missing quotes,
// and addresses written with character entities. A plain link loads nothing by itself and data:
// addresses carry their own content, so both give false. The last two rows are odd input, a code
// point beyond Unicode and 20,000 unclosed tags, which must neither throw nor hang.
test.each([
  ['<script src="app.js"></script>', true],
  ["<script\nasync\nsrc='app.js'></script>", true],
  ['<script>const src = 1</script>', false],
  ['<link rel="stylesheet" href=//cdn/x.css>', true],
  ['<link rel="icon" href="data:,">', false],
  ['<img src="&#47;&#x2F;cdn/x.png">', true],
  ['<img src="data:image/png;base64,AAAA">', false],
  ['<a href="https://example.com">source</a>', false],
  ['<video poster="https&colon;&sol;&sol;cdn/x.png">', true],
  ['<iframe srcdoc="x"></iframe>', true],
  ['<style>@import url( "https://fonts.example/x.css" )</style>', true],
  ['&#99999999;', false],
  ['<script '.repeat(20_000), false],
])('a widget with %.60s loads from elsewhere: %s', (html, loads) => {
  expect(loadsFromElsewhere(html)).toBe(loads)
})

test('a widget is saved and shown, whatever folder is being served', async () => {
  const { ctx, call, asked, events, at } = toolWorkspace({ 'dist/index.html': 'built' })
  const html = '<!doctype html><html><body>chart</body></html>'
  // First a folder that doesn't hold the widget is being served, then the workspace that does. The
  // widget must be reachable in both cases.
  for (const served of [at('dist'), at('')]) {
    await staticStart(served)
    const { output } = await call('gen_ui', { title: 'Sales / Q3 Dashboard!', html })
    // The answer is the only place that names both the file and its address. If its wording
    // changes, both fall back to empty strings and the checks below fail.
    const [, path = '', url = ''] = /^Widget saved → (.*) and opened .* \((.*)\)\. Offer/.exec(output) ?? []
    expect(path.slice(ctx.workspace.length)).toMatch(
      /^\/\.varova\/widgets\/sales-q3-dashboard-[a-z0-9]{4}\.html$/,
    )
    expect(await textAt(url)).toBe(html)
    expect(events.at(-1)).toEqual({ type: 'preview_open', ws: ctx.workspace, url })
  }
  // One approval for each of the two widgets; being served already doesn't spare the question.
  expect(asked).toHaveLength(2)
  expect(asked[0]).toMatchObject({ kind: 'write', title: 'Save interactive widget' })
})

// 200,001 one-byte characters divided by 1024 are about 195.3, so the size and the cap both print
// as 195KB although the widget is over. The title "/ " has nothing left to make a file name of and
// counts as missing.
test.each([
  [{ title: '/ ', html: 'x' }, 'Missing required parameter: title'],
  [
    { title: 'a', html: 'x'.repeat(200_001) },
    'ERROR: widget too large (195KB; cap 195KB) — keep it small and focused.',
  ],
  [{ title: 'a', html: 'x</html>' }, 'ERROR: html must be a full document (include <html>…</html>).'],
])('a widget that is refused: %.40j', async (args, output) => {
  const { call, asked } = toolWorkspace()
  expect(await call('gen_ui', args)).toEqual({ ok: false, output })
  // Bad arguments are turned down before the user is bothered with a question.
  expect(asked).toEqual([])
})

test('a widget never leaves the workspace through a link', async () => {
  const { call, at } = toolWorkspace()
  mkdirSync(at('../elsewhere'))
  // The folder that widgets are saved to is itself a link leading out, so the path looks right as
  // text and only its real location gives it away.
  symlinkSync(at('../elsewhere'), at('.varova'))
  const { output } = await call('gen_ui', { title: 'a', html: 'x' })
  expect(output).toBe('ERROR: widget path escaped the workspace.')
  // The error alone would not prove that nothing had been written first.
  expect(readdirSync(at('../elsewhere'))).toEqual([])
})

test('without a word the preview opens on the page of the workspace', async () => {
  const { call, events, asked, at } = toolWorkspace({ 'site/index.html': 'welcome' })
  const { ok, output } = await call('preview_open', {})
  const [url = ''] = /http:\S+/.exec(output) ?? []
  expect(ok && output).toMatch(
    /^AUTO-PREVIEW is LIVE at http:\/\/127\.0\.0\.1:\d+ — a real loopback server answered HTTP 200\./,
  )
  expect(await textAt(url)).toBe('welcome')
  const previewHint = { kind: 'static', dir: at('site'), label: 'site/index.html' }
  expect(events).toEqual([{ type: 'preview_open', ws: at('.'), url, previewHint }])
  // Serving a folder of finished pages runs none of the project's code, so no approval is asked.
  expect(asked).toEqual([])
})

/**
 * Port 0 lets the system pick a free one, so runs don't collide. The address is printed because
 * the tool learns it from the server's output.
 */
const SERVER = `require('node:http').createServer((_, response) => response.end('hello'))
  .listen(0, '127.0.0.1', function () { console.log('ready on http://localhost:' + this.address().port + '/') })`
/**
 * No Node in use satisfies ^99.1.0, which gives the diagnosis below a sure first cause. The server
 * itself still runs, since npm run doesn't enforce engines by default.
 */
const PROJECT = JSON.stringify({ scripts: { dev: 'node server.cjs' }, engines: { node: '^99.1.0' } })

test("the project's own server starts only when the user agrees, and is shown once it answers", async () => {
  const files = { 'package.json': PROJECT, 'server.cjs': SERVER }
  // With allow set to false the user says no to everything. Both ways of starting a server must
  // report the refusal, and the idle state afterwards shows that nothing was started.
  const careful = toolWorkspace(files, { allow: false })
  expect(await careful.call('preview', { action: 'dev_start' })).toMatchObject({ refused: true })
  expect(await careful.call('preview_open', {})).toMatchObject({ refused: true })
  expect(devStatus().state).toBe('idle')

  const { call, asked, events, at } = toolWorkspace(files)
  const { output } = await call('preview', { action: 'dev_start' })
  const url = devStatus().url ?? ''
  expect(output).toBe(
    `Dev server (npm run dev) is up at ${url} — verified with a real HTTP 200 response; the Live Preview panel is now showing it.`,
  )
  expect(await textAt(url)).toBe('hello')
  const payload = { command: 'npm run dev', cwd: at('.') }
  // The user sees the exact command and its folder before it runs, and is asked once.
  expect(asked).toMatchObject([{ kind: 'command', title: 'Start dev server', payload }])
  const previewHint = { kind: 'dev', runtime: 'npm', label: 'npm run dev' }
  expect(events).toEqual([{ type: 'preview_open', ws: at('.'), url, previewHint }])
  expect((await call('preview', { action: 'status' })).output).toBe(
    `dev: ready → ${url}\nstatic: not running`,
  )

  // Asked while the server still runs, so that its address appears in the report. This has to stay
  // ahead of dev_stop.
  const diagnosis = (await call('diagnose_preview', {})).output
  expect(diagnosis).toContain(`\ndev server: ready → ${url} (script: dev)\nstatic server: not running\n`)
  expect(diagnosis).toContain(
    '\npackage.json: dev script "node server.cjs" · node_modules MISSING (run env_install)\n',
  )
  expect(diagnosis).toMatch(/\nROOT CAUSES \(ranked\):\n1\. NODE VERSION TOO OLD — .*\n {3}→ upgrade node/)
  expect((await call('preview', { action: 'dev_stop' })).output).toBe('Dev server stopped.')
})

test('what cannot start is refused before anybody is asked', async () => {
  const { call, asked } = toolWorkspace()
  expect((await call('preview', { action: 'dev_start' })).output).toBe(
    'Preview npm start failed: No package.json in this workspace — try a Python or static preview target.',
  )
  expect(asked).toEqual([])
})

// The script ends at once with code 3 and prints no address. The event therefore carries a hint
// but no url, and the answer quotes the last log line.
test('nothing is claimed of a server that ends without an address', async () => {
  const project = JSON.stringify({ scripts: { dev: 'echo gone && exit 3' } })
  const { call, events, at } = toolWorkspace({ 'package.json': project })
  const { ok, output } = await call('preview', { action: 'dev_start' })
  expect(ok).toBe(false)
  expect(output).toMatch(
    /^Dev server \(npm run dev\) started but announced no real URL: .*\nLast log line: \[process exited with code 3\]$/s,
  )
  expect(events).toEqual([
    { type: 'preview_open', ws: at('.'), previewHint: { kind: 'dev', runtime: 'npm' } },
  ])
})

// "way-out" lies inside the workspace by name but is a link to the folder beside it, so it passes
// a check of the text and fails the one on the real location. "../secrets" already fails on its
// text.
test.each([
  [{ url: 'localhost' }, /^Invalid URL: localhost\. Pass an absolute/],
  [{ url: 'file:///tmp/x.html' }, /^preview_open refuses "file:" URLs/],
  [
    { url: 'http://127.0.0.1:9/' },
    /^Nothing answered on http:\/\/127\.0\.0\.1:9\/ \(.+\)\. No preview was claimed ready/,
  ],
  [{ path: 'none.html' }, /^Nothing to preview at ".*none\.html" — no such file or folder\./],
  [{ path: 'a.bin' }, /^Could not start a preview for ".*a\.bin": Not a previewable file/],
  [{ path: '../secrets' }, /^Path ".*secrets" is outside the workspace/],
  [{ path: 'way-out' }, /^Path ".*way-out" is outside the workspace/],
])('the preview does not open on %j', async (args, output) => {
  const { call, at } = toolWorkspace({ 'a.bin': '' })
  mkdirSync(at('../secrets'))
  writeFileSync(join(at('../secrets'), 'index.html'), 'key')
  symlinkSync(at('../secrets'), at('way-out'))
  expect(await call('preview_open', args)).toEqual({ ok: false, output: expect.stringMatching(output) })
  // The same holds for a folder that is to be served.
  if (output.source.includes('outside'))
    expect(await call('preview', { action: 'static', dir: Object.values(args)[0] })).toMatchObject({
      ok: false,
    })
  // Whatever the reason for refusing, no static server may remain.
  expect(staticStatus().running).toBe(false)
})

// An answer of 500 still shows that something is listening, so the page opens. The event has the
// normalised address with its closing slash, while the text repeats what was passed in.
test('the preview opens on an address that answers, and on one elsewhere unasked', async () => {
  const { url } = await webServer((_, response) => response.writeHead(500).end())
  const { call, events } = toolWorkspace()
  expect((await call('preview_open', { url })).output).toContain(`showing URL ${url} (verified HTTP 500). `)
  const far = 'https://example.com/'
  expect((await call('preview_open', { url: far })).output).toContain(
    `URL ${far} (external URL — reachability not verified from the app)`,
  )
  expect(events).toMatchObject([{ url: `${url}/` }, { url: far }])
})

test('the log of a server says what is wrong', () => {
  const line = 'Error: listen EADDRINUSE: address already in use :::5173'
  // The Node version is passed in, so the result doesn't depend on the one running the tests. Only
  // the matching line is given as evidence, not "starting".
  expect(causesIn(['starting', line], 'v20.0.0')).toEqual([
    {
      cause: 'PORT CONFLICT — the dev server port is taken by another process.',
      action: expect.stringMatching(/^port_probe to identify the owner/),
      evidence: [line],
    },
  ])
})
