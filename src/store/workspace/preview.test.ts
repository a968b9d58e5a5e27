/*
 * Checks which address the preview shows, how a failed start is worded, and when a finished run
 * may bring the preview forward. The tests plant a workspace and older preview values in the
 * store, let the fake bridge answer for the servers, and then call one action. What counts is the
 * state afterwards. Some cases call the wording and log helpers directly, without the store.
 */
import { expect, test, vi } from 'vitest'
import { fakeBridge } from '../../../test/support/page/fakeBridge.ts'
import { cleanDevLogLine, devPreviewErrorReason } from '../../lib/devLog.ts'
import { useAppStore } from '../appStore.ts'
import { runRecord } from '../run/record.ts'
import { previewErrorText } from './preview.ts'

const store = useAppStore.getState

test.each([
  ['localhost:3000', 'http://localhost:3000'],
  [' 127.0.0.1:8080/x ', 'http://127.0.0.1:8080/x'],
  ['HTTPS://Example.com', 'HTTPS://Example.com'],
  ['example.com', 'example.com'],
])('typed "%s" leads to %s', (typed, url) => {
  store().navigatePreview(typed)
  expect(store()).toMatchObject({ previewUrl: url, previewSource: 'user' })
})

test('an address typed into a fresh preview stays', async () => {
  fakeBridge.answer({ previewStatus: () => ({ dev: running, static: { running: false } }) })
  useAppStore.setState({ workspace: '/w' })
  store().navigatePreview('localhost:3000')
  await store().refreshPreviewStatus()
  expect(store().previewUrl).toBe('http://localhost:3000')
})

/**
 * A dev server at rest, with the fields a case cares about laid over it.
 */
const dev = (more: object) => ({
  running: false,
  state: 'idle',
  lines: [],
  agentUrls: [],
  agentSources: [],
  ...more,
})
const running = dev({ running: true, state: 'ready', url: 'http://dev' })
/**
 * The dev server itself has no address here, so the one in agentSources is the last that can be
 * chosen, and its folder decides.
 */
const agent = (cwd: string) => dev({ agentSources: [{ url: 'http://agent', cwd, id: '1', command: 'x' }] })

// Each row gives the older state, the dev server's status, the static server's address and the
// address expected. In the first row the preview does not belong to `/w` yet, so the running dev
// server has no precedence and the static one wins. Folders are compared in lower case with one
// slash at the end: `/w/app/` begins with `/w/`, `/w2/` does not.
test.each([
  ['the static server first', {}, running, 'http://static', 'http://static'],
  [
    'the running server replaces its own old address',
    { previewUrl: 'http://old', previewWs: '/w', previewSource: 'dev' },
    running,
    undefined,
    'http://dev',
  ],
  [
    'a typed address stays',
    { previewUrl: 'http://mine', previewWs: '/w', previewSource: 'user' },
    running,
    undefined,
    'http://mine',
  ],
  [
    'an address of another workspace goes',
    { previewUrl: 'http://old', previewWs: '/other' },
    dev({}),
    undefined,
    '',
  ],
  ["a server of the agent's in a folder below", {}, agent('/W/app/'), undefined, 'http://agent'],
  ['not one in a folder beside it', {}, agent('/w2'), undefined, ''],
] as const)('the preview shows %s', async (_, state, devStatus, url, shown) => {
  useAppStore.setState({ workspace: '/w', ...state })
  fakeBridge.answer({ previewStatus: () => ({ dev: devStatus, static: { running: !!url, url }, ports: [] }) })
  await store().refreshPreviewStatus()
  expect(store().previewUrl).toBe(shown)
})

test('a server that does not start says why', async () => {
  // Without a workspace it fails before the bridge is asked, which is why a single call is
  // expected further down.
  await store().startDevPreview()
  expect(store()).toMatchObject({ previewOpen: true, previewError: { reason: 'noWorkspace' } })
  useAppStore.setState({ workspace: '/w' })
  fakeBridge.answer({ previewDevStart: () => ({ ok: false, error: 'No package.json in this workspace' }) })
  await store().startDevPreview()
  // The reason says it all here. The message has no words of its own in the page and no code, so
  // the detail is empty.
  expect(store().previewError).toEqual({ reason: 'noPackage', detail: '' })
  expect(fakeBridge.calls('previewDevStart')).toEqual([['/w', 'npm']])
  // A rejected call takes the catch branch, unlike the answer with `ok: false` above, and must end
  // in the same kind of error state.
  fakeBridge.answer({ previewStaticStart: () => Promise.reject(new Error('status 503')) })
  await store().startStaticPreview()
  expect(store().previewError).toMatchObject({
    reason: 'startFailed',
    detail: expect.stringMatching(/ \(503\)$/),
  })
})

test('an error without words of its own gets the general ones and its code', () => {
  // No text is known for this message, so the general sentence is used, with the file name found
  // in it as the code in brackets.
  expect(previewErrorText('spawn "vite.js" gone', false)).toMatch(/^The dev server failed.*\(vite\.js\)$/)
  expect(previewErrorText({}, false)).toBe('')
})

// Colour codes go and runs of spaces shrink to one. A line of bare JSON and a value that is no
// string become empty, which lets refreshPreviewStatus filter them out, while a leading bracket as
// in `[vite]` does no harm.
test.each([
  ['\u001b[32m ready \u001b[0m  in 3 ms ', 'ready in 3 ms'],
  ['{"level":"info"}', ''],
  ['[vite] page reload', '[vite] page reload'],
  [7, ''],
])('the log line %j reads "%s"', (line, text) => {
  expect(cleanDevLogLine(line)).toBe(text)
})

test('a refusal that the page does not know is a failed start', () => {
  expect(devPreviewErrorReason('No dev/start/serve script')).toBe('noDevScript')
  expect(devPreviewErrorReason('EACCES')).toBe('startFailed')
})

test('opening the preview without a workspace says so', () => {
  vi.spyOn(store(), 'refreshPreviewStatus')
  // Toggling opens a closed preview through setPreviewOpen, which reports the lack of a workspace
  // but leaves the preview open to show it.
  store().togglePreview()
  expect(store()).toMatchObject({ previewOpen: true, previewError: { reason: 'noWorkspace' } })
})

// A dev target without a runtime would suit either hint; one with a runtime, such as `python`,
// needs the hint `dev`. A static folder counts when it is not the workspace itself.
test.each([
  ['dev', { kind: 'dev', dir: '/w' }, true],
  ['dev', { kind: 'file', dir: '/w/index.html' }, false],
  ['static', { kind: 'file', dir: '/w/index.html' }, true],
  ['static', { kind: 'static', dir: '/w/dist' }, true],
  ['static', { kind: 'static', dir: '/w' }, false], // nothing but the names of its files
  ['static', { kind: 'dev', dir: '/w', runtime: 'python' }, false],
] as const)(
  'a finished run with a hint "%s" and the target %j brings the preview: %s',
  async (kind, target, offered) => {
    fakeBridge.answer({ previewTargets: () => [{ label: 'a', ...target }] })
    useAppStore.setState({ workspace: '/w' })
    await store().offerPreview({ kind })
    expect(store().previewOpen).toBe(offered)
  },
)

test('who has gone elsewhere during a run is not taken to its page', async () => {
  fakeBridge.answer({ previewTargets: () => [{ kind: 'file', label: 'a', dir: '/w/index.html' }] })
  useAppStore.setState({ workspace: '/w', rail: 'git' })
  // Set by hand, as no run is started here: the run began in the workspace view, while the user
  // now looks at git.
  runRecord().begunAt = 'workspace'
  await store().offerPreview({ kind: 'static' })
  expect(store().previewOpen).toBe(false)
  store().openView('workspace')
  // The same offer as before, with nothing changed but the view, so the view alone accounts for
  // the different outcome.
  await store().offerPreview({ kind: 'static' })
  expect(store().previewOpen).toBe(true)
})
