import { spawn } from 'node:child_process'
import { existsSync, mkdirSync, readlinkSync, rmSync, writeFileSync } from 'node:fs'
import { hostname } from 'node:os'
import { join } from 'node:path'
import type { Readable, Writable } from 'node:stream'
import { withTimeout } from '../../../shared/async.ts'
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
  '--disable-features=Translate,MediaRouter',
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
  prepareProfile(profile)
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
    { stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'] },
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

/** Settings that no switch covers. The page has fields for keys, which the browser must not offer to remember. */
const PREFERENCES = {
  browser: { enable_spellchecking: false },
  credentials_enable_service: false,
  autofill: { profile_enabled: false, credit_card_enabled: false },
}

function prepareProfile(profile: string): void {
  const preferences = join(profile, 'Default', 'Preferences')
  if (!existsSync(preferences)) {
    mkdirSync(join(profile, 'Default'), { recursive: true, mode: 0o700 })
    writeFileSync(preferences, JSON.stringify(PREFERENCES))
  }
  releaseLock(join(profile, 'SingletonLock'))
}

/** After a crash under another host name the browser would ask whether another computer uses the profile. */
function releaseLock(lock: string): void {
  try {
    if (!readlinkSync(lock).startsWith(`${hostname()}-`)) rmSync(lock)
  } catch {
    // There is none, as always but after a crash.
  }
}
