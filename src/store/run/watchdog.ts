import { withoutSleep } from '../../../shared/base/machineSleep.ts'

const TICK_MS = 2000
/** In a window that nobody sees, a timer may run only once a minute. */
const LONGEST_GAP_MS = 90_000
const STALLED_MS = 20_000
const RECOVERING_MS = 40_000
const LOST_MS = 600_000

let lastSign = 0
let timer: ReturnType<typeof setInterval> | undefined

/** How a run looks that has been quiet for so long. */
export function quietPhase(silence: number): 'stalled' | 'recovering' | 'lost' | null {
  if (silence > LOST_MS) return 'lost'
  if (silence > RECOVERING_MS) return 'recovering'
  return silence > STALLED_MS ? 'stalled' : null
}

/** Looks after the run that has just begun, until it is stopped. */
export function startWatchdog(look: (lastSign: number) => void): void {
  stopWatchdog()
  lastSign = Date.now()
  let lastLook = lastSign
  timer = setInterval(() => {
    lastSign = withoutSleep(lastSign, lastLook, LONGEST_GAP_MS)
    lastLook = Date.now()
    look(lastSign)
  }, TICK_MS)
}

export const stopWatchdog = (): void => clearInterval(timer)

export function noteSignOfLife(): void {
  lastSign = Date.now()
}
