/*
 * Checks how agent settings become the limits of a run, and how long-run mode writes limits into
 * the environment. The table goes through `agentTuning` alone, while the last test calls
 * `applyLongRunEnv` twice and compares the variables after each call.
 */
import { expect, test, vi } from 'vitest'
import { agentTuning, applyLongRunEnv } from './tuning.ts'

const settings = (agent: Record<string, unknown>) => ({ agent: { allowModelFailover: false, ...agent } })

test.each([
  [
    {},
    {
      maxTurns: 120,
      maxContinueRounds: 0,
      continueAuto: true,
      verificationBudget: { maxGateCalls: 24, maxGateUsd: 1.5 },
    },
  ],
  [
    { longRunMode: ' Yes ', continueAuto: false },
    {
      maxTurns: 400,
      maxContinueRounds: 0,
      continueAuto: true,
      verificationBudget: { maxGateCalls: 96, maxGateUsd: 5 },
    },
  ],
  [
    {
      maxTurns: '5000',
      maxContinueRounds: 5.5,
      continueAuto: false,
      verificationBudget: { maxGateCalls: 2.9, maxGateUsd: 0.5 },
    },
    {
      maxTurns: 2000,
      maxContinueRounds: 5,
      continueAuto: false,
      verificationBudget: { maxGateCalls: 2, maxGateUsd: 0.5 },
    },
  ],
  [
    { maxTurns: 'many', verificationBudget: 'large', effort: 'deep' },
    { maxTurns: 120, effort: 'deep' },
  ],
])('settings %o', (agent, limits) => {
  expect(agentTuning(settings(agent))).toMatchObject(limits)
})

test('a long run raises the limits that the user has not set', () => {
  const names = [
    'MAX_RUN_MS',
    'TIME_CAP_GRACE_MS',
    'MAX_TOKENS_CONTINUES',
    'PAUSE_CONTINUES',
    'STREAM_CONTINUE_BUDGET',
  ]
  // A blank value counts as unset and may be filled; the 7 stands for a user's own choice and must
  // survive both calls.
  for (const name of names) vi.stubEnv(`VAROVA_${name}`, name === 'PAUSE_CONTINUES' ? '7' : '')
  const values = () => names.map((name) => process.env[`VAROVA_${name}`])
  applyLongRunEnv(settings({}))
  expect(values()).toEqual(['', '', '', '7', ''])
  vi.stubEnv('VAROVA_LONG_RUN', 'on')
  applyLongRunEnv(settings({}))
  // 8 × 3,600,000 gives 28800000. The last value is the text "0", which is not blank, so a later
  // call would leave it alone.
  expect(values()).toEqual(['28800000', '900000', '60', '7', '0'])
})
