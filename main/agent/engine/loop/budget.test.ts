/*
 * Plays priced model turns against a task budget of $1 and checks when the user is asked, how far
 * a yes raises the ceiling and how a no ends the work. The same decision answers whatever is
 * asked, and the tool is a stub, so the scripted costs alone drive the outcome.
 */
import { expect, test } from 'vitest'
import type { AgentIO } from '../../../../shared/run/run.ts'
import { turn } from '../../../../test/support/modelServer/index.ts'
import { notices, playPass, stubTools } from '../../../../test/support/playPass.ts'
import { ok } from '../../toolkit/context.ts'

const priced = (cost: number) => ({ usage: { input: 10, output: 10, cost } })
const works = (cost: number, query: string) => turn.tool('tool_help', { query }, priced(cost))

const play = (turns: Parameters<typeof playPass>[0], action: 'allow' | 'deny', maxTurns?: number) => {
  stubTools({ tool_help: async () => ok('help') })
  const decide: AgentIO['getDecision'] = async (requestId) => ({ requestId, action })
  return playPass(turns, { agent: { taskBudgetUsd: 1 }, decide, ...(maxTurns && { maxTurns }) })
}

test('the user is asked at each crossing, over all passes of the run', async () => {
  // Spending runs 0.85, 1.02, 1.92, 2.02. The first yes raises the ceiling to 1.02 + 1.00 = 2.02;
  // 1.92 is beyond 80% of that, but the warning comes once a run. The three turns of the first
  // pass end there, and the second pass reaches 2.02 exactly, which already counts as a crossing.
  const { run, events, start } = await play(
    [works(0.85, 'a'), works(0.17, 'b'), works(0.9, 'c'), works(0.1, 'd'), turn.text('Done.')],
    'allow',
    3,
  )
  const { messages, maxedOut } = await start()
  expect(maxedOut).toBe(true)
  await start(messages)
  expect(notices(events, 'budget')).toEqual([
    '[budget warning] $0.850 of the $1.00 task budget spent — you will be asked to confirm continuing at the limit.',
    '[budget] task budget exhausted: $1.020 spent, limit $1.00. Finish with what you have or stop cleanly.',
    '[budget] continuation approved — ceiling raised to $2.02',
    '[budget] task budget exhausted: $2.020 spent, limit $2.02. Finish with what you have or stop cleanly.',
    '[budget] continuation approved — ceiling raised to $4.04',
  ])
  expect(run.counters.toolCalls).toBe(4)
})

test('who does not want to pay more gets one summary', async () => {
  // The refused turn's tool call is never run, hence no tool calls. The summary is over the limit
  // too, but the refusal is remembered, so it ends the pass without a second question and the
  // third turn is never requested.
  const { run, events, start, requests } = await play(
    [works(1.1, 'a'), turn.text('Half of it is done.', priced(0.1)), turn.text('More')],
    'deny',
  )
  expect(await start()).toMatchObject({ finalText: 'Half of it is done.', stopReason: 'end_turn' })
  expect(requests).toHaveLength(2)
  expect(requests[1]?.conversation.at(-1)?.text).toMatch(
    /^\[system\] task budget exhausted: \$1\.100 spent, limit \$1\.00\. Wrap up NOW/,
  )
  expect(run.counters.toolCalls).toBe(0)
  expect(events.filter(({ type }) => type === 'approval_request')).toHaveLength(1)
})
