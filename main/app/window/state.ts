/*
 * Remembers the window's size and position between runs in a small JSON file. Loading and saving
 * both pass through `clamped`, so the same limits hold in either direction. Whether a position is
 * still visible is checked separately by `keepOnScreen`, since the displays are only known
 * asynchronously. No failure to read or write leaves this code as an error: it is logged, and the
 * defaults or the old file serve.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { isRecord } from '../../../shared/base/isRecord.ts'
import { messageOf } from '../../../shared/base/messageOf.ts'
import { type Bounds, type Display, platform } from '../../platform/index.ts'
import { writeAtomicSync } from '../../services/files/atomicWrite.ts'
import { jsonText } from '../../services/files/jsonStore.ts'
import { logLine } from '../../services/log/log.ts'

const DEFAULT = { width: 1480, height: 920 }
const [SMALLEST, LARGEST] = [400, 16_000]
const FARTHEST = 100_000
const QUIET_MS = 500

interface WindowState {
  width: number
  height: number
  position?: { x: number; y: number }
}

/**
 * Asked for on each use, so the path follows the platform that is set at that moment.
 */
const file = () => join(platform().paths.userData(), 'window-state.json')
const log = (text: string) => logLine('debug', 'window-state', text)

/** Where the user has left the window. Nothing in the file is trusted. */
export function loadWindowState(): WindowState {
  try {
    const saved: unknown = JSON.parse(readFileSync(file(), 'utf8'))
    if (isRecord(saved)) return clamped(saved)
    log('ignored non-object state file')
  } catch (error) {
    // A first start, with no file yet, ends up here too.
    log(`load failed (using defaults): ${messageOf(error).slice(0, 240)}`)
  }
  return DEFAULT
}

/** Once the displays are known: the one on which the window stood may be gone. */
export async function keepOnScreen({ position, width, height }: WindowState): Promise<void> {
  // Without a saved position there is nothing to correct.
  if (!position) return
  const displays = await platform().displays()
  // An empty list of displays says nothing about the position, so the window stays where it is.
  if (displays.length === 0 || overlapsAny({ ...position, width, height }, displays)) return
  log('saved position is off-screen — centering')
  platform().window()?.centre()
}

/** Saves where the window stands, at the end of each burst of changes. */
export function boundsKeeper() {
  let last: Bounds | null = null
  let timer: NodeJS.Timeout | undefined
  function save(): void {
    clearTimeout(timer)
    if (last) saveWindowState(last)
    // A later `save` without a new change then writes nothing.
    last = null
  }
  return {
    changed(bounds: Bounds): void {
      last = bounds
      // Each change starts the wait again, so a drag leads to one write, 500 ms after its last
      // change.
      clearTimeout(timer)
      timer = setTimeout(save, QUIET_MS)
    },
    /** What has not been saved yet. */
    save,
  }
}

function saveWindowState(bounds: Bounds): void {
  // The position is flattened to `x` and `y` beside the size, the form in which loading expects
  // them.
  const { position, ...size } = clamped({ ...bounds })
  try {
    writeAtomicSync(file(), jsonText({ ...position, ...size }))
  } catch (error) {
    logLine('warn', 'window-state', `save failed: ${messageOf(error).slice(0, 240)}`)
  }
}

function clamped(from: Record<string, unknown>): WindowState {
  // `Number.isFinite` converts nothing, so the text `"1200"` gives null, as a missing value does.
  // Numbers are rounded and then limited: a width of 90,000 becomes 16,000.
  const within = (value: unknown, least: number, most: number) =>
    Number.isFinite(value) ? Math.min(most, Math.max(least, Math.round(value as number))) : null
  // One coordinate alone is no position; both have to be numbers, or the position is left out.
  const [x, y] = [within(from.x, -FARTHEST, FARTHEST), within(from.y, -FARTHEST, FARTHEST)]
  return {
    width: within(from.width, SMALLEST, LARGEST) ?? DEFAULT.width,
    height: within(from.height, SMALLEST, LARGEST) ?? DEFAULT.height,
    ...(x !== null && y !== null && { position: { x, y } }),
  }
}

/**
 * The comparisons are strict, so a window that merely touches the edge of a work area doesn't
 * overlap it.
 */
const overlapsAny = ({ x, y, width, height }: Bounds, displays: Display[]) =>
  displays.some(
    ({ workArea: area }) =>
      x + width > area.x && y + height > area.y && x < area.x + area.width && y < area.y + area.height,
  )
