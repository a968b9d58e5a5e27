/*
 * Runs slash commands the way a user does, as text given to the store's sendMessage, against a
 * fake bridge that stands in for the engine. A test first sets state or the bridge's answers, then
 * says a command, then reads the rows, the store or the recorded bridge calls. The store is shared
 * by the tests, so a fresh conversation is opened before each of them.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { openConversation, rows } from '../../../test/support/page/conversation.ts'
import { fakeBridge } from '../../../test/support/page/fakeBridge.ts'
import { useAppStore } from '../../store/appStore.ts'
import { NO_USAGE } from '../../store/state/conversation.ts'

/**
 * This is the getter itself, not a state: each call reads the store anew. A state kept from before
 * a command would not show what the command changed.
 */
const store = useAppStore.getState
const say = (text: string, images?: string[]) => store().sendMessage(text, images)
/**
 * The newest row as lines, so that a test can count them or pick one; undefined while there are no
 * rows.
 */
const last = () => rows().at(-1)?.content.split('\n')
/**
 * One entry for each run that was started, holding the contents of the messages it was given. An
 * empty list proves that no run began.
 */
const sentRows = () => fakeBridge.calls('agentRun').map(([run]) => run.messages.map(({ content }) => content))

beforeEach(() => openConversation())

test('/help lists what there is, without a key, and no model reads it', async () => {
  useAppStore.setState({ settings: { ...store().settings, providers: {} } })
  await say('/HELP me')
  // The word is found in capitals as well, and what follows it changes nothing.
  expect(last()).toHaveLength(29)
  expect(last()?.slice(0, 2)).toEqual([
    'Available VAVEDI commands:',
    '/init — generate project memory (MEMORY.md)',
  ])
  // With the chat as the only surface, commands that need another one must drop out of the list.
  useAppStore.setState({ surfaces: ['chat'] })
  await say('/help')
  expect(last()?.join()).not.toMatch(/\/(?:terminal|rewind|schedule) —/)
  expect(sentRows()).toEqual([])

  // With a key, the run gets "Hi" alone: the rows of the two /help commands before it are not
  // passed on to the model.
  useAppStore.setState({ settings: { ...store().settings, providers: { anthropic: { apiKey: 'masked' } } } })
  await say('Hi')
  expect(sentRows()).toEqual([['Hi']])
})

// The share is input plus output: 170,000 + 10,000 of 200,000 is 90.0%. Tokens read from the cache
// are not added, or the first case would show 150%. In the second, 179,999 is shown rounded as
// 90.0% but is still below the mark, so the advice must follow the exact share and not the shown
// one.
test.each([
  [
    { inputTokens: 170_000, outputTokens: 10_000, cacheReadTokens: 120_000 },
    '90.0%',
    'window nearly full — run /compact',
  ],
  [{ inputTokens: 169_999, outputTokens: 10_000 }, '90.0%', 'auto-compact engages when needed'],
])('/context after a turn of %o', async (usage, share, advice) => {
  useAppStore.setState({ lastTurnUsage: { costUsd: 0, ...usage }, ctxWindow: 200_000 })
  await say('/context')
  expect(last()).toHaveLength(5)
  expect(last()?.[3]).toContain(share)
  expect(last()?.[4]).toBe(`• ${advice}`)
})

test('/context asks for the window that nobody has told yet, and goes without', async () => {
  fakeBridge.answer({ modelInfo: () => ({ contextWindow: 1000, ctxEstimated: true }) })
  await say('/context')
  expect(last()?.[3]).toContain('0 / 1,000 tok · 0.0% (≈ ')
  // The window told a moment ago is not relied on: as soon as the bridge has no answer, the size
  // counts as unknown.
  fakeBridge.answer({ modelInfo: undefined })
  await say('/context')
  expect(last()?.[3]).toBe('• window size unknown for this model')
})

test('/status and /cost', async () => {
  // The rate is a fraction: 1 of 8 is 0.125, shown as 12.5%. /cost adds both directions, 1200 + 34
  // = 1234, and writes the sum without a separator.
  useAppStore.setState({
    sessionUsage: { ...NO_USAGE, inputTokens: 1200, outputTokens: 34, costUsd: 0.5 },
    falseDoneStats: { claimed: 8, falseDone: 1, rate: 0.125 },
  })
  await say('/status')
  expect(last()).toEqual([
    'Session status',
    '• Model: Anthropic (Claude) — claude-sonnet-5.5 (key set)',
    '• Permission mode: Ask',
    '• Workspace: /w',
    '• Tokens: 1,200 in / 34 out',
    '• Est. cost: $0.5000',
    '• False-done rate: 12.5% (1/8)',
  ])
  await say('/cost')
  expect(last()).toEqual(['Session usage: 1234 tokens — est. cost $0.5000'])
})

test('/plan lets the agent plan and change nothing', async () => {
  await say('/plan ')
  expect(store()).toMatchObject({ taskMode: 'plan', settings: { permissionMode: 'plan' } })
})

test('/init asks with what was typed, and only when a run can begin', async () => {
  await say('/init')
  // The row holds the typed word, not a prompt: the task field is what tells the run to do more
  // than answer it.
  expect(fakeBridge.calls('agentRun')[0]?.[0]).toMatchObject({
    task: 'init',
    messages: [{ content: '/init' }],
  })
  // A new conversation clears the row of the first /init, so that an empty list can prove that the
  // refused one left nothing behind.
  openConversation()
  useAppStore.setState({ settings: { ...store().settings, providers: {} } })
  await say('/init')
  expect(rows()).toEqual([])
})

test('a template sends its prompt with the images, and names the conversation as it was typed', async () => {
  await say('/tests src/a.ts', ['data:image/png;base64,'])
  expect(rows()[0]).toMatchObject({ images: ['data:image/png;base64,'] })
  expect(rows()[0]?.content).toMatch(/^Write focused unit tests for src\/a\.ts using/)
  expect(store().session?.title).toBe('/tests src/a.ts')
})

test('a template that cannot be sent goes back to where it was typed', async () => {
  useAppStore.setState({ settings: { ...store().settings, providers: {} } })
  // The result false tells the caller that nothing was sent, so the typed text can be put back.
  expect(await say('/grill')).toBe(false)
})

test('/fork copies what was said last, too', async () => {
  await say('Hi')
  // The run that "Hi" began is marked as over before the reply is added and the fork is asked for.
  useAppStore.setState({ running: false })
  store().appendReplyRow('Answer')
  // The fork is loaded from whatever was saved last. "Answer" can be among its rows only if /fork
  // saves the conversation before it asks for the copy.
  fakeBridge.answer({
    sessionFork: () => ({ ok: true, sessionId: 's2' }),
    loadSession: (id) => ({ ...fakeBridge.calls('saveSession').at(-1)?.[0], id }),
    listSessions: () => [],
  })
  await say('/fork')
  expect(store()).toMatchObject({ notice: 'Session forked', session: { id: 's2' } })
  expect(rows().map(({ content }) => content)).toEqual(['Hi', 'Answer'])
  fakeBridge.answer({ sessionFork: () => ({ ok: false, error: 'No room' }) })
  await say('/fork')
  expect(store().notice).toBe('No room')
})

test('/commit hands its proposal to the source control, of the worktree that the chat runs in', async () => {
  // The worktree's path differs from the workspace's, /w, so the recorded call shows which of the
  // two was used.
  openConversation({ worktree: { name: 'fix', path: '/w-fix', branch: 'fix' } })
  // Three backticks inside the message would close a fence of three. The row must therefore use
  // four, while the suggestion keeps the plain text.
  fakeBridge.answer({ gitCommitMessage: () => ({ ok: true, message: 'feat: ```' }) })
  await say('/commit')
  expect(fakeBridge.calls('gitCommitMessage')).toEqual([['/w-fix']])
  expect(store().commitSuggestion).toEqual({ text: 'feat: ```', seq: 1 })
  expect(last()).toEqual([
    'Suggested commit message:',
    '````',
    'feat: ```',
    '````',
    'Review it in the Source control panel, then commit.',
  ])
  fakeBridge.answer({ gitCommitMessage: () => ({ ok: false, error: 'Nothing to commit: …' }) })
  await say('/commit')
  expect(rows().at(-1)).toMatchObject({ content: 'Nothing to commit: …', model: 'system-status' })
})

test('/review answers in the conversation that it was typed in, or nowhere', async () => {
  // Does nothing until the bridge is called, which replaces it with the resolver of the pending
  // review.
  let answer = (_: unknown) => {}
  fakeBridge.answer({ gitReview: () => new Promise((resolve) => (answer = resolve)) })
  const said = say('/review')
  // The command must have reached the bridge first. Otherwise the answer below would go to the
  // empty function, and the command would never finish.
  await vi.waitFor(() => expect(fakeBridge.calls('gitReview')).toEqual([['/w']]))
  // The user moves on to another conversation while the review is still being made.
  openConversation({ id: 's2' })
  answer({ ok: true, review: 'Fine' })
  await said
  expect(rows()).toEqual([])
  fakeBridge.answer({ gitReview: () => ({ ok: true, review: 'Fine' }) })
  await say('/review')
  expect(rows().map(({ content, model }) => [content, model])).toEqual([
    ['/review', undefined],
    ['Fine', 'review'],
  ])
})

test('/rewind lists the newest eight checkpoints and offers all', async () => {
  // Eleven are more than the row shows: ten lines are the heading, eight checkpoints and one
  // closing line. The picker still gets all 11.
  const checkpoints = Array.from({ length: 11 }, (_, at) => ({
    id: `c${at}`,
    label: `edit ${at}`,
    at,
    fileCount: 2,
  }))
  fakeBridge.answer({ cpList: () => checkpoints })
  await say('/rewind')
  expect(last()).toHaveLength(10)
  expect(last()?.[0]).toBe('⏪ Checkpoints (11)')
  // The first in the bridge's list is the latest, although its time, 0, is the lowest here: the
  // position decides.
  expect(last()?.[1]).toMatch(/^• edit 0 — .* · 2 files \(latest\)$/)
  expect(store().rewindPicker).toHaveLength(11)
})

const pattern = (text: string, count: number, lastSeen: number) => ({ text, count, lastSeen, kind: 'style' })
/**
 * Four patterns and two pieces of feedback make the 6 entries that forgetting reports. The cast
 * lets the fixture leave out the other fields.
 */
const dna = {
  patterns: [pattern('a', 5, 1), pattern('b', 9, 1), pattern('c', 9, 2), pattern('d', 2, 3)],
  feedback: [{}, {}],
  stats: { factsRecorded: 7, sessionsObserved: 3 },
} as never

test('/dna tells the strongest patterns', async () => {
  useAppStore.setState({ dna })
  await say('/dna')
  // The higher count comes first. At nine each, c goes before b because it was seen later, 2
  // against 1.
  expect(last()?.slice(1, 5)).toEqual(['Top patterns:', '• c (style ×9)', '• b (style ×9)', '• a (style ×5)'])
})

test('/dna forget calls nothing forgotten that is not', async () => {
  useAppStore.setState({ dna })
  // When clearing fails, the row must tell the error and not claim success.
  fakeBridge.answer({ secClearMemory: () => Promise.reject(new Error('Disk full')) })
  await say('/dna Forget')
  expect(last()).toEqual(['Error: Disk full'])
  fakeBridge.answer({ secClearMemory: () => ({ ok: true }) })
  await say('/dna forget')
  expect(last()).toEqual(['Forgot the workspace DNA — 6 entries cleared. Future sessions start fresh.'])
})
