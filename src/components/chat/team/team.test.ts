/*
 * Checks the pure functions behind the team card: how tasks find their records, how results stand
 * in for missing records, how roles are named and where nodes stand. The expectations fix the
 * order in which the matching rules apply.
 */
import { expect, test } from 'vitest'
import type { SubagentStatus } from '../../../../shared/run/subagents.ts'
import { matchSubagents, orbitLayout, subagentPersona, teamEntries, teamState } from './team.ts'

const brief = (role: string, description = '', prompt = '') => ({ role, description, prompt })
/**
 * A record is a brief with an id and a status, so both sides of a match are built from the same
 * fields.
 */
const record = (id: string, role: string, status: SubagentStatus, description = '', prompt = '') => ({
  ...brief(role, description, prompt),
  id,
  status,
})

// In the first case the prompt wins over a record that fits by role and description. In the
// second, two records share the role, so the running one goes first and leaves a single candidate
// for the other task. In the third neither rule singles one out, and no match is better than a
// wrong one.
test.each([
  [
    'by prompt, before anything else',
    [brief('explore', 'x', 'p')],
    [record('a', 'explore', 'done', 'x'), record('b', 'test', 'done', '', 'p')],
    ['b'],
  ],
  [
    'by who still works, then by who is left',
    [brief('explore'), brief('explore')],
    [record('a', 'explore', 'done'), record('b', 'explore', 'running')],
    ['b', 'a'],
  ],
  [
    'not when it could be either',
    [brief('x')],
    [record('a', 'x', 'done'), record('b', 'x', 'done')],
    [undefined],
  ],
])('a task finds its subagent %s', (_, briefs, records, expected) => {
  expect(matchSubagents(briefs, records).map((found) => found?.id)).toEqual(expected)
})

test('without a record the result tells how a task went', () => {
  const task = (id: string) => ({
    id,
    role: 'tool' as const,
    content: '{"agent":"docs"}',
    toolCallId: id,
    timestamp: 0,
  })
  // The keys are those of the calls, while the results have ids of their own.
  const results = new Map([
    ['1', { ...task('r1'), content: ' out ', resultOk: true }],
    ['2', { ...task('r2'), resultOk: false }],
  ])
  const entries = teamEntries([task('1'), task('2')], results, [], true)
  expect(entries).toMatchObject([
    { status: 'done', percent: 100, output: 'out', persona: { initials: 'DC' } },
    { status: 'error', ok: false },
  ])
  // A failed task is finished too, so both count as 100 percent.
  expect(teamState(entries)).toEqual({ tone: 'warn', percent: 100 })
  const unfinished = [task('1'), task('3')]
  // One task has a result and one has not: (100 + 0) / 2 is 50. Only the tone depends on whether
  // the agent is still at work.
  expect(teamState(teamEntries(unfinished, results, [], true))).toEqual({ tone: 'breathing', percent: 50 })
  expect(teamState(teamEntries(unfinished, results, [], false))).toEqual({ tone: 'warn', percent: 50 })
})

test.each([
  ['review', 'Code Reviewer', 'RV'],
  ['api_tester-two', 'api_tester two', 'AT'],
  ['zen', 'zen', 'ZE'],
  ['', 'Subagent', 'SA'],
])('the role "%s" is presented as %s', (role, name, initials) => {
  expect(subagentPersona(role)).toMatchObject({ name, initials })
})

test('a team stands on a circle wide enough for it, the first at the top', () => {
  // The size is 2 × (30 + 12 + 3) = 90, and the corner of a node at the centre is (90 − 24) / 2 =
  // 33; the top node is 30 above that.
  expect(orbitLayout(1)).toEqual({ size: 90, radius: 30, nodes: [{ left: 33, top: 3 }] })
  // 26 / (2 × sin 15°) is about 50.2, rounded up.
  expect(orbitLayout(12).radius).toBe(51)
})
