/*
 * Covers which gate attempts use up a verification budget, how the error of a gate is classed, and
 * when a task reaches its spending limit. The first test makes its attempts on one budget, so each
 * expectation builds on the counts left by the attempts before it.
 */
import { expect, test } from 'vitest'
import { classifyGateError, taskBudgetCheck, VerificationBudget } from './budget.ts'

test('a verdict is charged, a busy provider is not', async () => {
  const budget = new VerificationBudget({ maxGateCalls: 2, maxGateUsd: 1 })
  await expect(budget.attempt(() => Promise.reject(new Error('fetch failed')))).rejects.toThrow(
    'fetch failed',
  )
  expect(await budget.attempt(async () => ({ value: 'ok', usd: 0.12 }))).toEqual({ value: 'ok' })
  expect(budget.label()).toBe(
    'verification budget: 1/2 verdicts · $0.120/1.00 · 1 refunded (429/5xx never charged)',
  )
  // A cost of NaN adds no dollars, but the verdict still counts and brings the calls to 2 of 2.
  await budget.attempt(async () => ({ value: 'ok', usd: Number.NaN }))
  // Were the gate called in spite of the spent budget, its error would reject here instead of
  // giving null.
  expect(await budget.attempt(() => Promise.reject(new Error('must not run')))).toBeNull()
})

test.each([
  [{ status: 504, message: 'x' }, 'retryable'],
  [{ status: 400, message: 'timeout' }, 'fatal'],
  [new Error('upstream returned 503 Service Unavailable'), 'retryable'],
  [new Error('expected 429 but got 200'), 'fatal'],
  [new Error('socket hang up'), 'retryable'],
  [undefined, 'fatal'],
])('a gate that fails with %o is %s', (error, kind) => {
  expect(classifyGateError(error)).toBe(kind)
})

test('a task budget binds only when it is set', () => {
  expect(taskBudgetCheck(1.2, 1)).toMatchObject({
    exceeded: true,
    reason: 'task budget exhausted: $1.200 spent, limit $1.00. Finish with what you have or stop cleanly.',
  })
  expect(taskBudgetCheck(9, 0)).toMatchObject({ exceeded: false, limitUsd: 0 })
  expect(taskBudgetCheck(Number.NaN, 1)).toMatchObject({ exceeded: false, spentUsd: 0 })
})
