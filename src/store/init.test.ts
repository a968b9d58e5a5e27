/*
 * Starts the page against a fake bridge and checks what the store and the toasts then hold. A test
 * sets the bridge's answers and, where needed, what the browser's storage remembers, and then runs
 * init. The later tests go on to push events as the main half would. Those pushes must come after
 * init, since init is what puts the listeners on the bridge.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { PUSHES } from '../../shared/bridge/index.ts'
import { fakeBridge } from '../../test/support/page/fakeBridge.ts'
import { useToasts } from '../lib/toasts.ts'
import { useAppStore } from './appStore.ts'

/**
 * This is the function itself, not a snapshot: each store() reads the state as it is at that
 * moment.
 */
const store = useAppStore.getState
const stored = { theme: 'soft', recentPaths: ['/w'], onboardingDone: true }
/**
 * The age is in milliseconds: interrupted(9000) leaves a run that was noted nine seconds ago.
 */
const interrupted = (age: number) =>
  localStorage.setItem(
    'vavedi.active-run-v12',
    JSON.stringify({ task: 'Add tests', sessionId: 's', workspace: '/w', at: Date.now() - age }),
  )

// These are the answers for an ordinary start. A test that answers a single call anew keeps the
// others, as the one with unreadable settings does when it still finds its session.
beforeEach(() => {
  fakeBridge.answer({
    getSettings: () => stored,
    saveSettings: () => null,
    listSessions: () => [{ id: 's' }],
    workspaceSet: () => ({ ok: true }),
    readDir: () => ({ name: 'w' }),
  })
})

test('the page comes back as it was left', async () => {
  interrupted(9000)
  const order: string[] = []
  // Only changes are noted. If one update brought both the tree and booted, 'tree' would be noted
  // last and the check below would fail, so booted has to come in an update after the last tree.
  const stop = useAppStore.subscribe((now, before) => {
    if (now.booted !== before.booted) order.push('booted')
    if (now.fileTree !== before.fileTree) order.push('tree')
  })
  await store().init()
  stop()
  expect(store()).toMatchObject({
    settings: stored,
    workspace: '/w',
    sessions: [{ id: 's' }],
    resumableRun: { task: 'Add tests' },
    onboardingOpen: false,
    booted: true,
  })
  expect(order.at(-1)).toBe('booted')
  // Exactly one listener is asked for, so a channel that was subscribed to twice would be missing
  // here just like one that was forgotten. The names come in the order of the keys of PUSHES, and
  // the expected list has to follow it.
  const heard = Object.keys(PUSHES).filter(
    (member) => fakeBridge.listeners(member as keyof typeof PUSHES) === 1,
  )
  expect(heard).toEqual([
    'onAgentEvent',
    'onMenu',
    'onPreviewEvent',
    'onMcpHealth',
    'onTermBlocked',
    'onTermWarn',
    'onFsBlock',
    'onDnaEvent',
    'onPlaybookEvent',
    'onSubagentsEvent',
  ])
})

test('a page that is loaded anew goes on with the conversation that was open', async () => {
  const session = {
    id: 's',
    workspace: '/w',
    atWork: true,
    messages: [{ role: 'user', content: 'Add tests' }],
  }
  fakeBridge.answer({ loadSession: () => session })
  interrupted(9000)
  // The stored id and the sessionId of the interrupted run are both 's'. With that conversation
  // open again, the run appears as its continueHint and is not offered a second time as
  // resumableRun.
  sessionStorage.setItem('varova.open-session', 's')
  await store().init()
  expect(store()).toMatchObject({
    session: { id: 's' },
    continueHint: { task: 'Add tests' },
    resumableRun: null,
  })
  sessionStorage.clear()
})

test('a run that has only just begun is not offered again', async () => {
  // Three seconds are too few, while the nine of the tests above were enough, so the limit lies
  // somewhere between.
  interrupted(3000)
  await store().init()
  expect(store().resumableRun).toBe(null)
})

test('settings that cannot be read are not overwritten, the user is told, and the sessions still show', async () => {
  fakeBridge.answer({ getSettings: () => Promise.reject(new Error('EIO')) })
  await store().init()
  // Opening a folder after the failed read gives the page one more occasion to save; the empty
  // list of calls at the end covers this step as well as init.
  await store().openWorkspace('/new')
  expect(store()).toMatchObject({ sessions: [{ id: 's' }], onboardingOpen: false, booted: true })
  expect(useToasts.getState()[0]).toMatchObject({
    title: expect.stringContaining('could not be read'),
    duration: Number.POSITIVE_INFINITY,
  })
  expect(fakeBridge.calls('saveSettings')).toEqual([])
})

test('a bridge that tells of no events leaves the page waiting', async () => {
  fakeBridge.answer({ onMenu: undefined })
  // The rejection is awaited, because booted says something only once init has settled.
  await expect(store().init()).rejects.toThrow()
  expect(store().booted).toBe(false)
})

test('what the main half tells arrives where it belongs', async () => {
  await store().init()
  fakeBridge.answer({ termAllowOnce: () => ({ ok: true, armed: true }) })
  fakeBridge.push('onTermBlocked', { cmd: 'rm -rf /', reasons: [] })
  const toast = useToasts.getState()[0]
  expect(toast).toMatchObject({ title: 'Blocked command: rm -rf /', duration: 8000, severity: 'error' })
  // Without a toast or an action this would do nothing, and the next check would fail for want of
  // a call. That check holds one list of arguments per call, so the command was allowed exactly
  // once.
  toast?.onAction?.()
  expect(fakeBridge.calls('termAllowOnce')).toEqual([['rm -rf /']])

  fakeBridge.push('onDnaEvent', { type: 'suggestion', payload: { patternId: 7, text: 'npm test' } })
  // A suggestion without a text must leave the earlier one in place. The check also shows that
  // patternId is not kept in the store.
  fakeBridge.push('onDnaEvent', { type: 'suggestion', payload: {} })
  expect(store().dnaSuggestion).toEqual({ text: 'npm test' })

  fakeBridge.push('onDnaEvent', { type: 'refined', payload: { slug: 'ship', name: 'Ship', version: 1 } })
  expect(store().notice).toBe('Skill saved: Ship')
  // The version alone makes the difference: 1 is told as saved, 2 as improved.
  fakeBridge.push('onDnaEvent', { type: 'refined', payload: { slug: 'ship', name: 'Ship', version: 2 } })
  expect(store().notice).toBe('Skill improved: Ship')
  fakeBridge.push('onPlaybookEvent', { type: 'learned', payload: { summary: 'Use pnpm', version: 3 } })
  expect(useToasts.getState().at(-1)?.title).toBe('VAVEDI learned: Use pnpm')
  expect(store().lastPlaybookLearning).toMatchObject({ summary: 'Use pnpm', version: 3 })

  useAppStore.setState({ workspace: '/clone' })
  fakeBridge.push('onDnaEvent', { type: 'skills-trust', payload: { workspace: '/clone' } })
  useToasts.getState().at(-1)?.onAction?.()
  expect(store()).toMatchObject({ rail: 'skills', skillsTrustNeeded: true })

  // For a folder marked isKnown the flag is raised again, but no toast may be added, so their
  // number is taken before the push.
  const toasts = useToasts.getState().length
  useAppStore.setState({ skillsTrustNeeded: false })
  fakeBridge.push('onDnaEvent', { type: 'skills-trust', payload: { workspace: '/clone', isKnown: true } })
  expect(store().skillsTrustNeeded).toBe(true)
  expect(useToasts.getState()).toHaveLength(toasts)

  fakeBridge.push('onMenu', 'settings')
  expect(store().settingsOpen).toBe(true)

  fakeBridge.push('onPreviewEvent', {
    kind: 'dev',
    state: 'error',
    lines: ['a', 'b', 'port "3000/tcp" taken'],
  })
  expect(store()).toMatchObject({ previewOpen: true, previewError: { reason: 'startFailed' } })
})

test('a folder that is gone leaves no question of trust to the one that is open', async () => {
  await store().init()
  useAppStore.setState({ workspace: '/w' })
  // The bridge refuses the folder, so the toast's action must change neither the workspace nor the
  // rail, and must not raise the flag for '/w'.
  fakeBridge.answer({ workspaceSet: () => ({ ok: false }) })
  fakeBridge.push('onDnaEvent', { type: 'skills-trust', payload: { workspace: '/gone' } })
  useToasts.getState().at(-1)?.onAction?.()
  // The action ends only after the bridge has answered. Waiting for its message makes sure that
  // the state is read after the refusal and not before it.
  await vi.waitFor(() => expect(useToasts.getState().at(-1)?.title).toContain('no longer there'))
  expect(store()).toMatchObject({ workspace: '/w', rail: 'workspace', skillsTrustNeeded: false })
})

test('a server that prints much is asked for its state once more, not for every line', async () => {
  await store().init()
  // The counting answer is set after init, so a question asked during the start is not counted.
  const status = vi.fn(() => Promise.resolve(null))
  fakeBridge.answer({ previewStatus: status })
  // Eight lines arrive in one go, and asking for each would make eight calls. The second call may
  // come later than the pushes, hence the wait.
  for (const text of 'abcdefgh') fakeBridge.push('onPreviewEvent', { kind: 'log', level: 'info', text })
  await vi.waitFor(() => expect(status).toHaveBeenCalledTimes(2))
})

test('the dashboard follows the ledger of subagents', async () => {
  await store().init()
  const record = { id: 'a', startedAt: 1, total: 4, done: 0 }
  const push = (event: object) => fakeBridge.push('onSubagentsEvent', event as never)
  const call = { name: 'grep', at: 1, status: 'done' }
  push({ type: 'started', record })
  push({ type: 'started', record: { ...record, id: 'b', startedAt: 2 } })
  push({ type: 'toolcall', id: 'a', call })
  // This event carries neither an id nor a record, and the checks below show that the ledger is
  // none the worse for it.
  push({ type: 'notice' })
  push({ type: 'started', record: { ...record, id: 'c' } })
  push({ type: 'progress', record: { ...record, done: 1 } })
  // The newest start comes first: b began at 2, c and a both at 1, and of these two the later
  // arrival stands ahead. Progress does not bring a forward.
  expect(store().subagents.map(({ id }) => id)).toEqual(['b', 'c', 'a'])
  expect(store().subagentToolCalls).toEqual({ a: [call] })
  // A retry begins afresh: the tool calls of a are emptied, and its steps shrink to a single one
  // that takes its time from the new startedAt, 3, with 0 of 4 done.
  push({ type: 'retried', record: { ...record, startedAt: 3 } })
  expect(store()).toMatchObject({
    subagentToolCalls: { a: [] },
    subagentSteps: { a: [{ at: 3, done: 0, total: 4 }] },
  })
  push({ type: 'cleared' })
  expect(store()).toMatchObject({ subagents: [], subagentToolCalls: {} })
})
