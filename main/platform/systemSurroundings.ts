import { withTimeout } from '../../shared/base/async.ts'
import { messageOf } from '../../shared/base/messageOf.ts'
import type { Display, ProcessFigures, Surroundings } from './surroundings.ts'
import type { System, SystemSurroundings } from './system/types.ts'
import type { Done, Log } from './types.ts'
import type { BrowserWindow } from './window.ts'

/** PowerShell alone takes seconds to start on a slow machine. */
const ANSWER_MS = process.platform === 'win32' ? 10_000 : 3000
/** For what takes its time even when all is well. */
const LONG_MS = 15_000

/** What the system has around the window, in the form that the rest of the program sees: nothing is ever thrown. */
export function systemSurroundings(
  system: System,
  window: () => BrowserWindow | null,
  log: Log,
): Omit<Surroundings, 'relaunch'> {
  // Whoever asks for the icon tells by itself what became of it.
  const told = new Set(['tray'])

  /** What fails once may fail every second; the log hears of it once. */
  async function attempt<T extends object>(
    what: string,
    work: (system: SystemSurroundings) => Promise<Done<T>>,
    limitMs = ANSWER_MS,
  ): Promise<Done<T>> {
    const failed = (error: unknown): Done<T> => ({ ok: false, error: messageOf(error) })
    const working = system.surroundings().then(work)
    const outcome = await withTimeout(working, limitMs, 'The desktop does not answer.').catch(failed)
    if (!outcome.ok && !told.has(what)) {
      told.add(what)
      log('warn', 'desktop', `${what}: ${outcome.error}`)
    }
    return outcome
  }

  const displays = async () =>
    (await window()
      ?.displays()
      .catch(() => [])) ?? []

  return {
    notify: (notice) => attempt('notification', (has) => has.notify(notice)),
    notificationState: async () => (await system.surroundings()).notificationState(),
    tray: (icon) => attempt('tray', (has) => has.tray(icon)),
    globalShortcut: (keys, run) => attempt('shortcut', (has) => has.globalShortcut(keys, run)),
    clipboard: {
      readText: () => attempt('clipboard', (has) => has.clipboard.readText()),
      writeText: (text) => attempt('clipboard', (has) => has.clipboard.writeText(text)),
      readImage: () => attempt('clipboard', (has) => has.clipboard.readImage()),
    },
    captureScreen: () =>
      attempt(
        'screen',
        async (has) => {
          const display = await displayOf(window(), await displays())
          if (!display) throw new Error('No display is known.')
          return { ok: true, png: await has.capture(display), display }
        },
        LONG_MS,
      ),
    displays,
    launch: (app) => attempt('launch', (has) => has.launch(app), LONG_MS),
    processFigures: figuresOf(system, window),
  }
}

/** The display on which the middle of the visible window lies, else the main one. */
async function displayOf(window: BrowserWindow | null, displays: Display[]): Promise<Display | undefined> {
  const status = await window?.status().catch(() => null)
  if (!status?.visible || status.minimized) return displays[0]
  const { x, y, width, height } = status.bounds
  const [middle, centre] = [x + width / 2, y + height / 2]
  const holds = ({ bounds }: Display) =>
    middle >= bounds.x &&
    middle < bounds.x + bounds.width &&
    centre >= bounds.y &&
    centre < bounds.y + bounds.height
  return displays.find(holds) ?? displays[0]
}

/** The share of the processor is the one since the last call. */
function figuresOf(system: System, window: () => BrowserWindow | null): () => Promise<ProcessFigures> {
  let last = { seconds: 0, at: 0 }
  return async () => {
    const browser =
      (await window()
        ?.processes()
        .catch(() => [])) ?? []
    const { user, system: kernel } = process.cpuUsage()
    const seconds = browser.reduce((sum, { cpuTime }) => sum + cpuTime, (user + kernel) / 1e6)
    const at = performance.now() / 1000
    const share = last.at ? (seconds - last.seconds) / Math.max(at - last.at, 0.1) : 0
    last = { seconds, at }
    const pids = [process.pid, ...browser.map(({ id }) => id)]
    const memoryBytes = await system
      .surroundings()
      .then((has) => has.memoryOf(pids))
      .catch(() => 0)
    // With a process that has ended, its time is gone too.
    return { processes: pids.length, cpuPercent: Math.max(0, share * 100), memoryBytes }
  }
}
