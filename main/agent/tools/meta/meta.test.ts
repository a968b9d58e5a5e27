import { expect, test } from 'vitest'
import { toolContext } from '../../../../test/support/toolContext.ts'
import type { ToolArgs, ToolContext } from '../../toolkit/context.ts'
import { executeTool } from '../dispatch.ts'

/**
 * The dispatcher takes its arguments as JSON text, hence the stringify. The events are returned
 * next to the outcome so that a test can show that a failed call emitted none.
 */
async function call(name: string, args: ToolArgs, given: Partial<ToolContext> = {}) {
  const { ctx, events } = toolContext('/', given)
  return { ...(await executeTool(name, JSON.stringify(args), ctx)), events }
}

const item = { id: '1', content: 'Look', status: 'pending' }
const task = { description: 'Look', prompt: 'Find it.' }

test('a todo list reaches the page whole or not at all', async () => {
  // The unknown field must be gone from the event, which carries only id, content and status.
  const good = await call('todo_write', { todos: [{ ...item, extra: 1 }] })
  expect(good).toMatchObject({ ok: true, output: 'Todo list updated (1 item)' })
  expect(good.events).toEqual([{ type: 'todo', todos: [item] }])
  // One entry with an unknown status spoils the whole list, although the other is fine.
  const bad = await call('todo_write', { todos: [item, { ...item, status: 'done' }] })
  expect(bad).toMatchObject({ ok: false, events: [] })
  expect(bad.output).toContain('"done"')
})

test('a plan is cut to what a person can read', async () => {
  const plans: unknown[] = []
  // The blank step is dropped before the cut to 24, so steps 1 to 24 remain, which is slice(1, 25)
  // of this array.
  const steps = ['  ', ...Array.from({ length: 30 }, (_, at) => `Step ${at + 1}`)]
  const { output } = await call(
    'propose_plan',
    { title: 'T'.repeat(250), steps, risks: ['It breaks'] },
    { onPlan: (plan) => plans.push(plan) },
  )
  expect(plans).toEqual([{ title: 'T'.repeat(200), steps: steps.slice(1, 25), risks: ['It breaks'] }])
  expect(output).toContain('24. Step 24\nRisks: It breaks\n\n[plan submitted for review')
  expect(await call('propose_plan', { title: 'T', steps: [' '] })).toMatchObject({ ok: false })
})

test.each([
  ['Blue', "User's answer: Blue"],
  [' ', '(user dismissed the question) — proceed with your best judgment and state the assumption.'],
])('the answer %j to a question', async (answer, output) => {
  const asked: unknown[] = []
  const askUser: ToolContext['askUser'] = async (...question) => {
    asked.push(question)
    return answer
  }
  // The empty choice goes first and the cut to four comes after, so only "e" is lost.
  const choices = ['', 'a', 'b', 'c', 'd', 'e']
  expect(await call('ask_user', { question: ' Which? ', choices }, { askUser })).toMatchObject({
    ok: true,
    output,
  })
  expect(asked).toEqual([['Which?', ['a', 'b', 'c', 'd'], true]])
})

test('work goes to the specialist that was named, and else to the general one', async () => {
  const started: string[] = []
  const given: Partial<ToolContext> = {
    // Repeating the id shows which agent ran, and its 35,000 characters exceed the 12,000 that the
    // answer may hold.
    runSubagent: async (id) => id.repeat(5000),
    runSubagentBackground: (id) => started.push(id),
  }
  const { output } = await call('task', { ...task, agent: 'nobody' }, given)
  expect(output).toBe(`[General Agent]\n${'general'.repeat(5000).slice(0, 12_000)}`)
  const background = await call('task', { ...task, agent: 'test', background: true }, given)
  expect(background.output).toMatch(/^\[Test Engineer\] launched in the BACKGROUND\./)
  expect(started).toEqual(['test'])
})

test('a review names what to mend', async () => {
  const findings = [
    { severity: 'major' as const, file: 'a.js', line: 3, note: 'never closed' },
    { severity: 'nit' as const, file: 'b.js', note: 'odd name' },
  ]
  const { output, events } = await call(
    'review_diff',
    {},
    {
      reviewDiff: async () => ({ ok: true, findings, summary: '2 findings' }),
    },
  )
  expect(output).toMatch(
    /^2 findings\n- \[major\] a\.js:3 — never closed\n- \[nit\] b\.js — odd name\n\n\[Address/,
  )
  expect(events).toEqual([{ type: 'review_findings', findings, summary: '2 findings' }])
  // A failed review passes its error on as the output and must not send findings to the page.
  const failed = await call(
    'review_diff',
    {},
    { reviewDiff: async () => ({ ok: false, findings: [], error: 'No git.' }) },
  )
  expect(failed).toMatchObject({ ok: false, output: 'No git.', events: [] })
})

// No callbacks are given in these calls, so the tools have to answer with a failure instead of
// throwing.
test.each([
  ['ask_user', { question: 'Which?' }, 'ask_user is unavailable in this context (headless run).'],
  ['task', { ...task, background: true }, 'Subagent execution is unavailable in this context.'],
  ['review_diff', {}, 'Review is unavailable in this context.'],
])('%s is not for subagents', async (name, args, output) => {
  const answer = await call(name, args)
  expect(answer).toMatchObject({ ok: false, output: expect.stringContaining(output) })
})
