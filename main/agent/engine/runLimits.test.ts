/*
 * Sets each variable to a series of values and calls its reader after each, which would fail for a
 * reader that kept its first result.
 */
import { expect, test, vi } from 'vitest'
import * as knobs from './runLimits.ts'

const DEFAULT_DELAYS = [200, 400, 600, 800, 1000, 1200]

// Numbers out of range are treated in two ways: "-3" continues falls back to 25, while a flush of
// "-10" is raised to 5. A pulse of "49" is under its minimum of 50 and gives 1500, and "5000" is
// capped at the same 1500.
test.each([
  [
    'VAROVA_TURN_RETRY_DELAYS_MS',
    knobs.turnRetryDelays,
    { '500, x, -1, 900': [500, 900], 'x,-1': DEFAULT_DELAYS, '': DEFAULT_DELAYS },
  ],
  ['VAROVA_MAX_TOKENS_CONTINUES', knobs.maxOutputContinues, { '': 0, '7.9': 7, '-3': 25 }],
  [
    'VAROVA_MAX_RUN_MS',
    knobs.runWallClockCapMs,
    { '': 0, soon: 0, '0': 0, '3600000': 3_600_000, '-5': 18_000_000 },
  ],
  ['VAROVA_MAX_CONTINUE_ROUNDS', knobs.maxContinueRounds, { '': 0, '0.5': 0, '-1': 0, '12.5': 12 }],
  ['VAROVA_LIVENESS_PULSE_MS', knobs.livenessPulseMs, { '49': 1500, '200': 200, '5000': 1500 }],
  ['VAROVA_DELTA_FLUSH_MS', knobs.deltaFlushIntervalMs, { '-10': 5, '37.9': 37, soon: 20 }],
  ['VAROVA_ENGINE_IDLE_MS', knobs.engineIdleTimeoutMs, { '100': 500, soon: 20_000 }],
  ['VAROVA_EXTENDED_REASONING_MS', knobs.extendedReasoningGraceMs, { '0': 0, '-1': 600_000 }],
])('%s is read at each use, within its limits', (name, read, cases) => {
  for (const [value, expected] of Object.entries(cases)) {
    vi.stubEnv(name, value)
    expect(read(), `"${value}"`).toEqual(expected)
  }
})
