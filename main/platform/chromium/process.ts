import { spawn } from 'node:child_process'
import type { Readable, Writable } from 'node:stream'
import { withTimeout } from '../../../shared/base/async.ts'
import { type Connection, connect } from './cdp.ts'

export interface Browser {
  connection: Connection
  /** The last it said, once the process has ended. */
  ended: Promise<string>
  /** Ends it in good order, so that the page's storage is written; by force if that takes too long. */
  end(): Promise<void>
  kill(): void
}

const QUIET = [
  '--no-first-run',
  '--no-default-browser-check',
  '--hide-crash-restore-bubble',
  '--disable-search-engine-choice-screen',
  '--disable-background-networking',
  '--disable-component-update',
  '--disable-default-apps',
  '--disable-extensions',
  '--disable-sync',
  // One page needs no spare process for the next one.
  '--disable-features=Translate,MediaRouter,SpareRendererForSitePerProcess',
  '--deny-permission-prompts',
  // The profile holds nothing worth a question for the password of the system's key ring.
  '--password-store=basic',
  '--use-mock-keychain',
]

/** Timers of a minimised window would otherwise tick once a second, and the page takes itself for hung. */
const AWAKE = [
  '--disable-background-timer-throttling',
  '--disable-renderer-backgrounding',
  '--disable-backgrounding-occluded-windows',
]

/** Driven over a pipe: a debugging port would let every local program into the page. */
export function startBrowser(executable: string, profile: string, args: string[]): Browser {
  const child = spawn(
    executable,
    [
      '--remote-debugging-pipe',
      `--user-data-dir=${profile}`,
      ...QUIET,
      ...AWAKE,
      ...(process.env.PLIMO_ENABLE_GPU === '1' ? [] : ['--disable-gpu']),
      // Root has no sandbox in the browser; it warns of that in a bar above the page unless it is a test.
      ...(process.getuid?.() === 0 ? ['--no-sandbox', '--test-type'] : []),
      ...args,
    ],
    // In a group of its own: Ctrl+C in a terminal ends the program, which then lets the page save what it has.
    { stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'], detached: process.platform !== 'win32' },
  )
  let said = ''
  child.stderr?.on('data', (chunk) => {
    said = (said + chunk).slice(-2000)
  })
  const ended = new Promise<string>((resolve) => {
    child.on('error', (error) => resolve(error.message))
    child.on('exit', () => resolve(said))
  })
  const connection = connect(child.stdio[3] as Writable, child.stdio[4] as Readable)
  const kill = () => void child.kill('SIGKILL')
  return {
    connection,
    ended,
    kill,
    async end() {
      connection.browser.tell('Browser.close')
      await withTimeout(ended, 3000, 'TIMEOUT').catch(kill)
      await ended
    },
  }
}
