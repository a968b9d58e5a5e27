/*
 * Follows runs from their start to their end: refusal, stop, silence, resumption, continuation and
 * compaction. Most tests send a message or call a run action, let `receive` or fake timers move
 * the run on, and then check the store and the `agentRun` requests that the bridge recorded.
 * Starting, stopping and giving up share the store's `running` flag and the record of the current
 * run, so several tests repeat a call or send late events to show that a run starts or ends once.
 * The last cases call `rowsToSend` directly.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { ChatMessage, SessionRecord } from '../../../shared/session.ts'
import { openConversation, plainRows, receive, rows } from '../../../test/support/page/conversation.ts'
import { fakeBridge } from '../../../test/support/page/fakeBridge.ts'
import { useToasts } from '../../lib/toasts.ts'
import { useAppStore } from '../appStore.ts'
import { readActiveRun } from '../run/activeRun.ts'
import { rowsToSend } from '../run/params.ts'
import { lastUserTask } from '../run/report.ts'

const store = useAppStore.getState
const toasts = () => useToasts.getState().map(({ title }) => title)
const sent = () => fakeBridge.calls('agentRun').map(([params]) => params)
/**
 * Returns a function, so the rejected promise comes into being only when the bridge is called and
 * does not go unhandled before that.
 */
const refuse = (text: string) => () => Promise.reject(new Error(text))

beforeEach(() => openConversation())

test('the first message names the conversation and starts a run with it', async () => {
  // Sixty characters exceed the title's limit of 48, so the title is the first 48 and an ellipsis,
  // while the message keeps its full length.
  const text = 'x'.repeat(60)
  await store().sendMessage(text)
  expect(store().session?.title).toBe(`${'x'.repeat(48)}…`)
  expect(sent()).toEqual([
    {
      task: 'chat',
      sessionId: 's1',
      messages: [{ ...rows()[0], streaming: false }],
      model: { provider: 'anthropic', model: 'claude-sonnet-5.5' },
      mode: 'default',
      taskMode: 'build',
      workspace: '/w',
      mcpServers: [],
    },
  ])
  // The run is counted when it starts, before any tokens are reported.
  expect(store().settings.usageLog).toMatchObject([{ runs: 1, tokens: 0 }])
  expect(store().running).toBe(true)
})

test.each([
  ['a folder', { workspace: '' }, 'Open a folder first', false],
  ['a key', { providers: {} }, 'This provider has no API key', true],
  [
    'an address',
    { model: { provider: 'custom', model: 'm' } },
    'Set the base URL for the custom provider',
    true,
  ],
  [
    'a model',
    { model: { provider: 'none', model: '' }, providers: { ollama: { enabled: false } } },
    'No model is selected',
    false,
  ],
])('without %s nothing starts, and the message is not sent', async (_, lacking, notice, opens) => {
  // The folder lies beside the settings in the store, so it is split off. Cases that do not name
  // one get '/w' and fail for their own reason.
  const { workspace = '/w', ...settings } = lacking as { workspace?: string }
  useAppStore.setState((s) => ({ workspace, settings: { ...s.settings, ...settings } }))
  // The model is checked before the row is added, so a refusal leaves neither a row nor a counted
  // run, and the caller can keep the text.
  expect(await store().sendMessage('Hi')).toBe(false)
  expect(store().notice).toContain(notice)
  expect(store()).toMatchObject({ running: false, settingsOpen: opens })
  expect(store().settings.usageLog).toEqual([])
  expect(rows()).toEqual([])
  expect(sent()).toEqual([])
})

test('two quick calls start one run', async () => {
  // `runAgent` sets `running` before it first waits, so the second call finds it set and returns.
  await Promise.all([store().runAgent('chat'), store().runAgent('chat')])
  expect(sent()).toHaveLength(1)
})

test('a refused run leaves the page idle and tells why', async () => {
  fakeBridge.answer({ agentRun: refuse('402 Insufficient credits') })
  await store().sendMessage('Hi')
  expect(store()).toMatchObject({ running: false, runStartedAt: null })
  expect(store().notice).toMatch(/^Insufficient credits: add balance/)
  // Ending the run locally also clears the note of the active run, so a refused run is not offered
  // for resuming.
  expect(localStorage).toHaveLength(0)
})

test('a stop that the engine does not confirm still ends the run here, once', async () => {
  fakeBridge.answer({ agentAbort: refuse('gone') })
  await store().sendMessage('Hi')
  // The text may still be buffered when the stop comes. The local ending flushes it, so 'half'
  // stays as a finished reply.
  store().ingestAgentEvent({ type: 'text_delta', text: 'half' })
  await store().abortAgent()
  // `running` is false by now, so this call returns before it makes a report, and a single toast
  // remains.
  await store().abortAgent()
  expect(store().notice).toBe('The engine did not confirm the stop — the UI was stopped locally.')
  expect(toasts()).toEqual([expect.stringMatching(/^Stopped · /)])
  expect(rows().at(-1)).toMatchObject({ content: 'half', streaming: false })

  // Compares the whole state: once the run has been left, its late events must change nothing.
  const before = store()
  receive({ type: 'text_delta', text: 'late' }, { type: 'aborted' }, { type: 'turn_end' })
  expect(store()).toEqual(before)
})

test('a quiet run is reported, and given up after ten minutes', async () => {
  // Comes before the message, so that the run's start time and the watchdog use the fake clock.
  vi.useFakeTimers()
  await store().sendMessage('Hi')
  vi.advanceTimersByTime(25_000)
  expect(store().runRecovery?.phase).toBe('stalled')
  vi.advanceTimersByTime(20_000)
  expect(store().runRecovery?.phase).toBe('recovering')
  receive({ type: 'heartbeat', phase: 'streaming' })
  expect(store().runRecovery).toBe(null)
  // Silence is counted anew from the heartbeat, so these 602 seconds alone pass the ten-minute
  // limit. The earlier 45 seconds were cleared by it.
  vi.advanceTimersByTime(602_000)
  expect(store()).toMatchObject({ running: false, continueHint: { task: 'Hi', reason: 'error' } })
  expect(store().lastTaskReport).toMatchObject({ outcome: 'aborted', stopReason: 'renderer_watchdog' })
  expect(store().lastTaskReport?.durationMs).toBeGreaterThan(600_000)
})

test('a run goes on after the machine has slept for hours', async () => {
  vi.useFakeTimers()
  await store().sendMessage('Hi')
  // Moves the clock without firing timers, as sleep does. The jump of three hours must not count
  // as silence of the engine.
  vi.setSystemTime(Date.now() + 3 * 3_600_000)
  vi.advanceTimersByTime(4000)
  expect(store()).toMatchObject({ running: true, runRecovery: null })
})

test('a run that the page has not lived to see the end of can be resumed', async () => {
  vi.useFakeTimers()
  await store().sendMessage('Add tests')
  // The note is not there at once, but is found nine seconds later.
  expect(readActiveRun()).toBe(null)
  vi.advanceTimersByTime(9000)
  const resumableRun = readActiveRun()
  expect(resumableRun).toMatchObject({ task: 'Add tests', sessionId: 's1', workspace: '/w' })

  // Stands in for a page that was loaded again, with the note it found put into the store.
  openConversation()
  useAppStore.setState({ running: false, resumableRun })
  await store().resumeTask()
  expect(rows()[0]?.content).toBe(
    '[RESUMED after interruption] Continue exactly where you stopped — completed work is saved, do not redo it.\n\nAdd tests',
  )
  receive({ type: 'turn_end' })
  // Waits as long as the first note took to appear, which shows that none is written after the run
  // has ended.
  vi.advanceTimersByTime(9000)
  expect(readActiveRun()).toBe(null)
})

test('an interrupted run goes on in its own conversation and folder', async () => {
  const { session } = store()
  const old = {
    ...session,
    id: 's0',
    workspace: '/old',
    messages: [{ id: 'u', role: 'user', content: 'What was said before', timestamp: 1 }],
  } as SessionRecord
  fakeBridge.answer({ loadSession: () => old, workspaceSet: () => ({ ok: true }), readDir: () => null })
  const resumableRun = { task: 'Add tests', sessionId: 's0', workspace: '/old', at: 1 }
  // The old conversation must be in this list: `resumeTask` looks it up there, and would otherwise
  // send into the open one.
  useAppStore.setState({ sessions: [old], resumableRun })
  // A second click is one too many.
  await Promise.all([store().resumeTask(), store().resumeTask()])
  const [[request] = []] = fakeBridge.calls('agentRun')
  // The folder is entered before the conversation is opened, since a run takes place in whatever
  // folder is open.
  expect(request).toMatchObject({ sessionId: 's0', workspace: '/old' })
  // The resumed message begins with a preface, so only the last line of each text is compared.
  expect(request?.messages.map(({ content }) => content.split('\n').at(-1))).toEqual([
    'What was said before',
    'Add tests',
  ])
})

test('going on sends the task that has stopped, not the last message', async () => {
  useAppStore.setState({ continueHint: { task: 'Old task', reason: 'compacted' } })
  await store().continueTask()
  expect(rows()[0]?.content).toMatch(/^\[CONTINUE\] .+\n\nOld task$/)
  // The preface is not part of the task, so going on again would not pile up prefaces.
  expect(lastUserTask(rows())).toBe('Old task')
  await store().continueTask()
  expect(store().notice).toBe('The agent is busy — wait for the current run')
})

test('a word that the program has answered by itself is no message to the model', async () => {
  // No command of the page, so it starts a run. `command_answered` then marks it as settled
  // without the model, which keeps it out of later requests.
  await store().sendMessage('/shipp')
  receive(
    { type: 'sys_notice', kind: 'sys', text: 'Unknown' },
    { type: 'command_answered' },
    { type: 'turn_end' },
  )
  await store().sendMessage('Hello')
  const typed = sent()
    .at(-1)
    ?.messages.filter(({ role }) => role === 'user')
  expect(typed?.map(({ content }) => content)).toEqual(['Hello'])
})

test('after a compaction the next run reads the summary and what was said since', async () => {
  await store().sendMessage('First')
  // The turn has to end first, because `compact` refuses while a run is going.
  receive({ type: 'text_delta', text: 'a' }, { type: 'turn_end' })
  for (const summary of ['old', 'new']) {
    await store().compact()
    receive({ type: 'compaction_done', summary }, { type: 'turn_end' })
  }
  await store().sendMessage('Second')
  expect(
    sent()
      .at(-1)
      ?.messages.map(({ content }) => content),
  ).toEqual(['[Compacted context]\nnew', 'Second'])
  // The page still shows the older rows, seven in all, though the request carried just two
  // messages.
  expect(plainRows()).toHaveLength(7)
})

/**
 * The content repeats the id, so the expected lists can name rows by id.
 */
const row = (id: string, more: Partial<ChatMessage> = {}): ChatMessage => ({
  id,
  role: 'user',
  content: id,
  timestamp: 1,
  ...more,
})
// Being marked 'queued' does not hold a row back: 'b' is sent, while 'held' is left out because
// its id is in the list of held rows. When no row remains, a compaction still gets a text to send.
test.each([
  [
    'all that was said, also into an earlier run',
    [row('a', { model: 'steer' }), row('b', { model: 'queued' })],
    ['a', 'b'],
  ],
  ['nothing that the engine still holds', [row('a'), row('held', { model: 'queued' }), row('sys:c')], ['a']],
  [
    'a text of its own, when there is nothing else',
    [row('held', { model: 'queued' })],
    [expect.stringMatching(/^Summarize/)],
  ],
])('the rows of a run: %s', (_, all, expected) => {
  expect(rowsToSend(all, 'compact', 'en', ['held']).map(({ content }) => content)).toEqual(expected)
})
