import { withoutSleep } from '../../../../shared/base/machineSleep.ts'
import type { Run } from '../run/run.ts'
import { engineIdleTimeoutMs, extendedReasoningGraceMs } from '../runLimits.ts'

/** The looks come every second. */
const LONGEST_GAP_MS = 5_000

export interface Watchdog {
  /** Ends the attempt: with the run, or after too long a silence. */
  readonly signal: AbortSignal
  /** Why the watchdog itself has ended the attempt; null while it has not. */
  readonly stall: Error | null
  /** The model has shown a sign of life. */
  touch(): void
  stop(): void
}

/** Keeps an eye on one attempt, and tells the page every second that it goes on. */
export function startWatchdog(run: Run, isReasoning: () => boolean): Watchdog {
  const idleMs = engineIdleTimeoutMs()
  const graceMs = extendedReasoningGraceMs()
  const startedAt = Date.now()
  const controller = new AbortController()
  let stall: Error | null = null
  let lastSign = startedAt
  let lastLook = startedAt
  let lastBeat = 0

  const beat = () => run.sink.emit({ type: 'heartbeat', phase: 'streaming' })
  const abort = () => controller.abort()
  const look = () => {
    const now = Date.now()
    lastSign = withoutSleep(lastSign, lastLook, LONGEST_GAP_MS)
    lastLook = now
    if (now - lastSign < idleMs) return
    // Some models think for minutes without a word.
    if (isReasoning() && now - startedAt < graceMs) lastSign = now
    else {
      stall ??= new Error(
        `Stream idle watchdog — no model activity for ${Math.round(idleMs / 1000)}s (VAROVA_ENGINE_IDLE_MS); recovering from the last committed state.`,
      )
      abort()
    }
  }

  const timers = [
    setInterval(beat, 1000).unref(),
    setInterval(look, Math.max(50, Math.min(1000, Math.floor(idleMs / 4)))).unref(),
  ]
  if (run.signal.aborted) abort()
  else run.signal.addEventListener('abort', abort, { once: true })

  return {
    signal: controller.signal,
    get stall() {
      return stall
    },
    touch() {
      lastSign = Date.now()
      if (lastSign - lastBeat < 1000) return
      lastBeat = lastSign
      beat()
    },
    stop() {
      for (const timer of timers) clearInterval(timer)
      run.signal.removeEventListener('abort', abort)
    },
  }
}
