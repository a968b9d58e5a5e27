/*
 * Drives the learning, subagent, job and skill actions of the real store against a fake bridge,
 * whose answers are set in each test. An action is awaited where its outcome matters, then the
 * state and the recorded bridge calls are compared. The tests share one store, so each sets up the
 * state that it depends on.
 */
import { expect, test, vi } from 'vitest'
import type { SubagentRecord } from '../../../shared/run/subagents.ts'
import { fakeBridge } from '../../../test/support/page/fakeBridge.ts'
import { useAppStore } from '../appStore.ts'
import { mergeToolCalls } from '../conversation/subagents.ts'

/**
 * Called anew for every look: a state object kept from before an action would not show what the
 * action has set.
 */
const store = useAppStore.getState

test('a burst of changes reads the learned model twice: at once and after its end', async () => {
  // A minute ahead, so that no earlier read can fall within the pause and hold back the first one.
  vi.useFakeTimers({ now: Date.now() + 60_000 })
  fakeBridge.answer({ dnaGet: () => null })
  // Fifteen calls 13 ms apart end at 182 ms, well within the 500 ms pause; each puts the delayed
  // read off again, to 682 ms at last.
  for (let n = 0; n < 15; n++) {
    void store().loadDna()
    vi.advanceTimersByTime(13)
  }
  expect(fakeBridge.calls('dnaGet')).toHaveLength(1)
  await vi.advanceTimersByTimeAsync(3000)
  expect(fakeBridge.calls('dnaGet')).toHaveLength(2)
})

test('tool calls merge by id, else by name and time, and the newest 120 stay', () => {
  const call = (name: string, at: number, more = {}) => ({ name, at, status: 'running' as const, ...more })
  const known = [call('read', 1, { toolCallId: 'x' }), call('grep', 2)]
  const fresh = [
    call('read', 3, { toolCallId: 'x', output: 'y' }),
    call('grep', 2, { output: 'z' }),
    call('', 4),
  ]
  // The first replaces its namesake by id although the times differ, the second matches by name
  // and time, and the nameless third is dropped.
  expect(mergeToolCalls(known, fresh)).toEqual([fresh[0], fresh[1]])
  const many = Array.from({ length: 121 }, (_, at) => call('a', at))
  // Of the times 0 to 120, the call at 0 has to go.
  expect(mergeToolCalls(undefined, many)).toEqual(many.slice(1))
})

test('the detail of a subagent begins with what the ledger knows', async () => {
  const record = { id: 's1', startedAt: 5, total: 8, toolCalls: [{ name: 'a', at: 1 }] } as SubagentRecord
  fakeBridge.answer({ subagentsList: () => [record] })
  await store().loadSubagents()
  expect(store().subagentToolCalls.s1).toHaveLength(1)
  store().openSubagentDetail('s1')
  expect(store()).toMatchObject({ subagentDetailId: 's1', subagentSteps: { s1: [{ at: 5 }] } })
})

test.each([
  [{ ok: true }, 'Job launched'],
  [{ ok: false, error: 'running' }, 'Could not run the job'],
])('a job that answers %j: %s', async (answer, notice) => {
  fakeBridge.answer({ scheduleRunNow: () => answer, scheduleList: () => [{ id: 'j', lastStatus: 'ok' }] })
  useAppStore.setState({ scheduledJobs: [{ id: 'j' }] as never })
  await store().scheduleRunJobNow('j')
  expect(store().notice).toBe(notice)
  // The list is fetched again after a refusal, too.
  expect(store().scheduledJobs).toEqual([{ id: 'j', lastStatus: 'ok' }])
})

test('a skill is deleted when the user has said so, and stays listed when it cannot be', async () => {
  // Without an open folder, loading the skills would give an empty list whatever the bridge
  // answers.
  useAppStore.setState({ workspace: '/w' })
  fakeBridge.answer({ skillsDelete: () => false, skillsList: () => [{ slug: 'built-in' }] })
  const answer = vi.spyOn(window, 'confirm').mockReturnValue(false)
  await store().deleteSkill('built-in')
  expect(fakeBridge.calls('skillsDelete')).toEqual([])
  answer.mockReturnValue(true)
  await store().deleteSkill('built-in')
  expect(store()).toMatchObject({ notice: 'Could not delete skill', skills: [{ slug: 'built-in' }] })
})
