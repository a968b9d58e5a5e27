/*
 * Drives the store's conversation actions and checks two sides: the state that the store shows,
 * and the records left in a map that answers for the disk behind the bridge. A new map with
 * conversations a and b, one user row each, is made before each test, which may then replace
 * single bridge answers to bring about a slow load, a full disk or an agent at work elsewhere.
 * Delayed saves and the following of outside runs wait on the clock, so their tests use fake
 * timers. A save is skipped while the session object and its running state are those last read or
 * saved, so a test that needs one changes either first.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { SessionRecord } from '../../../shared/session.ts'
import { fakeBridge } from '../../../test/support/page/fakeBridge.ts'
import { useToasts } from '../../lib/toasts.ts'
import { useAppStore } from '../appStore.ts'
import { PAGE_DEFAULT_SETTINGS } from '../state.ts'
import { setDraftText, useDraft } from './draft.ts'

/**
 * Called anew for each look: a state object kept from before an action would still hold the old
 * values.
 */
const store = useAppStore.getState
let disk: Map<string, SessionRecord>

/**
 * The totals and messageCount stay as given here, even when other rows are passed in; they are
 * counted from the rows only when the store saves.
 */
const conversation = (id: string, more: Partial<SessionRecord> = {}): SessionRecord => ({
  id,
  title: id,
  createdAt: 1,
  updatedAt: 1,
  messageCount: 1,
  totalTokens: 0,
  totalCostUsd: 0,
  messages: [{ id: `${id}1`, role: 'user', content: 'Hi', timestamp: 1 }],
  todos: [],
  ...more,
})

beforeEach(() => {
  disk = new Map(['a', 'b'].map((id) => [id, conversation(id)]))
  fakeBridge.answer({
    loadSession: (id) => disk.get(id) ?? null,
    saveSession: (record) => disk.set(record.id, record),
    deleteSession: (id) => disk.delete(id),
    listSessions: () => [...disk.values()],
    agentAbort: () => undefined,
  })
})

test('many changes in a moment give one save, with all of them', () => {
  vi.useFakeTimers()
  useAppStore.setState({ session: conversation('c') })
  for (const text of ['1', '2', '3']) {
    store().appendReplyRow(text)
    vi.advanceTimersByTime(100)
  }
  expect(disk.has('c')).toBe(false)
  // The first change starts the clock and later ones leave it alone: 300 + 700 reaches its 1000
  // ms. A clock restarted by each change would be due only at 1200.
  vi.advanceTimersByTime(700)
  expect(fakeBridge.calls('saveSession')).toHaveLength(1)
  expect(disk.get('c')).toMatchObject({ messageCount: 4 })
})

test('the totals of a saved conversation are those of its rows', async () => {
  const usage = { inputTokens: 10, outputTokens: 5, costUsd: 0.5 }
  const row = { role: 'assistant', content: 'x', timestamp: 1, usage } as const
  const messages = [
    { ...row, id: '1' },
    { ...row, id: '2', streaming: true },
  ]
  useAppStore.setState({ session: conversation('c', { messages }) })
  await store().saveSessionNow()
  // Two rows of 10 + 5 tokens and 0.5 dollars each. The record started with totals of 0, so these
  // numbers can only come from the rows.
  expect(disk.get('c')).toMatchObject({ totalTokens: 30, totalCostUsd: 1, messageCount: 2 })
  expect(disk.get('c')?.messages[1]?.streaming).toBe(false)
  // A save puts its own entry into the list without reading the disk again, which is why a and b
  // are not in it.
  expect(store().sessions.map(({ id }) => id)).toEqual(['c'])
})

test('another conversation saves the open one first, but only if it has changed', async () => {
  await store().openSession('a')
  await store().openSession('b')
  // Opening remembers the loaded session object as saved, so leaving it untouched writes nothing.
  expect(fakeBridge.calls('saveSession')).toEqual([])
  store().appendReplyRow('more')
  await store().newSession()
  expect(disk.get('b')?.messages.map(({ content }) => content)).toEqual(['Hi', 'more'])
  expect(store().session).toMatchObject({ title: 'New session', messages: [] })
  // A conversation without messages is not written, so the new one adds no record.
  expect(disk.size).toBe(2)
})

test('a run that is left behind is stopped after its rows were saved', async () => {
  await store().openSession('a')
  store().appendReplyRow('half an answer')
  useAppStore.setState({ running: true, runStartedAt: 5, taskMode: 'plan', queuedItems: ['next'] })
  await store().newSession()
  const called = fakeBridge.called()
  // The save has to read the state while the run still counts as running: that is how the record
  // learns that an agent was at work.
  expect(called.indexOf('saveSession')).toBeLessThan(called.indexOf('agentAbort'))
  expect(store()).toMatchObject({ running: false, runStartedAt: null, taskMode: 'build', queuedItems: [] })
})

test('an agent that a phone has started is followed in the open conversation, and leaves the rest of it alone', async () => {
  vi.useFakeTimers()
  let since: number | null = 7
  fakeBridge.answer({ outsideRunSince: () => since })
  await store().openSession('a')
  // A start time without running marks a run that this window did not start. This pair is what
  // sets off the look every 2000 ms.
  expect(store()).toMatchObject({ running: false, runStartedAt: 7 })
  store().addArtifactComment('bigger')
  const rows = (...texts: string[]) =>
    texts.map((content, at) => ({ id: `a${at}`, role: 'user' as const, content, timestamp: 1 }))
  // Following saves the open conversation first. That must not overwrite these rows, and it does
  // not as long as the open session is still the object that was read.
  disk.set('a', conversation('a', { messages: rows('Hi', 'Looking') }))
  await vi.advanceTimersByTimeAsync(2000)
  expect(store().session?.messages).toHaveLength(2)

  since = null
  disk.set('a', conversation('a', { messages: rows('Hi', 'Looking', 'Done') }))
  // Looks at once instead of waiting for the next round. With no outside run left, no further look
  // is planned, hence the timer count of 0 below.
  await store().sessionChanged('a')
  expect(store()).toMatchObject({ runStartedAt: null, artifactComments: ['bigger'] })
  expect(store().session?.messages).toHaveLength(3)
  expect(vi.getTimerCount()).toBe(0)
})

test('what is written for one conversation is not sent in another, but waits for it', async () => {
  fakeBridge.answer({ agentRun: () => undefined })
  const providers = { anthropic: { apiKey: 'masked' } }
  useAppStore.setState({ settings: { ...PAGE_DEFAULT_SETTINGS, providers }, workspace: '/w' })
  await store().openSession('a')
  store().addArtifactComment('bigger')
  setDraftText('And then')
  await store().openSession('b')
  expect(useDraft.getState().text).toBe('')
  await store().sendMessage('Go on')
  const [request] = fakeBridge.calls('agentRun').at(-1) ?? []
  // The request holds the one row of b and the new message; the comment made in a must not be
  // among them.
  expect(request?.messages.map(({ content }) => content)).toEqual(['Hi', 'Go on'])

  await store().openSession('a')
  expect(store().artifactComments).toEqual(['bigger'])
  expect(useDraft.getState().text).toBe('And then')
})

test('a first message that was not sent waits for the next new conversation', async () => {
  setDraftText('Build')
  await store().newSession()
  // A draft for a conversation that has no messages yet is not bound to its id: it passes over a
  // and turns up in the next new one.
  expect(useDraft.getState().text).toBe('Build')
  await store().openSession('a')
  expect(useDraft.getState().text).toBe('')
  await store().newSession()
  expect(useDraft.getState().text).toBe('Build')
})

test('a deleted conversation does not come back', async () => {
  vi.useFakeTimers()
  await store().openSession('a')
  store().appendReplyRow('more')
  // The added row has a save pending. While the deletion runs, saves of this id are refused, and
  // moving on to a new conversation clears the timer, so nothing writes the record back.
  await store().deleteSession('a')
  await vi.runAllTimersAsync()
  expect([...disk.keys()]).toEqual(['b'])
  expect(store().session?.messages).toEqual([])
  expect(store().sessions.map(({ id }) => id)).toEqual(['b'])
})

test('after all conversations are deleted, the next message leaves one', async () => {
  vi.useFakeTimers()
  fakeBridge.answer({
    secClearSessions() {
      // Counted before the map is emptied; afterwards it would be 0.
      const removed = disk.size
      disk.clear()
      return { ok: true, removed }
    },
  })
  await store().openSession('a')
  store().appendReplyRow('more')
  expect(await store().clearSessions()).toEqual({ ok: true, removed: 2 })
  await vi.runAllTimersAsync()
  expect(disk.size).toBe(0)
  store().appendReplyRow('new')
  await vi.runAllTimersAsync()
  expect(store().sessions).toHaveLength(1)
  expect(disk.size).toBe(1)
})

test('an old record that knows only its totals shows them', async () => {
  disk.set('old', conversation('old', { totalTokens: 12_000, totalCostUsd: 0.04 }))
  await store().openSession('old')
  // No row carries usage, so the sum is 0 and the record's totals are used instead. They do not
  // tell input from output, so all tokens count as input.
  expect(store().sessionUsage).toEqual({ inputTokens: 12_000, outputTokens: 0, costUsd: 0.04 })
})

test('an opened conversation fills the context window with its last call, not with all of its last run', async () => {
  const call = { provider: 'openai', model: 'm', outputTokens: 10, costUsd: 0 } as const
  const attempts = [
    { ...call, inputTokens: 1000 },
    { ...call, inputTokens: 1200 },
  ]
  const usage = { inputTokens: 2200, outputTokens: 20, costUsd: 0, attempts }
  const messages = [{ id: 'r', role: 'assistant', content: 'x', timestamp: 1, usage } as const]
  disk.set('a', conversation('a', { messages }))
  await store().openSession('a')
  // The run's two calls add up to 1000 + 1200 = 2200 input tokens, which is right for the session.
  // The context window gets the last attempt alone, 1200.
  expect(store()).toMatchObject({ lastTurnUsage: { inputTokens: 1200 }, sessionUsage: { inputTokens: 2200 } })
})

test('the conversation chosen last is the one that opens', async () => {
  let answer = (_: unknown) => {}
  fakeBridge.answer({ loadSession: () => new Promise((resolve) => (answer = resolve)) })
  const slow = store().openSession('a')
  // The load is asked for only after a save has been awaited, so answer holds the real resolver
  // only from here on.
  await vi.waitFor(() => expect(fakeBridge.calls('loadSession')).toHaveLength(1))
  await store().newSession('Mine')
  answer(disk.get('a'))
  // The late answer must be fully handled before the check. It finds that the count of switches
  // has grown since its own choice, and gives up.
  await slow
  expect(store().session?.title).toBe('Mine')
})

test('a conversation moves into a worktree and back', async () => {
  const found = { name: 'fix', path: '/w/.trees/fix', branch: 'varova/fix', createdAt: 1 }
  fakeBridge.answer({ worktreeResolve: (_, name) => (name === 'fix' ? found : null) })
  await store().newSession()
  expect(await store().setSessionWorktree('fix')).toBe(false)
  expect(store().notice).toBe('Open a project folder first')
  useAppStore.setState({ workspace: '/w' })
  expect(await store().setSessionWorktree('none')).toBe(false)
  expect(store().notice).toBe('Worktree not found: none')
  expect(await store().setSessionWorktree('fix')).toBe(true)
  // The conversation keeps only the name, path and branch of a worktree.
  const { createdAt, ...worktree } = found
  expect(store().session?.worktree).toEqual(worktree)
  expect(store().notice).toBe('This chat now runs in: fix (varova/fix)')
  expect(await store().setSessionWorktree('')).toBe(true)
  // The key itself is removed, not set to undefined.
  expect(store().session).not.toHaveProperty('worktree')
})

test('a conversation that was left while its agent worked says so, and offers to go on', async () => {
  await store().openSession('a')
  useAppStore.setState({ running: true })
  // The rows of a have not changed, but its running state has, and that alone is enough for a
  // save. The record then carries atWork.
  await store().openSession('b')
  expect(store().continueHint).toBe(null)
  await store().openSession('a')
  // The notice is added when the record is opened, because the stored mark says that an agent was
  // still working. The task to go on with is the last one from the user.
  expect(store().session?.messages.at(-1)).toMatchObject({
    kind: 'notice',
    content: 'The agent was stopped here before it had finished.',
  })
  expect(store().continueHint).toEqual({ task: 'Hi', reason: 'truncated' })
})

test('a conversation that was left while the disk was full is not lost', async () => {
  vi.useFakeTimers()
  await store().openSession('a')
  store().appendReplyRow('more')
  const saveSession = (record: SessionRecord) => disk.set(record.id, record)
  fakeBridge.answer({ saveSession: () => Promise.reject(new Error('ENOSPC: no space left')) })
  // The save fails when b is already open, so a is kept in memory by its id.
  await store().openSession('b')
  expect(store().saveFault).toBe('The conversation could not be saved: the disk is full')
  await store().openSession('a')
  // The disk still has one row; the second comes from the copy in memory, which is preferred to
  // loading.
  expect(store().session?.messages).toHaveLength(2)
  await store().openSession('b')
  fakeBridge.answer({ saveSession })
  // A failed save plans another one. The fake clock stands still during a write, so the pause
  // stays at its least, 1000 ms.
  await vi.advanceTimersByTimeAsync(1000)
  expect(disk.get('a')?.messages).toHaveLength(2)
  expect(store().saveFault).toBe(null)
})

test('a title that the user has given stays, whatever the first message says', async () => {
  fakeBridge.answer({ agentRun: () => undefined })
  const providers = { anthropic: { apiKey: 'masked' } }
  useAppStore.setState({ settings: { ...PAGE_DEFAULT_SETTINGS, providers }, workspace: '/w' })
  await store().newSession()
  // Renaming works only on the open conversation, hence its own id. It also marks the title as
  // given by the user.
  store().renameSession(store().session?.id ?? '', 'Lamps')
  await store().sendMessage('Hello')
  expect(store().session?.title).toBe('Lamps')
})

test('a conversation opens the folder that it is about', async () => {
  fakeBridge.answer({ workspaceSet: (workspace) => ({ ok: true, workspace }) })
  useAppStore.setState({ workspace: '/b' })
  disk.set('a', conversation('a', { workspace: '/a' }))
  await store().openSession('a')
  // Entering the folder must not replace the conversation that asked for it.
  expect(store()).toMatchObject({ workspace: '/a', session: { id: 'a' } })
})

test('when its folder is gone, the user is asked, and the conversation goes on in the next one', async () => {
  fakeBridge.answer({
    workspaceSet: (workspace) => ({ ok: workspace !== '/gone', workspace }),
    openFolderDialog: () => '/new',
  })
  useAppStore.setState({ workspace: '/b' })
  disk.set('a', conversation('a', { workspace: '/gone' }))
  await store().openSession('a')
  // Opening does not wait for the change of folder, so its outcome has to be polled for.
  await vi.waitFor(() => expect(store().workspace).toBe(''))
  const [question] = useToasts.getState()
  expect(question?.title).toBe('The folder /gone is no longer there.')
  // Choosing the action leads to the folder dialog, which answers /new. The conversation stays
  // open and is bound to that folder.
  question?.onAction?.()
  await vi.waitFor(() => expect(store().session?.workspace).toBe('/new'))
  expect(store()).toMatchObject({ workspace: '/new', session: { id: 'a' } })
})
