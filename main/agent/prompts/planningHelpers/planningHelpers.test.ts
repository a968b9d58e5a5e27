import { expect, test } from 'vitest'
import { contextBudget } from './contextBudget.ts'
import { taskDecomposer } from './taskDecomposer.ts'

test.each([
  [{ estimatedTokens: 1000 }, 'ok', 'none'],
  [{ estimatedTokens: 6000 }, 'watch', 'none'],
  [{ estimatedTokens: 7000 }, 'compact', 'summarize'],
  [{ estimatedTokens: 9000 }, 'critical', 'compact'],
  [{ estimatedTokens: 9000, reservedTokens: 0 }, 'compact', 'summarize'],
  [{ estimatedTokens: Number.NaN }, 'unknown', 'none'],
])('%j in a window of 10,000 tokens is %s', (use, pressure, action) => {
  expect(contextBudget({ modelWindow: 10_000, ...use })).toMatchObject({ pressure, action })
})

test('a window that is too full loses what matters least', () => {
  const budget = contextBudget({
    estimatedTokens: 9000,
    modelWindow: 10_000,
    segments: [
      { id: 'log', tokens: 4000, importance: 0.1 },
      { tokens: 2000 },
      { id: 'rules', tokens: 3000, kind: 'system' },
      { id: 'note', tokens: 100, importance: 0 },
    ],
  })
  expect(budget).toMatchObject({ action: 'drop-segments', keep: ['rules', 'seg-1', 'note'], drop: ['log'] })
  expect(budget.plan).toBe(
    'Context is 120% of the usable window — over by 1500 tokens. Compact NOW before the next call; keep only pinned essentials and a short summary. Drop first: log.',
  )
})

test('a request becomes steps that build on each other', () => {
  const plan = taskDecomposer({
    request: 'add a login form; write tests\nand update the docs',
    constraints: ['no new packages', ' '],
  })
  expect(plan.steps.map(({ title, dependsOn }) => [title, dependsOn])).toEqual([
    ['Implement', []],
    ['Verify', [1]],
    ['Document', [2]],
    ['Verify', [3]],
  ])
  expect(plan.steps[0]?.intent).toBe('Make the change: add a login form')
  expect(plan.totalDoneWhen).toBe(
    'All 4 step checks pass in order, with no unverified claims and respect: no new packages.',
  )
  expect(plan.truncated).toBe(false)
})

test('what does not fit is said, and an empty request has no steps', () => {
  expect(taskDecomposer({ request: '1. read it then 2. fix it then ship it', maxSteps: 2 })).toMatchObject({
    steps: [{ title: 'Inspect', intent: 'Locate and read context: read it' }, { title: 'Verify' }],
    notes: ['2 clause(s) folded into the final verification step'],
    truncated: true,
  })
  expect(taskDecomposer({ request: ' \u0000\n' })).toMatchObject({ steps: [], truncated: false })
})
