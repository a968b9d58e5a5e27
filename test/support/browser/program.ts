import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, mkdirSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs'
import { connect as connectSocket, type Socket } from 'node:net'
import { tmpdir } from 'node:os'
import { delimiter, join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { fileURLToPath } from 'node:url'
import { connect } from '../../../main/platform/chromium/cdp.ts'
import { findBrowser } from '../../../main/platform/chromium/find.js'
import { messageOf } from '../../../shared/base/messageOf.ts'
import { type Display, endProcess, openDisplay } from './display.ts'
import { type TestPage, testPage } from './page.ts'
import { removeProfile } from './removeProfile.ts'

const ROOT = fileURLToPath(new URL('../../..', import.meta.url))
/** Programs in place of the desktop's own, which would wait for a user. */
const DESKTOP = fileURLToPath(new URL('desktop', import.meta.url))

/** The built program with a screen, a home and settings of its own. */
export interface Program {
  page: TestPage
  process: ChildProcess
  display: Display
  home: string
  userData: string
  /** What it has written to its standard output and error so far. */
  said(): string
  /** What the dialogs of the desktop answer from now on, such as the path of a folder. They are cancelled without. */
  answerDialogs(text: string): void
  /** The addresses that went to the user's own browser. */
  opened(): string[]
  /** A further launch beside the first, in the same home. */
  launch(env?: Record<string, string>): ChildProcess
  /** Ends it as closing the session would, and removes its home. */
  end(): Promise<void>
}

interface Start {
  env?: Record<string, string>
  /** A home that the test looks after itself, so that it can start the program there once more. */
  home?: string
  /** A screen that the test looks after itself, with more of a desktop on it. */
  display?: Display
  /** Where the program lies, if not here. */
  folder?: string
}

/** Starts `bin/desktop.js` and waits until its page has come up. */
export async function openProgram({
  env = {},
  home: given,
  display: shared,
  folder = ROOT,
}: Start = {}): Promise<Program> {
  const display = shared ?? (await openDisplay())
  const home = given ?? mkdtempSync(join(tmpdir(), 'vavedi-'))
  const socket = join(home, 'tap.sock')
  mkdirSync(join(home, '.config'), { recursive: true })

  const launch = (more: Record<string, string> = {}) =>
    spawn(process.execPath, ['bin/desktop.js'], {
      cwd: folder,
      stdio: ['ignore', 'pipe', 'pipe'],
      env: {
        ...process.env,
        ...display.env,
        PATH: DESKTOP + delimiter + process.env.PATH,
        XDG_CURRENT_DESKTOP: '',
        HOME: home,
        USERPROFILE: home,
        APPDATA: join(home, '.config'),
        XDG_CONFIG_HOME: join(home, '.config'),
        VAROVA_HOME: join(home, '.varova'),
        VAROVA_BROWSER: fileURLToPath(new URL('tap.js', import.meta.url)),
        TAP_BROWSER: findBrowser() ?? '',
        TAP_SOCKET: socket,
        ...env,
        ...more,
      },
    })

  const program = launch()
  let said = ''
  for (const stream of [program.stdout, program.stderr]) stream.on('data', (text) => (said += text))
  async function end(): Promise<void> {
    await endProcess(program)
    if (!shared) await display.end()
    if (!given) await removeProfile(home)
  }

  try {
    const tap = await reach(socket, program)
    const page = testPage(connect(tap, tap).session('page'))
    await page.until("document.documentElement.dataset.appMounted === '1'")
    return {
      page,
      process: program,
      display,
      home,
      userData: join(home, '.config', 'VAVEDI'),
      said: () => said,
      answerDialogs: (text) => writeFileSync(join(home, 'answer'), text),
      opened() {
        const list = join(home, 'opened')
        return existsSync(list) ? readFileSync(list, 'utf8').trim().split('\n') : []
      },
      launch,
      end,
    }
  } catch (error) {
    await end()
    throw new Error(`${messageOf(error)}\n${said}`)
  }
}

/** The socket appears when the program has started its browser. */
async function reach(path: string, program: ChildProcess): Promise<Socket> {
  while (program.exitCode === null) {
    const socket = connectSocket(path)
    const connected = await once(socket, 'connect').catch(() => null)
    if (connected) return socket
    await sleep(20)
  }
  throw new Error(`The program ended with code ${program.exitCode} before it had a window.`)
}
