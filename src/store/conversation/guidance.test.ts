/*
 * Runs the steering actions against the store and a fake bridge, and checks what the conversation
 * shows, what the user is told and what the engine is asked. The plan tests share
 * `finishPlanning`, which stops while the run is still open; from there each test chooses whether
 * the run ends before or after the plan is answered. Whether `approve` was called decides if the
 * engine accepts that answer.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { openConversation, receive, rows } from '../../../test/support/page/conversation.ts'
import { fakeBridge } from '../../../test/support/page/fakeBridge.ts'
import { useAppStore } from '../appStore.ts'

const store = useAppStore.getState
const texts = () => rows().map(({ content }) => content)
/**
 * The first argument of each `agentRun` call, in order: after `finishPlanning`, index 0 is the
 * planning run and index 1 the one that follows the answer.
 */
const runs = () => fakeBridge.calls('agentRun').map(([run]) => run)

beforeEach(() => openConversation())

test('another task mode is told in the conversation and to the engine; one that it refuses, to the user', async () => {
  fakeBridge.answer({ agentTaskMode: () => Promise.reject(new Error('gone')) })
  store().setTaskMode('debug')
  expect(fakeBridge.calls('agentTaskMode')).toEqual([['s1', 'debug']])
  expect(rows()).toMatchObject([{ kind: 'notice', noticeKind: 'mode' }])
  // `setTaskMode` returns before the engine has answered, so the notice has to be waited for.
  await vi.waitFor(() => expect(store().notice).toBe('Task mode change failed'))
  useAppStore.setState({ session: null })
  store().setTaskMode('plan')
  // Without a session the choice still changes on the page, but the engine hears nothing: the
  // count stays at 1.
  expect([store().taskMode, fakeBridge.calls('agentTaskMode').length]).toEqual(['plan', 1])
})

const approve = () => fakeBridge.answer({ agentPlanApprove: () => ({ ok: true }) })
/**
 * Sets the task mode directly, because `setTaskMode` would add a notice row and disturb the
 * expected texts. Task mode and permission mode both stand at 'plan', so an approval has to lift
 * both. No `turn_end` is sent here.
 */
const finishPlanning = async () => {
  useAppStore.setState({ taskMode: 'plan' })
  store().setMode('plan')
  await store().sendMessage('Plan it')
  receive(
    { type: 'text_delta', text: 'First\nSecond' },
    { type: 'plan_ready', sessionId: 's1', plan: 'First\nSecond' },
  )
}

test('a plan that was the answer stands in the conversation once', async () => {
  await finishPlanning()
  expect(texts()).toEqual(['Plan it', 'First\nSecond'])
  // A plan equal to the text just streamed adds no row, while one that differs gets its own.
  receive({ type: 'plan_ready', sessionId: 's1', plan: 'Third' })
  expect(texts()).toEqual(['Plan it', 'First\nSecond', 'Third'])
})

test.each([
  ['auto', 'autoEdit', 'Plan approved. Implement it step by step'],
  ['manual', 'default', 'Plan approved — ask before each step.'],
] as const)(
  'approved (%s) after its run, a plan starts another that may write',
  async (choice, mode, text) => {
    await finishPlanning()
    receive({ type: 'turn_end' })
    approve()
    await store().approvePlan(choice)
    // The run must already carry the new modes, so they have to be changed before the message is
    // sent.
    expect(runs()[1]).toMatchObject({ mode, taskMode: 'build' })
    expect(texts().at(-1)).toContain(text)
    expect(store()).toMatchObject({ planProposal: null, settings: { permissionMode: mode } })
  },
)

test('a plan to be revised after its run starts one that finds the remarks in its queue', async () => {
  await finishPlanning()
  receive({ type: 'turn_end' })
  approve()
  await store().approvePlan('revise', 'smaller')
  expect(fakeBridge.calls('agentPlanApprove')).toEqual([['s1', 'revise', 'smaller']])
  expect(runs()[1]).toMatchObject({ mode: 'plan', taskMode: 'plan' })
  // The remarks went along with `agentPlanApprove`, so no message of the user is added for them.
  expect(texts()).toEqual(['Plan it', 'First\nSecond'])
})

test('answered while the agent still speaks, a plan is taken up by this run or starts the next', async () => {
  approve()
  await finishPlanning()
  await store().approvePlan('auto')
  // The empty queue, reported before the run ends, means that this run has taken the answer up, so
  // no second run starts.
  receive({ type: 'queued_count', n: 0 }, { type: 'turn_end' })
  expect(runs()).toHaveLength(1)

  await store().sendMessage('Another plan')
  await store().approvePlan('auto')
  receive({ type: 'turn_end' })
  // No empty queue was reported this time, so the end of the run starts another: the first plan,
  // the second plan and the work on it make three.
  expect(runs()).toHaveLength(3)
})

test('an answer that the engine refuses reaches the agent as a message', async () => {
  await finishPlanning()
  receive({ type: 'turn_end' })
  // In a replacement string of `String.replace`, `$&` would stand for the matched text. The
  // remarks have to arrive as they were typed.
  await store().approvePlan('revise', 'costs $& less')
  expect(texts().at(-1)).toBe('Revise the plan: costs $& less')
})

test('the engine ends the planning between two runs', async () => {
  await finishPlanning()
  receive({ type: 'turn_end' }, { type: 'task_mode', taskMode: 'build' })
  expect(store().taskMode).toBe('build')
})

test('a goal is set, told and dropped, and the agent reads nothing of it', async () => {
  fakeBridge.answer({ goalSet: () => ({ ok: true }), goalClear: () => ({ ok: true }) })
  // Only blanks count as no objective, so this call tells that there is no goal and sets none.
  await store().setGoal(' ')
  await store().setGoal(' Ship the login ')
  expect(store().notice).toBe('Goal set: Ship the login')
  receive({ type: 'goal_progress', goal: 'Ship the login', pct: 40, note: '' })
  await store().setGoal('')
  // One row for each `setGoal` call. The percentage in the last comes from the progress event
  // between them.
  expect(texts()).toEqual([
    'No active goal. Type /goal <objective> to set a goal the agent will track.',
    'Goal set: “Ship the login”',
    'Active goal: “Ship the login” — 40%',
  ])
  await store().clearGoal()
  expect([store().activeGoal, fakeBridge.calls('goalClear')]).toEqual([null, [['s1']]])
  await store().sendMessage('Go on')
  // The three rows about the goal are missing from what the run is given, and none of them has
  // become the title.
  expect(runs()[0]?.messages.map(({ content }) => content)).toEqual(['Go on'])
  expect(store().session?.title).toBe('Go on')
})

test('a review reads what is saved, and one that fails leaves the last on screen', async () => {
  store().appendReplyRow('Newest')
  const finding = { severity: 'high', file: 'a.ts', line: 1, title: 'Broken' }
  fakeBridge.answer({ agentReviewRun: () => ({ ok: true, findings: [finding], summary: 'One' }) })
  await store().runReview()
  // The order matters: the review reads the saved conversation, so saving has to come first.
  expect(fakeBridge.called().slice(-2)).toEqual(['saveSession', 'agentReviewRun'])
  expect(store()).toMatchObject({
    notice: 'Review complete: 1 findings',
    lastReview: { findings: [finding] },
  })
  fakeBridge.answer({ agentReviewRun: () => ({ ok: false, findings: [] }) })
  await store().runReview()
  // The summary is still that of the earlier review, as a failure must not overwrite it.
  expect(store()).toMatchObject({ notice: 'Review failed', lastReview: { summary: 'One' } })
})

test('a recap is named after the conversation, in either script', async () => {
  openConversation({ title: 'Login: the/new صفحة' })
  fakeBridge.answer({ agentRecap: () => ({ ok: true, markdown: '# Done' }) })
  // Keeps the test from starting a download, and records the link so that its file name can be
  // read.
  const click = vi.spyOn(HTMLAnchorElement.prototype, 'click').mockReturnValue()
  await store().exportRecap()
  expect(click.mock.contexts).toMatchObject([{ download: 'Login-the-new-صفحة-recap.md' }])
  fakeBridge.answer({ agentRecap: () => ({ ok: false, error: 'none' }) })
  await store().exportRecap()
  expect(store().notice).toBe('No recap yet — run the agent first')
})

test.each([
  ['', 'Tool profile: balanced — choose essential, balanced or full.', 'balanced'],
  [
    'ESSENTIAL',
    'Tool profile set to essential — the next run advertises the matching tool set.',
    'essential',
  ],
  ['balanced', 'Tool profile is already balanced.', 'balanced'],
])('the tool profile %j', (name, text, profile) => {
  store().switchToolProfile(name)
  expect(texts()).toEqual([text])
  expect(store().settings.agent.toolProfile).toBe(profile)
  // The name is put in lower case before it is checked, hence "huge" in the notice.
  store().switchToolProfile('Huge')
  expect(store().notice).toBe('Unknown tool profile "huge" — use essential, balanced or full.')
})
