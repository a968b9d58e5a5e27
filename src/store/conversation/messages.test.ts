/*
 * Plays the sending of messages through the store's own actions, with a faked bridge in place of
 * the engine and agent events fed in by hand. A test first sets the bridge answers it needs, then
 * awaits store actions, then passes events to `receive`, and compares rows, store state and
 * recorded bridge calls. The order matters, because `sendMessage` chooses its path by `running`:
 * the first message starts a run, and one sent before that run ends goes to the queue.
 */
import { beforeEach, expect, test } from 'vitest'
import type { ChatMessage, SessionRecord } from '../../../shared/session.ts'
import { openConversation, plainRows, receive, rows } from '../../../test/support/page/conversation.ts'
import { fakeBridge } from '../../../test/support/page/fakeBridge.ts'
import { useAppStore } from '../appStore.ts'
import { NO_USAGE } from '../state/conversation.ts'

/**
 * The getter itself, not a snapshot: `store()` reads the state anew, so a check after an action
 * sees what the action has set.
 */
const store = useAppStore.getState
beforeEach(() => openConversation())

/** What the newest run was given to read. */
const sentTexts = () =>
  fakeBridge
    .calls('agentRun')
    .at(-1)?.[0]
    .messages.map(({ content }) => content)

test('a message sent during a run waits in the queue, below the reply that is being written', async () => {
  // Needed for the second message to stay: a `queueSend` without an answer fails, and the row is
  // taken out again.
  fakeBridge.answer({ queueSend: () => 1 })
  await store().sendMessage('First')
  store().ingestAgentEvent({ type: 'text_delta', text: 'so far' })
  // Comments go only into a message that starts a run, so they must survive the queued one and
  // come along with 'Third'.
  useAppStore.setState({ artifactComments: ['bigger'] })
  await store().sendMessage('Second', ['data:image/png;base64,'])
  receive({ type: 'text_delta', text: ' and on' })
  expect(fakeBridge.calls('queueSend')).toEqual([['s1', 'Second']])
  // ' and on' came after 'Second' was added and still joins the reply above it, since the engine
  // has not taken the message yet.
  expect(rows().map(({ content, model }) => [content, model])).toEqual([
    ['First', undefined],
    ['so far and on', 'anthropic/claude-sonnet-5.5'],
    ['Second', 'queued'],
  ])
  expect(store()).toMatchObject({ queuedItems: ['Second'], queuedCount: 1, artifactComments: ['bigger'] })

  // The engine takes the message, and what is said now answers it.
  receive({ type: 'queued_count', n: 0 }, { type: 'text_delta', text: 'more' })
  expect(rows().map(({ content }) => content)).toEqual(['First', 'so far and on', 'Second', 'more'])

  // Ends the run, so that 'Third' starts a new one instead of joining the queue.
  receive({ type: 'aborted' }, { type: 'turn_end' })
  await store().sendMessage('Third')
  expect(sentTexts()).toEqual([
    'First',
    'so far and on',
    'Second',
    'more',
    'Third\n\n[artifact feedback]\n1. bigger',
  ])
})

test('a conversation is named for its first message, whatever was commanded before', async () => {
  // Leaves a command row in the conversation. The search for an earlier message skips such rows,
  // so the next text still counts as the first.
  store().appendTyped('/commit')
  await store().sendMessage('Fix the login')
  expect(store().session?.title).toBe('Fix the login')
})

test('what the user says is on its way to the disk before the agent has it', async () => {
  fakeBridge.answer({ queueSend: () => 1 })
  await store().sendMessage('First')
  await store().sendMessage('Second')
  // Keeps the order of the calls but drops others, such as the `flowsHit` lookup that runs beside
  // them.
  const ways = fakeBridge.called().filter((member) => /^(saveSession|agentRun|queueSend)$/.test(member))
  expect(ways).toEqual(['saveSession', 'agentRun', 'saveSession', 'queueSend'])
})

test('what was sent while the last answer was being written has its turn after it', async () => {
  fakeBridge.answer({ queueSend: () => 1 })
  await store().sendMessage('First')
  await store().sendMessage('Second')
  receive({ type: 'message_end', usage: NO_USAGE, stopReason: 'end_turn' }, { type: 'turn_end' })
  expect(fakeBridge.calls('agentRun')).toHaveLength(2)
  // 'Second' is still held by the engine, which will read it from its queue. Sending it in the
  // request too would give it to the model twice.
  expect(sentTexts()).toEqual(['First'])
  // The engine takes it from its queue.
  receive({ type: 'queued_count', n: 0 })
  // Nothing waits any more, so this end of a turn starts no third run.
  receive({ type: 'message_end', usage: NO_USAGE, stopReason: 'end_turn' }, { type: 'turn_end' })
  expect(store()).toMatchObject({ running: false, queuedItems: [] })
  expect(fakeBridge.calls('agentRun')).toHaveLength(2)

  await store().sendMessage('Third')
  expect(sentTexts()).toEqual(['First', 'Second', 'Third'])
})

test('a message that could not be queued leaves no trace, and a command is not for a working agent', async () => {
  await store().sendMessage('First')
  // Commands are not looked up during a run. The queue refuses a text that begins with a slash,
  // without a notice.
  await store().sendMessage('/compact')
  expect(store().notice).toBe(null)
  // `queueSend` has no answer here, so the row that was added beforehand is removed again and the
  // user is told.
  await store().sendMessage('Second')
  expect(store()).toMatchObject({ notice: 'Could not queue the message', queuedItems: [], queuedCount: 0 })
  expect(rows()).toHaveLength(1)
})

test('a message that is taken back never reaches the model; one that was read stays', async () => {
  const waiting = ['Second', 'Third']
  // 'Fourth' is missing from the list, so the bridge refuses to take it back, as for a message
  // already read.
  fakeBridge.answer({ queueSend: () => 1, queueRemove: (_, text) => waiting.includes(text) })
  await store().sendMessage('First')
  for (const text of ['Second', 'Third', 'Fourth']) await store().sendMessage(text)
  // The index counts waiting messages from zero, not rows: 1 is 'Third' here, and 'Fourth' once
  // 'Third' is gone.
  await store().dismissQueued(1)
  expect(fakeBridge.calls('queueRemove')).toEqual([['s1', 'Third']])
  expect(store()).toMatchObject({ queuedItems: ['Second', 'Fourth'], queuedCount: 2 })
  await store().dismissQueued(1)
  expect(rows().map(({ content }) => content)).toEqual(['First', 'Second', 'Fourth'])
  expect(store().notice).toBe('The agent has read this message already')
})

test('what waits when a run is stopped still shows when the conversation is opened again', async () => {
  // Keeps saved records by id, so that `openSession` gets back what was saved while 'Second' was
  // waiting.
  const disk = new Map<string, SessionRecord>()
  fakeBridge.answer({
    queueSend: () => 1,
    saveSession: (record) => disk.set(record.id, record),
    loadSession: (id) => disk.get(id),
  })
  await store().sendMessage('First')
  await store().sendMessage('Second')
  await store().newSession()
  expect(store().queuedItems).toEqual([])
  await store().openSession('s1')
  expect(store()).toMatchObject({ queuedItems: ['Second'], queuedCount: 1 })
})

test('a steer is pending until the agent has read it', async () => {
  fakeBridge.answer({ agentSteer: () => ({ ok: true, n: 1 }) })
  // Without a run this returns false before reaching the bridge, so 'too early' is missing from
  // the calls below.
  await store().sendSteer('too early')
  await store().sendMessage('First')
  await store().sendSteer(' left ')
  expect(fakeBridge.calls('agentSteer')).toEqual([['s1', 'left']])
  // The bridge's answer means only that the steer was accepted. The flag stays until
  // `steer_injected` reports that it was read.
  expect(store().steerPending).toBe(true)
  receive({ type: 'steer_injected', text: 'left' })
  expect(store().steerPending).toBe(false)
})

test('a prompt that comes again and again is offered as a flow', async () => {
  fakeBridge.answer({ flowsHit: () => ({ suggest: true }) })
  await store().sendMessage(' Ship it ')
  expect(store().flowSuggest).toEqual({ text: 'Ship it' })
})

// The last column is the model after the command, undefined where nothing was switched. Only the
// successful switch leaves a row; the other answers are just notices.
test.each([
  ['/model gpt-5.5', 'Model switched to openai/gpt-5.5 — the next run uses it.', 'openai/gpt-5.5'],
  ['/MODEL nosuch', 'No installed model matches "nosuch".', undefined],
  ['/model', 'Open the model picker, or type /model followed by a model name.', undefined],
])('%s', async (typed, answer, model) => {
  await store().sendMessage(typed)
  expect(store().notice).toBe(answer)
  expect(store().session?.model).toBe(model)
  expect(plainRows()).toEqual(model ? [{ role: 'assistant', content: answer, model: 'system-status' }] : [])
  expect(store().settings.model.provider).toBe(model ? 'openai' : 'anthropic')
})

test('a command that the page does not know is a message', async () => {
  // No command matches, so the text takes the ordinary path and starts a run.
  await store().sendMessage('/ship it')
  expect(rows()[0]?.content).toBe('/ship it')
  expect(fakeBridge.calls('agentRun')).toHaveLength(1)
})

test('a message from a phone stands in the conversation as one that was typed here', async () => {
  await store().sendMessage('First')
  // Belongs to a conversation that is not open, so it must leave no row here.
  store().messageQueued({ sessionId: 'another', text: 'Elsewhere' })
  store().messageQueued({ sessionId: 's1', text: 'Second' })
  expect(rows().map(({ content, model }) => [content, model])).toEqual([
    ['First', undefined],
    ['Second', 'queued'],
  ])
  // The agent has not read it: the next run begins with it.
  receive({ type: 'turn_end' })
  await expect.poll(() => fakeBridge.calls('agentRun')).toHaveLength(2)
})

test('an agent that a phone has set to work reads what the phone has sent, and then what is typed here', async () => {
  const reply = { role: 'assistant', kind: 'text', streaming: true } as const
  const sent = { role: 'user', from: 'user', model: 'queued' } as const
  const said: ChatMessage[] = [
    { id: 'r1', timestamp: 1, content: 'On', ...reply },
    { id: 'r2', timestamp: 2, content: 'From the phone', ...sent },
  ]
  // The engine answers that a run is already going: its rows go above the local message, and
  // `unread` names those that it has yet to read.
  fakeBridge.answer({ agentRun: () => ({ startedAt: 1, rows: said, unread: ['r2'] }) })
  await store().sendMessage('From here')
  // Continues 'On' to 'On it', although two waiting messages now stand below that reply.
  receive({ type: 'text_delta', text: ' it' })
  // The start time is the engine's, not the moment at which this page asked.
  expect(store()).toMatchObject({ runStartedAt: 1, queuedItems: ['From the phone', 'From here'] })
  receive({ type: 'queued_count', n: 0 }, { type: 'text_delta', text: 'Both.' })
  expect(store().queuedItems).toEqual([])
  expect(rows().map(({ content }) => content)).toEqual(['On it', 'From the phone', 'From here', 'Both.'])
})
