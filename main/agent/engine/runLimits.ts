import { envInt } from '../../services/env.ts'

/*
 * What the environment says about a run. Every reader looks anew, so a change holds from the next use on. A variable
 * that is set but empty reads as 0, unless its reader says otherwise.
 */

const TURN_RETRY_DELAYS_MS = [200, 400, 600, 800, 1000, 1200]

/** The waits between attempts on one model; there are as many retries as waits. */
export function turnRetryDelays(): number[] {
  const list = process.env.VAROVA_TURN_RETRY_DELAYS_MS?.trim()
  const delays = (list ? list.split(',') : []).map(Number).filter((ms) => Number.isFinite(ms) && ms >= 0)
  return delays.length > 0 ? delays : TURN_RETRY_DELAYS_MS
}

/** How often an answer that broke off in sight of the user is continued. */
export const streamContinueBudget = () => envInt('VAROVA_STREAM_CONTINUE_BUDGET', 0)

/** How often a pass continues a reply that was cut at the output limit. */
export const maxOutputContinues = () => envInt('VAROVA_MAX_TOKENS_CONTINUES', 25)

/** How often a pass goes on after the provider paused the turn. */
export const maxPauseContinues = () => envInt('VAROVA_PAUSE_CONTINUES', 50)

/** The longest a run may take; 0 for no limit, which is so unless the variable holds a number. */
export function runWallClockCapMs(): number {
  const value = process.env.VAROVA_MAX_RUN_MS?.trim()
  return value && Number.isFinite(Number(value)) ? envInt('VAROVA_MAX_RUN_MS', 5 * 3_600_000) : 0
}

/** What a run past its limit still gets to wrap up. */
export const timeCapGraceMs = () => envInt('VAROVA_TIME_CAP_GRACE_MS', 600_000)

/** The cap on continuation rounds; 0 leaves it to the settings. */
export const maxContinueRounds = () => envInt('VAROVA_MAX_CONTINUE_ROUNDS', 0)

const LIVENESS_PULSE_MS = 1500

/** The heartbeat before the first words. It can only be made faster. */
export const livenessPulseMs = () =>
  Math.min(LIVENESS_PULSE_MS, envInt('VAROVA_LIVENESS_PULSE_MS', LIVENESS_PULSE_MS, 50))

/** How long streamed pieces are gathered into one event. */
export const deltaFlushIntervalMs = () => atLeast(5, 'VAROVA_DELTA_FLUSH_MS', 20)

/** The silence after which an attempt counts as failed. */
export const engineIdleTimeoutMs = () => atLeast(500, 'VAROVA_ENGINE_IDLE_MS', 20_000)

/** How long a model that is reasoning may be silent, from the start of the attempt. */
export const extendedReasoningGraceMs = () => envInt('VAROVA_EXTENDED_REASONING_MS', 600_000)

/** How long a subagent may work. */
export const subagentTimeoutMs = () => timeLimit('VAROVA_SUBAGENT_TIMEOUT_MS')

/** The same for one that the user has started again. */
export const retryGuardTimeoutMs = () => timeLimit('VAROVA_SUBAGENT_RETRY_GUARD_MS')

const SUBAGENT_MS = 120_000
/** A timer that is set to more than this fires at once. */
const LONGEST_TIMER_MS = 2 ** 31 - 1

const timeLimit = (name: string) => Math.min(LONGEST_TIMER_MS, envInt(name, SUBAGENT_MS, 1))

/** Like `envInt`, but a number that is too small is raised instead of dropped. */
function atLeast(floor: number, name: string, fallback: number): number {
  return Math.max(floor, envInt(name, fallback, Number.NEGATIVE_INFINITY))
}
