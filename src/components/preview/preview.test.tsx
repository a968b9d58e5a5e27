import { act, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { PreviewTarget } from '../../../shared/workspace/preview.ts'
import { fakeBridge } from '../../../test/support/page/fakeBridge.ts'
import { useAppStore } from '../../store/appStore.ts'
import type { PreviewAutoTarget } from '../../store/state/workspace.ts'
import { BrowserDock } from './browser/BrowserDock.tsx'
import { PreviewPanel } from './PreviewPanel.tsx'
import { pickTarget, previewTargets } from './pickTarget.ts'
import { clampZoom, commandOf } from './state.ts'
import { createConsole } from './viewport/consoleRows.ts'

/** What the platform would define. Its page is what the test says. */
class Frame extends HTMLElement {
  src = ''
  /**
   * Lets a test tell one reload for many saved files from one reload for each.
   */
  reloads = 0
  async reload() {
    this.reloads += 1
  }
  address = async () => this.src
  bodyLength = async () => 0
  /**
   * Runs inside act, so what the listeners change is rendered before the next expectation.
   */
  tell(name: string, detail?: unknown) {
    act(() => void this.dispatchEvent(new CustomEvent(name, { detail })))
  }
}
// Defining the same element name twice throws, hence the check.
if (!customElements.get('preview-frame')) customElements.define('preview-frame', Frame)
const frame = () => document.querySelector('preview-frame') as Frame

const idle = { running: false, state: 'idle', lines: [] as string[], agentUrls: [], agentSources: [] }
let dev: object
let found: unknown

beforeEach(() => {
  // Has to come before a component is rendered, or its timers would be real ones that pass cannot
  // move.
  vi.useFakeTimers()
  dev = idle
  found = []
  fakeBridge.answer({
    previewStatus: () => ({ dev, static: { running: false }, ports: [] }),
    previewTargets: () => found,
    previewStaticStart: (dir) => ({ ok: true, url: 'http://127.0.0.1:1/', root: dir }),
    previewDevStart: () => ({ ok: true, script: 'dev' }),
  })
  useAppStore.setState({ workspace: '/w', previewOpen: true })
})
afterEach(() => vi.useRealTimers())

/**
 * The async variant also lets promises settle, which the answers of the bridge need.
 */
const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms))
async function open(): Promise<void> {
  render(<PreviewPanel />)
  // No time goes by, but the first answers get in.
  await pass(0)
}
const stateShown = () => screen.getByRole('status', { name: /^Preview status/ }).textContent

test('a server that answers is shown; one that fails tells why', async () => {
  await open()
  fireEvent.click(screen.getAllByText('Run dev server')[0] as HTMLElement)
  dev = { ...idle, running: true, state: 'starting', script: 'dev' }
  // Long enough for the panel to ask for the status again and find the new dev.
  await pass(5000)
  expect(stateShown()).toBe('LOADING')
  expect(screen.getByTitle('Dev server output').textContent).toBe('starting — npm run dev')

  const lines = Array.from({ length: 10 }, (_, index) => `line ${index}`)
  dev = { ...idle, state: 'error', lines }
  await pass(5000)
  expect(stateShown()).toBe('ERROR')
  fireEvent.click(screen.getByText('Dev server output'))
  expect(screen.getByText(/line 9/).textContent).toBe(lines.slice(-4).join('\n'))
  fireEvent.click(screen.getByTitle('Dev server output'))
  // The full log is the first match; the four lines in the card may match as well.
  expect(screen.getAllByText(/line 9/)[0]?.textContent).toBe(lines.join('\n'))

  const url = 'http://localhost:5173/'
  dev = { ...idle, running: true, state: 'ready', url, lines }
  act(() => fakeBridge.push('onPreviewEvent', { kind: 'dev', state: 'ready', url }))
  await pass(5000)
  expect(frame().src).toBe(url)
  expect(stateShown()).toBe('READY')
})

test('the page is loaded anew once for many saved files, and outlives a look at the other view', async () => {
  useAppStore.setState({ previewUrl: 'http://localhost:1/', previewWs: '/w', previewSource: 'user' })
  await open()
  // Kept to compare the element itself later on.
  const first = frame()
  // Five events come 50 ms apart. The 300 ms after them give the delayed reload time to happen,
  // and the count must still be 1.
  for (let file = 0; file < 5; file++) {
    act(() => fakeBridge.push('onPreviewEvent', { kind: 'watch', path: 'a.css', ws: '/w' }))
    await pass(50)
  }
  await pass(300)
  expect(first.reloads).toBe(1)
  fireEvent.click(screen.getByRole('tab', { name: 'Agent browser' }))
  fireEvent.click(screen.getByRole('tab', { name: 'Preview' }))
  // The same element, not merely the same address: a new one would have lost the state of its
  // page.
  expect(frame()).toBe(first)

  await pass(5000)
  screen.getByText('Page looks blank')
  // Neither of these two may bring up the message: the first is an aborted load, the second did
  // not happen in the main frame.
  first.tell('failed', { code: -3, text: 'ERR_ABORTED', mainFrame: true })
  first.tell('failed', { code: -102, text: 'ERR_CONNECTION_REFUSED', mainFrame: false })
  expect(screen.queryByText('This page could not be loaded')).toBe(null)
  first.tell('failed', { code: -102, text: 'ERR_CONNECTION_REFUSED', mainFrame: true })
  fireEvent.click(screen.getByText('Error details'))
  screen.getByText('ERR_CONNECTION_REFUSED')
  // A new load takes the message away again.
  first.tell('loading')
  expect(screen.queryByText('This page could not be loaded')).toBe(null)
})

const request = (more: Partial<PreviewAutoTarget>): PreviewAutoTarget => ({
  seq: 1,
  kind: 'static',
  ws: '/w',
  ...more,
})

test('what the agent has built comes forward, but its script runs only when the user starts it', async () => {
  found = [
    { kind: 'dev', label: 'npm run dev', dir: '/w' },
    { kind: 'file', label: 'index.html', dir: '/w/index.html' },
  ]
  await open()
  // Names another workspace, so neither the news nor a start may follow.
  act(() => useAppStore.setState({ previewAuto: request({ ws: '/other' }) }))
  await pass(0)
  expect(screen.queryByText('Built — preview ready')).toBe(null)
  expect(fakeBridge.calls('previewStaticStart')).toEqual([])

  act(() => useAppStore.setState({ previewAuto: request({ seq: 2, kind: 'dev' }) }))
  // After ten seconds the news of a script is still there, while that of the static page below is
  // gone after seven.
  await pass(10_000)
  screen.getByText('Built — preview ready')
  expect(fakeBridge.calls('previewDevStart')).toEqual([])
  fireEvent.click(screen.getByRole('button', { name: /^Start/ }))
  // The target has no runtime, so 'npm' is what gets sent.
  expect(fakeBridge.calls('previewDevStart')).toEqual([['/w', 'npm']])

  act(() => useAppStore.setState({ previewAuto: request({ seq: 3 }) }))
  await pass(0)
  // A static request prefers the 'file' target, so the path of index.html is served, and without a
  // click.
  expect(fakeBridge.calls('previewStaticStart')).toEqual([['/w/index.html']])
  expect(frame().src).toBe('http://127.0.0.1:1/')
  await pass(7000)
  expect(screen.queryByText('Built — preview ready')).toBe(null)
})

/**
 * The npm entry comes first on purpose of the cases below: it is also what pickTarget falls back
 * to.
 */
const TARGETS: PreviewTarget[] = [
  { kind: 'dev', label: 'npm run dev', dir: '/w' },
  { kind: 'dev', label: 'go run .', dir: '/w', runtime: 'go' },
  { kind: 'static', label: 'dist/', dir: '/w/dist' },
  { kind: 'artifact', label: 'a.pdf', dir: '/w/a.pdf' },
]

// The third case wants python, which no target has, and the last a file that is not listed. Both
// end at the first target.
test.each<[string, Partial<PreviewAutoTarget>]>([
  ['npm run dev', { kind: 'dev' }],
  ['go run .', { kind: 'dev', runtime: 'go' }],
  ['npm run dev', { kind: 'dev', runtime: 'python' }],
  ['dist/', { kind: 'static' }],
  ['a.pdf', { kind: 'artifact', dir: '/w/a.pdf' }],
  ['npm run dev', { kind: 'artifact', dir: '/w/b.pdf' }],
])('%s is picked for %o', (label, wanted) => {
  expect(pickTarget(request(wanted), TARGETS)?.label).toBe(label)
})

test('targets of a strange shape are left out', () => {
  expect(previewTargets('none')).toEqual([])
  expect(previewTargets([null, { kind: 'x', label: 'a' }, { kind: 'dev', label: '' }])).toEqual([])
  // Kind and label are good, so the target stays. The dir of 1 becomes an empty string and the
  // unlisted runtime is dropped.
  expect(previewTargets([{ kind: 'dev', label: 'a', dir: 1, runtime: 'npm' }])).toEqual([
    { kind: 'dev', label: 'a', dir: '' },
  ])
})

test('a zoom of any size fits, and a starting server is named by its command', () => {
  // 155 is held at 150 and 72.4 is rounded to 72, while 47.6 is raised to 50.
  expect([155, 47.6, 72.4].map(clampZoom)).toEqual([150, 50, 72])
  expect(commandOf({ ...idle, state: 'starting', script: 'python app.py' })).toBe('python app.py')
})

test('the console keeps 300 rows that say something', () => {
  const { add, useRows } = createConsole()
  add('log', '  ')
  for (const level of ['info', 2, 'warning', '3']) add(level, 'x'.repeat(600))
  // A level may come as a name or as a number, even one in a string: 2 and 'warning' both end as
  // 'warn', '3' as 'error'. The blank row has left no trace.
  expect(useRows.getState().map(({ level }) => level)).toEqual(['log', 'warn', 'warn', 'error'])
  expect(useRows.getState()[0]?.text).toHaveLength(500)
  for (let row = 0; row < 297; row++) add('log', 'x')
  // 4 rows and 297 more make 301, one over the limit, so the oldest is gone and the list begins
  // with id 2.
  expect([useRows.getState().length, useRows.getState()[0]?.id]).toEqual([300, 2])
})

test('the dock shows what the agent has open, and hears of this conversation at once', async () => {
  let state: object = { open: true, url: 'https://a.example/', title: '<b>A</b>' }
  fakeBridge.answer({
    browserState: () => state,
    // Not an array, so readTabs gives no tabs and the dock draws no tab bar.
    browserTabs: () => 'none',
    browserNetwork: () => ({ entries: [{ method: 'GET', status: '200', url: 'https://a.example/' }] }),
  })
  render(<BrowserDock />)
  await pass(0)
  screen.getByText('Running')
  // Found as literal text, so the tags in the title were not turned into elements.
  screen.getByText('<b>A</b>')
  fireEvent.click(screen.getByLabelText('Network log'))
  await pass(0)
  screen.getByText('GET')

  state = { open: false, lastShot: 'data:image/png;base64,AAAA' }
  const closed = { kind: 'closed', url: '', title: '' } as const
  // The answer has already changed, but an event of another session must not make the dock ask, so
  // 'Running' stays.
  act(() => fakeBridge.push('onBrowserEvent', { ...closed, sessionId: 'another' }))
  await pass(0)
  screen.getByText('Running')
  act(() => fakeBridge.push('onBrowserEvent', { ...closed, sessionId: 'default' }))
  // No time goes by, so the change comes from the event and not from the next poll.
  await pass(0)
  screen.getByText('Idle')
  // The closed browser still has a lastShot, which is drawn in place of the idle texts.
  screen.getByAltText('Live screenshot of the agent page')
})
