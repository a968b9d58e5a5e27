/*
 * Runs the whole agent in a temporary project against a model server that answers from a script,
 * then checks the events it has sent and the files it leaves. start sets up the project and
 * returns while the run still goes on, so a test can wait for the end or stop it midway. The table
 * at the end needs no run: it puts votes straight into verdictOf.
 */
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { AgentEvent, EventOf } from '../../../../../shared/run/events.ts'
import { DEFAULT_SETTINGS } from '../../../../../shared/settings/settings.ts'
import { type Script, startModelServer, turn } from '../../../../../test/support/modelServer/index.ts'
import { tempFolder } from '../../../../../test/support/tempFolder.ts'
import { saveSettings } from '../../../../services/settings/store.ts'
import { readSkillGate } from '../../../skills/gate.ts'
import { runAgent } from '../../run/runAgent.ts'
import { verdictOf } from './verdict.ts'

/**
 * As written, price(3) gives 30 and price(30) gives 20. Once MEND has turned the 30 into a 3,
 * price(3) gives 20 and price(4) gives 40. The number 30 stands here once, so the edit has just
 * one place to hit.
 */
const PRICE = 'exports.price = (count) =>\n  count === 30 ? 20 : count * 10\n'
/**
 * The checks become the body of a node:test case, so a throw is what makes the suite fail.
 */
const testOf = (checks: string) =>
  `require('node:test')('price', () => {\n  const { price } = require('../price')\n  ${checks}\n})\n`

/** Runs the agent on a small project, with all rights. */
async function start(turns: Script[], checks: string) {
  vi.stubEnv('VAVEDI_TEST_USERDATA', tempFolder())
  // Two mutations at most keep the runs short, and explain the "ran: 2" that the first test
  // expects.
  saveSettings({
    ...DEFAULT_SETTINGS,
    agent: { ...DEFAULT_SETTINGS.agent, mutationGate: { maxMutations: 2 } },
  })
  // One more answer follows the test's own turns, so that a request after the last of them still
  // finds one.
  const server = await startModelServer([...turns, turn.text('NOTHING')])
  onTestFinished(() => server.close())
  const workspace = tempFolder()
  const file = join(workspace, 'price.js')
  mkdirSync(join(workspace, 'test'))
  writeFileSync(file, PRICE)
  writeFileSync(join(workspace, 'test', 'price.test.js'), testOf(checks))

  const events: AgentEvent[] = []
  const stop = new AbortController()
  // Not awaited: the stop test has to act while the run is still at work.
  const ended = runAgent(
    {
      task: 'chat',
      sessionId: crypto.randomUUID(),
      messages: [{ id: '1', role: 'user', content: 'Fix it.', timestamp: 1 }],
      model: { provider: 'custom', model: 'scripted-model' },
      mode: 'fullAccess',
      workspace,
      baseUrl: server.url,
    },
    {
      send: (event) => events.push(event),
      getDecision: async (requestId) => ({ requestId, action: 'allow' }),
      isAborted: () => stop.signal.aborted,
      onFetchSignal: (listen) => listen(stop.signal),
    },
  )
  // Filters at the time of the call, so asking again during a run also finds the events that have
  // come since.
  const sent = <T extends AgentEvent['type']>(type: T) =>
    events.filter((event): event is EventOf<T> => event.type === type)
  return { ended, sent, file, stop: () => stop.abort(), requests: server.requests }
}

/**
 * These four turns answer requests 0 to 3. What the mutation gate sends back is therefore looked
 * for in requests[4].
 */
const MEND = [
  turn.tool('read_file', { path: 'price.js' }),
  turn.tool('edit_file', { path: 'price.js', old_string: '30', new_string: '3' }),
  turn.tool('run_command', { command: 'node --test' }),
  turn.text('Fixed.'),
]

// The first suite only calls price(3) and asserts nothing, so both mutations survive it. The
// better one compares results: with the equality flipped, price(3) would be 30 instead of 20, and
// the suite fails as it should.
test('a change that no test protects goes back to the model once', async () => {
  const better = testOf('if (price(3) !== 20 || price(4) !== 40) throw 1')
  const { ended, sent, requests } = await start(
    [
      ...MEND,
      turn.tool('read_file', { path: 'test/price.test.js' }),
      turn.tool('write_file', { path: 'test/price.test.js', content: better }),
      turn.text('Now it is tested.'),
    ],
    'price(3)',
  )
  await ended
  expect(JSON.stringify(requests[4]?.body)).toContain('- price.js:2 [eq-flip] ')
  expect(sent('mutation_gate')).toMatchObject([
    { verdict: 'survivors', ran: 2, killed: 0 },
    { verdict: 'strong-small', ran: 2, killed: 2 },
  ])
  // Nobody has seen a test fail before the change.
  expect(sent('proof_package')).toMatchObject([{ verdict: 'partial' }])
  expect(sent('task_report')).toMatchObject([{ outcome: 'completed' }])
}, 20_000)

// The check hangs on its interval as soon as price.js lacks "=== 3 ", which is so while a mutation
// has changed that comparison. That holds the file in its broken state long enough to stop the run
// there.
test('a stop while a line is broken leaves the file as the run has written it', async () => {
  const { ended, sent, file, stop } = await start(
    MEND,
    "if (!require('fs').readFileSync('price.js', 'utf8').includes('=== 3 ')) setInterval(() => {}, 1000)",
  )
  const mended = PRICE.replace('30', '3')
  // The file differs from the mended text before the model's edit too, so a difference alone
  // proves nothing. The red_green event comes after the edit and before the first mutation; from
  // then on a difference means a broken line.
  while (!sent('red_green').length || readFileSync(file, 'utf8') === mended) await sleep(5)
  stop()
  // Read right after the stop, with no await between: the file must be restored within the abort
  // itself, not some time later.
  expect(readFileSync(file, 'utf8')).toBe(mended)
  await ended
  expect(sent('task_report')).toMatchObject([{ outcome: 'aborted' }])
  expect(sent('proof_package')).toEqual([])
})

test('what the answer says is held against what was done', async () => {
  const { ended, sent } = await start(
    [
      turn.tool('use_skill', { slug: 'git-workflow' }),
      turn.tool('write_file', { path: 'lib.txt', content: 'a\n' }),
      turn.text('I updated app.ts.'),
    ],
    '',
  )
  await ended
  // The run wrote lib.txt, but the answer speaks of app.ts.
  expect(sent('claim_audit')).toMatchObject([{ unsupported: 1, claims: [{ kind: 'file-edit' }] }])
  const critique = sent('sys_notice').find(({ kind }) => kind === 'self_critique')
  expect(critique?.text).toContain('Unverified: I updated app.ts | Status: partial')
  // The skill that the run has used shares its verdict.
  expect(sent('proof_package')).toMatchObject([{ verdict: 'partial' }])
  // A partial verdict counts as a good run for the skill.
  expect(readSkillGate().get('git-workflow')).toMatchObject({ okRuns: 1, failedRuns: 0 })
})

// The words "bug" and "fixed" would call for a failing test, but this run wrote nothing and ran no
// command, so its tests are not judged.
test('an answer about a bug is no fix that would need a failing test', async () => {
  const { ended, sent } = await start([turn.text('The bug was the 30: it is fixed since Monday.')], '')
  await ended
  expect(sent('sys_notice').filter(({ kind }) => kind === 'redgreen')).toEqual([])
})

/**
 * The votes of a proven run, from which each row below changes one or two. Unknown regressions do
 * not stand in the way of "proven"; only present ones do.
 */
const PROVEN = {
  hasActed: true,
  redGreen: 'ok',
  mutationGate: 'killed-enough',
  fakeTests: 'not-run',
  regressions: 'unknown',
} as const

test.each([
  [{}, 'proven'],
  [{ hasActed: false }, 'unproven'],
  [{ regressions: 'present' }, 'failed'],
  [{ mutationGate: 'survivors' }, 'failed'],
  [{ redGreen: 'missing' }, 'partial'],
  [{ redGreen: 'missing', mutationGate: 'not-run' }, 'unproven'],
  [{ mutationGate: 'strong-small' }, 'partial'],
  [{ fakeTests: 'findings' }, 'partial'],
] as const)('the verdict with %j is "%s"', (votes, verdict) => {
  expect(verdictOf({ ...PROVEN, ...votes })).toBe(verdict)
})
