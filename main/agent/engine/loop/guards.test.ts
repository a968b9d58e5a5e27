/*
 * Checks the guards that step in while a model keeps calling tools: the time cap, the watch for
 * progress and the watch for repeated reads. Each speaks through a user message in the
 * conversation and a notice, so the tests look at both. Stubbed tools make the calls succeed
 * without leaving evidence of work.
 */
import { expect, test, vi } from 'vitest'
import { turn } from '../../../../test/support/modelServer/index.ts'
import { notices, playPass, stubTools } from '../../../../test/support/playPass.ts'
import { ok } from '../../toolkit/context.ts'

const help = (query: number) => turn.tool('tool_help', { query: `${query}` })

test('a run past its time wraps up, and ends when that takes too long', async () => {
  vi.stubEnv('VAROVA_MAX_RUN_MS', '3600000')
  const { run, events, start, requests } = await playPass([help(1), help(2)], {
    startedAt: Date.now() - 3_700_000,
  })
  // The run starts 100,000 ms over its cap, which earns the note to wrap up. The second call moves
  // the start back by 600,000 more, and 700,000 ms is beyond the grace period.
  stubTools({
    tool_help: async ({ query }) => {
      if (query === '2') Object.assign(run, { startedAt: run.startedAt - 600_000 })
      return ok('help')
    },
  })
  expect(await start()).toMatchObject({
    stopReason: 'time_cap',
    finalText: expect.stringContaining('the wall-clock time cap was reached'),
  })
  expect(requests[0]?.conversation.at(-1)?.text).toMatch(/^\[system\] The run reached its .* cap \(1\.0h\)\./)
  expect(notices(events, 'sys')).toEqual([
    '[time cap] run reached its wall-clock cap (1.0h — VAROVA_MAX_RUN_MS) — wrapping up now',
    '[time cap] grace period over — ending the run',
  ])
})

test('a run without new evidence is sent another way twice, and then the user hears of it', async () => {
  stubTools({ tool_help: async ({ query }) => ok(`help ${query}`) })
  const turns = Array.from({ length: 21 }, (_, at) => help(at))
  const { events, start, requests } = await playPass([...turns, turn.text('I am lost.')], { maxTurns: 30 })
  await start()
  const told = requests.flatMap(({ conversation }, at) =>
    conversation.at(-1)?.text.startsWith('[system — stagnation guard]') ? [at + 1] : [],
  )
  // Six idle turns bring the first note ahead of request 7. The count restarts, and six more bring
  // the second ahead of 13. Eight further idle turns then lead to the notice for the user.
  expect(told).toEqual([7, 13])
  expect(notices(events, 'guard').at(-1)).toContain('consider steering it or aborting')
})

test('a model that reads the same again and again is told so, ahead of the turn', async () => {
  stubTools({ read_file: async () => ok('same') })
  const reads = (...paths: string[]) => ({
    calls: paths.map((path) => ({ name: 'read_file', args: { path } })),
  })
  const { events, start, requests } = await playPass([
    ...[reads('a', 'b'), reads('c'), reads('b', 'a'), reads('d'), reads('a', 'b')],
    turn.text('I stop.'),
  ])
  await start()
  // `a b` and `b a` are the same reads once sorted, so the fifth turn is their third time. The
  // note goes in before that turn, which keeps the results right behind their calls.
  expect(requests[5]?.conversation.slice(-4).map(({ role }) => role)).toEqual([
    'user',
    'assistant',
    'tool',
    'tool',
  ])
  expect(notices(events, 'sys')).toEqual(['[stall detected — trying a different approach]'])
})
