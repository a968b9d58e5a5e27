/*
 * Calls the functions of a tool context as a tool would, and checks what comes back, which events
 * go out and what the session remembers afterwards. Goals and plans are kept by session id outside
 * the context, so the tests read them through the session modules.
 */
import { expect, test } from 'vitest'
import type { ApprovalDecision } from '../../../../shared/run/run.ts'
import { testRun } from '../../../../test/support/testRun.ts'
import { getSessionGoal, setSessionGoal } from '../session/goals.ts'
import { applyPlanApproval, getApprovedPlan } from '../session/plans.ts'
import { makeCtx } from './toolContext.ts'

// An "allow" without a value gives an empty answer, and a "deny" loses its text even when it has
// one.
test.each([
  [{ action: 'answer', value: 'Blue' }, 'Blue'],
  [{ action: 'allow' }, ''],
  [{ action: 'deny', value: 'Blue' }, ''],
  [undefined, ''],
] as const)('the answer %o to a question reads %j', async (given, answer) => {
  const decide = async (requestId: string): Promise<ApprovalDecision | undefined> =>
    given && { requestId, ...given }
  const { run, events } = testRun({ decide })
  expect(await makeCtx(run).askUser?.('Which colour?', ['Blue'])).toBe(answer)
  expect(events).toMatchObject([
    { kind: 'question', detail: 'Which colour?', payload: { choices: ['Blue'], allowText: true } },
  ])
})

test('an approved plan reaches the tools of the next pass', () => {
  const { run, events } = testRun({ mode: 'plan' })
  const { sessionId } = run.params
  const ctx = makeCtx(run)
  expect(ctx.denyHint).toMatch(/^Plan mode is read-only/)
  const plan = { title: 'Mend it', steps: ['Look', 'Edit'], risks: [] }
  ctx.onPlan?.(plan)
  expect(events).toEqual([
    { type: 'plan_ready', plan: 'Plan: Mend it\n1. Look\n2. Edit', sessionId, ...plan },
  ])
  applyPlanApproval(sessionId, 'auto')
  expect(getApprovedPlan(sessionId)).toEqual(plan)
  // The approval lifts plan mode for the session, but the hint is worked out when a context is
  // made, so it takes a new context to see the change.
  expect(makeCtx(run).denyHint).toBeUndefined()
})

test('a todo list tells how far the goal is', () => {
  const { run } = testRun()
  setSessionGoal(run.params.sessionId, 'Ship it')
  const todos = [
    { id: '1', content: 'a', status: 'completed' as const },
    { id: '2', content: 'b', status: 'pending' as const },
  ]
  makeCtx(run).emit({ type: 'todo', todos })
  expect(getSessionGoal(run.params.sessionId)).toEqual({ goal: 'Ship it', pct: 50 })
})
