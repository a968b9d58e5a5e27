/*
 * Serves two unattended runs, one that checks whether the page mounts and one that takes a picture
 * of it. Both look into the page through `evaluate`, report a line of text on the standard streams
 * and then end the program themselves. The check polls and can be stopped from outside; the
 * picture follows a fixed sequence of waits.
 */
import { rmSync, writeFileSync } from 'node:fs'
import { setTimeout as sleep } from 'node:timers/promises'
import { type MainWindow, platform } from '../../platform/index.ts'
import { logLine } from '../../services/log/log.ts'
import type { Switches } from '../switches.ts'

const POLL_MS = 400
const GIVE_UP_MS = 15_000
const MOUNTED = "document.documentElement.dataset.appMounted === '1'"

/** Says on the standard output whether the page came up, and ends the program. */
export function watchSmoke(window: MainWindow): { stop(): void } {
  const started = Date.now()
  const poll = setInterval(async () => {
    // A failed call becomes null, so polling goes on, and at the end null tells this case from a
    // page that answered but never mounted.
    const mounted = await window.evaluate(MOUNTED).catch(() => null)
    // Polling goes on until the page has mounted or more than 15 seconds have passed.
    if (mounted !== true && Date.now() - started <= GIVE_UP_MS) return
    clearInterval(poll)
    if (mounted === true) end('PLIMO_SMOKE_OK', 0, 800)
    else
      end(`PLIMO_SMOKE_FAIL ${mounted === null ? 'executeJavaScript failed' : 'renderer never mounted'}`, 1)
  }, POLL_MS)
  return { stop: () => clearInterval(poll) }
}

function end(words: string, code: number, afterMs = 0): void {
  process.stdout.write(`${words}\n`)
  // The words go out at once; only the exit waits, 800 ms after a success.
  setTimeout(() => platform().exit(code), afterMs)
}

/** Saves a picture of the page once it has settled, and ends the program. */
export async function watchShot(window: MainWindow, shot: NonNullable<Switches['shot']>): Promise<void> {
  await sleep(6500)
  if (shot.script) {
    await runScript(window, shot.script, shot.resultFile)
    // Gives the page time to show what the script has changed.
    await sleep(2500)
  }
  try {
    // An older picture goes first, so that a failed capture can't leave it behind as if it were
    // new.
    rmSync(shot.file, { force: true })
    if ((await window.status()).minimized) window.restore()
    window.show()
    writeFileSync(shot.file, await largestCapture(window))
    process.stdout.write('PLIMO_SHOT_SAVED\n')
  } catch (error) {
    process.stderr.write(`PLIMO_SHOT_FAIL ${error}\n`)
  }
  platform().exit(0)
}

async function runScript(window: MainWindow, script: string, resultFile?: string): Promise<void> {
  try {
    const result = await window.evaluate(script, true)
    // A result that isn't a string is dropped, and no file is written.
    if (resultFile && typeof result === 'string') writeFileSync(resultFile, result)
  } catch (error) {
    logLine('warn', 'shot', `shot JS: ${String(error).slice(0, 200)}`)
  }
}

/** A window that was hidden a moment ago may give an empty or half-drawn frame first. */
async function largestCapture(window: MainWindow): Promise<Buffer> {
  let largest: Buffer = Buffer.alloc(0)
  // Stops at the first frame above 10,000 bytes, or after three tries. Frames of 0, 4,000 and
  // 3,000 bytes give the one of 4,000.
  for (let attempt = 0; attempt < 3 && largest.length <= 10_000; attempt++) {
    if (attempt > 0) await sleep(700)
    const capture = await window.capturePng()
    if (capture.length > largest.length) largest = capture
  }
  if (largest.length === 0) throw new Error('capturePage returned an empty frame')
  return largest
}
