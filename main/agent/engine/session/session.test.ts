import { beforeEach, expect, test, vi } from 'vitest'
import type { AgentEvent } from '../../../../shared/run/events.ts'
import type { TodoStatus } from '../../../../shared/session.ts'
import { forgetSessions } from '../../../services/perSession.ts'
import * as goals from './goals.ts'
import * as modes from './modes.ts'
import * as plans from './plans.ts'
import * as queue from './queue.ts'

beforeEach(() => {
  forgetSessions()
  vi.spyOn(process.stdout, 'write').mockReturnValue(true)
})

const todos = (...states: TodoStatus[]) =>
  states.map((status, index) => ({ id: `${index}`, content: 'x', status }))

function progress(): AgentEvent | undefined {
  let last: AgentEvent | undefined
  goals.emitGoalProgress('s', (event) => {
    last = event
  })
  return last
}

test('progress is guessed from the turns until there is a todo list', () => {
  expect(progress()).toBeUndefined()
  goals.setSessionGoal('s', ' ship it ')
  expect(progress()).toEqual({
    type: 'goal_progress',
    goal: 'ship it',
    pct: 5,
    note: 'turn 1 — no todo list yet',
  })
  for (let turn = 2; turn <= 20; turn++) progress()
  expect(goals.getSessionGoal('s')).toEqual({ goal: 'ship it', pct: 90 })
  goals.trackGoalTodos('s', todos('completed', 'in_progress', 'pending'))
  goals.trackGoalTodos('s', [])
  expect(progress()).toMatchObject({ pct: 33, note: '1/3 todos complete' })
  goals.setSessionGoal('s', 'the next')
  expect(goals.getSessionGoal('s')).toEqual({ goal: 'the next', pct: 0 })
})

test('the session whose goal is oldest makes room for the 101st', () => {
  for (let i = 0; i < 100; i++) goals.setSessionGoal(`s${i}`, 'old')
  goals.setSessionGoal('s0', 'replaced')
  expect(goals.getSessionGoal('s1').goal).toBe('old')
  goals.setSessionGoal('new', 'goal')
  expect(goals.getSessionGoal('s0').goal).toBeNull()
  expect(goals.getSessionGoal('s1').goal).toBe('old')
})

test('a steer is taken at a tool call, the messages around it wait for the next turn', () => {
  queue.enqueueUserMessage('s', 'first')
  queue.steer('s', 'left!')
  expect(queue.enqueueUserMessage('s', 'second')).toBe(3)
  expect(queue.steer('s', '  ')).toBe(3)
  expect(queue.drainSteers('s').map(queue.queueItemText)).toEqual([
    '[steered — sent while you were working] left!',
  ])
  expect(queue.drainSessionQueue('s').map(queue.queueItemText)).toEqual([
    '[user, sent while you were working] first',
    '[user, sent while you were working] second',
  ])
  expect(queue.queueLength('s')).toBe(0)
})

test('a message can be taken back until it is read; a new page takes back all of them', () => {
  for (const text of ['a', 'b', 'c']) queue.enqueueUserMessage('s', text)
  queue.steer('s', 'left!')
  expect([queue.withdrawUserMessage('s', ' b '), queue.withdrawUserMessage('s', 'b')]).toEqual([true, false])
  expect(queue.withdrawUserMessage('s', 'left!')).toBe(false)
  expect(queue.queueLength('s')).toBe(3)
  queue.forgetUserMessages()
  expect(queue.drainSessionQueue('s')).toMatchObject([{ kind: 'steer' }])
})

test('only words of a user push out the oldest of 200 queues', () => {
  for (let i = 0; i < 200; i++) queue.enqueueUserMessage(`s${i}`, 'x')
  queue.enqueueSystemNote('noted', 'x')
  expect(queue.queueLength('s0')).toBe(1)
  queue.enqueueUserMessage('new', 'x')
  expect(queue.queueLength('s0')).toBe(0)
})

test('an approved plan frees the next run, and that run alone', () => {
  const plan = { title: 'Move', steps: ['pack', 'go'], risks: ['rain', 'wind'] }
  modes.setSessionTaskMode('s', 'plan')
  plans.submitSessionPlan('s', plan)
  expect(plans.getApprovedPlan('s')).toBeNull()
  expect(plans.applyPlanApproval('s', 'auto')).toEqual({ taskModeEnded: true })
  expect(plans.getApprovedPlan('s')).toBe(plan)
  expect(modes.getSessionTaskMode('s')).toBe('build')
  expect(queue.drainSessionQueue('s').map(queue.queueItemText)).toEqual([
    '[system] Plan approved, execute autonomously.',
  ])
  expect(modes.getPermissionOverride('s')).toBe('autoEdit')
  expect(modes.takePermissionOverride('s')).toBe('autoEdit')
  expect(modes.takePermissionOverride('s')).toBeUndefined()
  expect(plans.planToText(plan)).toBe('Plan: Move\n1. pack\n2. go\nRisks: rain; wind')
})

test('a revision takes the approval back and steers', () => {
  plans.submitSessionPlan('s', { title: 'Move', steps: ['go'], risks: [] })
  plans.applyPlanApproval('s', 'manual')
  queue.drainSessionQueue('s')
  plans.applyPlanApproval('s', 'revise', ' by train ')
  expect(plans.getApprovedPlan('s')).toBeNull()
  expect(modes.getPermissionOverride('s')).toBeUndefined()
  expect(queue.drainSteers('s')).toEqual([
    { kind: 'steer', text: 'Plan feedback — revise the plan accordingly: by train' },
  ])
})

test('an unknown task mode means build', () => {
  expect(modes.setSessionTaskMode('s', 'review')).toBe('review')
  expect(modes.setSessionTaskMode('s', 'REVIEW')).toBe('build')
  expect(modes.getSessionTaskMode('s')).toBe('build')
})
