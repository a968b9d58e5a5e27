/*
 * Compares the program's start with that of a browser showing an empty page, once launched plainly
 * and once through startBrowser, then times the bridge and reads the memory of an idle program.
 * Each start is measured from a clock reading in this process to the first paint that the page
 * itself reports. The starts share one display, whose environment is set before any browser is
 * launched, and each gets a profile or home of its own.
 */
import { execFileSync, spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Readable, Writable } from 'node:stream'
import { setTimeout as sleep } from 'node:timers/promises'
import { type Connection, connect } from '../../main/platform/chromium/cdp.ts'
import { findBrowser } from '../../main/platform/chromium/find.js'
import { startBrowser } from '../../main/platform/chromium/process.ts'
import { createDesktopPlatform } from '../../main/platform/desktop.ts'
import { openDisplay, openProgram } from '../support/browser/index.ts'

const RUNS = 3
const CALLS = 2000
const EMPTY_PAGE = '--app=data:text/html,hello'
/**
 * Gives the first paint as a time of day in milliseconds, which can be compared with Date.now() in
 * another process. It looks again every 10 ms until the entry exists, and a late look still finds
 * the original time.
 */
const PAINTED = `new Promise((resolve) => {
  const look = () => {
    const paint = performance.getEntriesByName('first-paint')[0]
    if (paint) resolve(String(performance.timeOrigin + paint.startTime))
    else setTimeout(look, 10)
  }
  look()
})`

/** What the window costs: its start, its bridge and its idle process. */
export default async function window() {
  const folder = mkdtempSync(join(tmpdir(), 'bench-window-'))
  const display = await openDisplay()
  // The browsers and the program are child processes and take the display from this environment.
  Object.assign(process.env, display.env)
  try {
    const bare: number[] = []
    const tuned: number[] = []
    const program: number[] = []
    for (let run = 0; run < RUNS; run++) {
      // The run's number in the path gives each start a fresh profile, so no run profits from what
      // an earlier one stored.
      bare.push(await emptyPage(() => asItComes(join(folder, `bare${run}`))))
      tuned.push(await emptyPage(() => withOurSwitches(join(folder, `tuned${run}`))))
      program.push(await wholeProgram(join(folder, `program${run}`)))
    }
    // Other work on the machine can only delay a start, so the shortest one is nearest to the real
    // cost.
    const ours = Math.min(...program)
    // With a best of 1300 ms for the program and 1000 ms for the browser, the ratio reads 1.30.
    const beside = (times: number[]) =>
      `${ms(Math.min(...times))}; ${(ours / Math.min(...times)).toFixed(2)} of at most 1.30`
    const bridge = await bridgeTimes(join(folder, 'bridge'))
    return [
      {
        what: `start to first paint, best of ${RUNS}`,
        figure: ms(ours),
        against: `bare browser, empty page: ${beside(bare)}`,
      },
      { what: 'the same', figure: ms(ours), against: `that browser with our switches: ${beside(tuned)}` },
      { what: `${CALLS} requests over the bridge`, figure: ms(bridge.requests), against: 'at most 150 ms' },
      { what: `${CALLS} pushes of 500 characters`, figure: ms(bridge.pushes), against: 'at most 300 ms' },
      { what: 'memory of the idle main process', figure: await idleMemory(), against: 'at most 120 MB' },
    ]
  } finally {
    await display.end()
    // Browser processes may still be letting go of their profiles, so a removal that fails because
    // of that is tried again.
    rmSync(folder, { recursive: true, force: true, maxRetries: 10 })
  }
}

const ms = (value: number): string => `${Math.round(value)} ms`

/**
 * What both launches have in common, so that emptyPage can time either in the same way.
 */
interface BareBrowser {
  connection: Connection
  end(): Promise<unknown>
}

function asItComes(profile: string): BareBrowser {
  // Chromium refuses to start as root with its sandbox on. Windows has no getuid, hence the
  // optional call.
  const asRoot = process.getuid?.() === 0 ? ['--no-sandbox'] : []
  const browser = spawn(
    findBrowser() ?? '',
    ['--remote-debugging-pipe', `--user-data-dir=${profile}`, '--no-first-run', ...asRoot, EMPTY_PAGE],
    { stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'] },
  )
  // With a debugging pipe the browser reads commands from descriptor 3 and writes its answers to
  // descriptor 4, so this end writes to the first and reads from the second.
  const connection = connect(browser.stdio[3] as Writable, browser.stdio[4] as Readable)
  return {
    connection,
    end() {
      // The command gets no awaited answer; the exit of the process is what tells that the browser
      // is gone.
      connection.browser.tell('Browser.close')
      return once(browser, 'exit')
    },
  }
}

/** Our switches make the empty page faster too: the stricter comparison. */
const withOurSwitches = (profile: string): BareBrowser =>
  startBrowser(findBrowser() ?? '', profile, [EMPTY_PAGE])

async function emptyPage(open: () => BareBrowser): Promise<number> {
  // Read before the launch, so that starting the process is part of the figure.
  const started = Date.now()
  const { connection, end } = open()
  const { browser: root, session } = connection
  // The listener comes before the request to attach, or a page that is reported at once would be
  // missed. Later targets change nothing, since a promise resolves once.
  const page = new Promise<string>((resolve) =>
    root.on('Target.attachedToTarget', ({ sessionId }) => resolve(sessionId)),
  )
  root.tell('Target.setAutoAttach', { autoAttach: true, waitForDebuggerOnStart: false, flatten: true })
  const asked = { expression: PAINTED, awaitPromise: true, returnByValue: true }
  // Asked too early, the answer is lost with the empty document that comes first.
  await sleep(3000)
  const { result } = await session(await page).send('Runtime.evaluate', asked)
  await end()
  // The three seconds of waiting don't count: a start at 1000 with a paint at 1400 gives 400,
  // whenever the page is asked.
  return Number(result.value) - started
}

/**
 * The time from the start of the program to its first paint. Asked in its screenshot mode, so that nothing stands between
 * the program and its browser.
 */
export async function wholeProgram(home: string): Promise<number> {
  const answer = join(home, 'painted')
  const started = Date.now()
  const program = spawn(process.execPath, ['bin/desktop.js'], {
    stdio: 'ignore',
    env: {
      ...process.env,
      HOME: home,
      XDG_CONFIG_HOME: home,
      PLIMO_SHOT: join(home, 'shot.png'),
      PLIMO_SHOT_JS: PAINTED,
      PLIMO_SHOT_RESULT: answer,
    },
  })
  await once(program, 'exit')
  // The result file decides, not the exit code: without it there is no time to read.
  if (!existsSync(answer)) throw new Error('The program did not paint.')
  return Number(readFileSync(answer, 'utf8')) - started
}

/**
 * Sets up a small platform in this process with one page and two handlers, then lets the page time
 * both directions, so the figures include the way there and back as the page sees it.
 */
async function bridgeTimes(userData: string): Promise<{ requests: number; pushes: number }> {
  const desktop = createDesktopPlatform(() => {})
  desktop.setUserData(userData)
  desktop.serve(() => ({ status: 200, headers: { 'content-type': 'text/html' }, body: '<p>hello' }))
  desktop.handle('plm:echo', (_sender, value) => value)
  // One request sets off all the pushes, so the page pays for a single call and then only listens.
  desktop.handle('plm:push', () => {
    for (let i = 0; i < CALLS; i++) desktop.send('plm:text', 'x'.repeat(500))
  })
  const bridge = {
    requests: { echo: 'plm:echo', push: 'plm:push' },
    quiet: {},
    pushes: { onText: 'plm:text' },
    quietPushes: {},
  }
  const size = { width: 800, height: 600, minWidth: 800, minHeight: 600, background: '#000' }
  const silent = () => {}
  // The window is created inside the promise because its loaded callback is what resolves it; load
  // is called afterwards.
  const loaded = new Promise<void>((resolve) =>
    desktop.createWindow(
      { ...size, bridge, accelerators: {} },
      {
        loaded: () => resolve(),
        closeAsked: () => true,
        closed: silent,
        pageLeft: silent,
        boundsChanged: silent,
        firstPaint: silent,
        loadFailed: silent,
        pageGone: silent,
        answers: silent,
        console: silent,
        bridgeFailed: silent,
        menu: silent,
      },
    ),
  )
  const window = desktop.window()
  window?.load('varova://bundle/')
  await loaded
  // An untimed round of requests goes first, so that first-use costs stay out of the figures. The
  // requests all run at once. For the pushes, the remainder is 0 at the 2000th one, which ends the
  // listening and the wait.
  const times = await window?.evaluate(`(async () => {
    const timed = async (work) => {
      const start = performance.now()
      await work()
      return performance.now() - start
    }
    const requests = () => Promise.all(Array.from({ length: ${CALLS} }, (_, i) => varova.echo(i)))
    let heard = 0
    const pushes = () => new Promise((resolve) => {
      const end = varova.onText(() => ++heard % ${CALLS} || resolve(end()))
      varova.push()
    })
    await requests()
    return { requests: await timed(requests), pushes: await timed(pushes) }
  })()`)
  window?.destroy()
  await sleep(1000)
  return times as { requests: number; pushes: number }
}

async function idleMemory(): Promise<string> {
  const program = await openProgram()
  // Gives the work of starting up time to settle before the memory is read.
  await sleep(3000)
  // The equals sign makes ps leave out its heading, so the output is a bare number of kilobytes:
  // 102400 becomes 100 MB.
  const kilobytes = Number(
    execFileSync('ps', ['-o', 'rss=', '-p', String(program.process.pid)], { encoding: 'utf8' }),
  )
  await program.end()
  return `${Math.round(kilobytes / 1024)} MB`
}
