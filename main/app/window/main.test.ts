/*
 * Drives the window through the events a desktop would send and checks what it loads, shows and
 * tells the user. The setup hands `createWindow` a platform that records calls, catches the event
 * handlers it passes in, and then loads the page once. The tests fire those handlers by hand and
 * move fake time forward, so no real window or waiting is involved.
 */
import { existsSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, type Mock, test, vi } from 'vitest'
import type { MainWindow, Platform, WindowEvents } from '../../platform/types.ts'
import { pageAddress } from './address.ts'

const PLAIN = 'varova://bundle/index.html'
const WITHOUT_EFFECTS = `${PLAIN}?fx=off`

let root: string
let loads: string[]
let boxes: string[]
/**
 * The handlers `createWindow` gave to the platform, caught when the window is made.
 */
let events: WindowEvents
let quit: Mock<() => void>
let show: Mock<() => void>

/** Opens the window on a desktop that only keeps notes. */
beforeEach(async () => {
  // Has to come before the window opens, because the first paint timer starts there.
  vi.useFakeTimers()
  vi.spyOn(process.stdout, 'write').mockReturnValue(true)
  root = mkdtempSync(join(tmpdir(), 'window-'))
  mkdirSync(join(root, 'dist/page'), { recursive: true })
  // Without an index page `createWindow` refuses to start. An empty one will do, as nothing here
  // renders it.
  writeFileSync(join(root, 'dist/page/index.html'), '')
  loads = []
  boxes = []
  quit = vi.fn()
  show = vi.fn()
  // Fresh modules: the program counts the deaths of its page for as long as it runs.
  const { setPlatform } = await import('../../platform/index.ts')
  const { createHeadlessPlatform } = await import('../../platform/headless.ts')
  const headless = createHeadlessPlatform()
  const window = {
    load: (url) => loads.push(url),
    url: () => PLAIN,
    show,
  } as Partial<MainWindow> as MainWindow
  const desktop: Platform = {
    ...headless,
    paths: { ...headless.paths, userData: () => root, resources: () => join(root, 'resources') },
    createWindow(_options, given) {
      events = given
      return window
    },
    window: () => window,
    errorBox: async (title) => void boxes.push(title),
    quit,
  }
  setPlatform(desktop)
  const { createWindow, loadPage } = await import('./main.ts')
  await createWindow(
    () => {},
    () => {},
  )
  // Every test therefore begins with one entry in `loads`.
  loadPage()
})
afterEach(() => rmSync(root, { recursive: true }))

const FAILURE = { code: -6, description: 'ERR_FILE_NOT_FOUND', url: PLAIN }

test('a page that fails to load is tried three more times, ever later; then the user is told', () => {
  for (const wait of [600, 1200, 1800]) {
    events.loadFailed(FAILURE)
    const before = loads.length
    // One millisecond short of the wait nothing may happen yet; the next one brings the load.
    vi.advanceTimersByTime(wait - 1)
    expect(loads).toHaveLength(before)
    vi.advanceTimersByTime(1)
    expect(loads).toHaveLength(before + 1)
  }
  expect(boxes).toEqual([])
  // The fourth failure finds the three retries used up, so a box appears in place of another
  // timer.
  events.loadFailed(FAILURE)
  expect(boxes).toEqual(['Varova — failed to load the interface'])
})

test('a page that dies comes back twice, from then on without effects', () => {
  // A clean exit neither reloads the page nor uses up a revival.
  events.pageGone('clean-exit', 0)
  expect(loads).toEqual([PLAIN])
  events.pageGone('crashed', 5)
  events.pageGone('crashed', 5)
  expect(loads).toEqual([PLAIN, WITHOUT_EFFECTS, WITHOUT_EFFECTS])
  // The marker file is what keeps the effects off in later runs.
  expect(existsSync(join(root, 'varova-fx-off'))).toBe(true)
  // The third death finds both revivals spent: no load is added, and the user is told.
  events.pageGone('killed', 9)
  expect(loads).toHaveLength(3)
  expect(boxes).toEqual(['Varova — the interface restarted'])
})

test('a page that never paints is shown after twenty seconds', () => {
  vi.advanceTimersByTime(19_999)
  expect(show).not.toHaveBeenCalled()
  vi.advanceTimersByTime(1)
  expect(show).toHaveBeenCalledOnce()
})

test('the program ends with its window', () => {
  events.closed()
  expect(quit).toHaveBeenCalledOnce()
  // Well past the twenty seconds: closing must have cleared the timer that would show the window.
  vi.advanceTimersByTime(60_000)
  expect(show).not.toHaveBeenCalled()
})

test.each([
  [{}, false, PLAIN],
  [{ tourScreen: 'ws-files' }, true, `${PLAIN}?screen=ws-files&fx=off`],
  [{ devUrl: 'http://localhost:5173/?a=1', tourScreen: 'home' }, true, 'http://localhost:5173/?a=1&fx=off'],
])('%o, effects off %s: %s', (switches, effectsOff, url) => {
  // With a development address the tour screen is left out, and a query already there is continued
  // with `&`.
  expect(pageAddress({ smoke: false, ...switches }, effectsOff)).toBe(url)
})
