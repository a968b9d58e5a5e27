/*
 * Checks the two measures of honest work: how often claimed success was overruled, and which
 * model's proven changes cost least.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { tempFolder } from '../../../test/support/tempFolder.ts'
import { falseDoneStats, recordFalseDone } from './falseDone.ts'
import { costPerProvenChange } from './provenCosts.ts'

beforeEach(() => vi.stubEnv('VAVEDI_TEST_USERDATA', tempFolder()))

test('the rate counts claims of success that the checks overruled', () => {
  expect(falseDoneStats()).toEqual({ claimed: 0, falseDone: 0, rate: 0, recent: [] })
  const runs = [
    [true, 'proven'],
    [true, 'partial'],
    [true, 'unproven'],
    [true, 'failed'],
    [false, 'failed'],
  ] as const
  // `failed` and `unproven` overrule a claim, `partial` doesn't. The last run claimed nothing, so
  // it stays out of both numbers: 2 / 4 = 0.5.
  for (const [claimedSuccess, gateVerdict] of runs) {
    recordFalseDone({ runId: 'r', at: 1, claimedSuccess, gateVerdict })
  }
  expect(falseDoneStats()).toMatchObject({ claimed: 4, falseDone: 2, rate: 0.5 })
})

test('the cheapest model for a proven change comes first', () => {
  const entry = (model: string, costUsd: number) => ({ at: 1, provider: 'p', model, costUsd, durationMs: 1 })
  // `a` has the cheapest single change, yet averages 0.3. The entry of `b` without a usable cost
  // still counts as a proven change.
  const rows = costPerProvenChange([
    entry('a', 0.2),
    entry('b', 0.25),
    entry('a', 0.4),
    entry('b', Number.NaN),
  ])
  expect(rows.map((row) => [row.key, row.provenChanges])).toEqual([
    ['p/b', 2],
    ['p/a', 2],
  ])
})
