/*
 * Runs undo and the rewind picker on the real store, with a fake bridge that answers for the
 * engine and records the calls. The tests look at three things: which calls went out and in what
 * order, which rows the conversation gained, and which notice stands. Together they hold the rule
 * that a restore is reported as done only after files could go back.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { fakeBridge } from '../../../test/support/page/fakeBridge.ts'
import { useAppStore } from '../appStore.ts'

const store = useAppStore.getState
/**
 * The model is paired with the text because status rows are told apart by it: undo writes its rows
 * as "system-status".
 */
const rows = () => store().session?.messages.map(({ content, model }) => [content, model])
const checkpoint = { id: 'c2', label: 'before edit', at: 2, fileCount: 3 }

beforeEach(async () => {
  await store().newSession()
  useAppStore.setState({ workspace: '/w' })
  fakeBridge.answer({
    // Undo takes the first entry of the list, so c2 is the one it should restore.
    cpList: () => [checkpoint, { ...checkpoint, id: 'c1' }],
    cpCreate: () => ({}),
    // Only 0 restored together with some skipped counts as a failure, so this answer passes as a
    // success.
    cpRestore: () => ({ restored: -1, skipped: 0 }),
  })
})

test("the engine's own checkpoints are called by what they hold", async () => {
  // The first label loses its suffix before its name is looked up; "mine" is no name of the engine
  // and stays as it is.
  const labels = ['before-agent-edit · shadow-commit', 'before-turn', 'mine']
  fakeBridge.answer({ cpList: () => labels.map((label) => ({ ...checkpoint, label })) })
  const listed = await store().listCheckpoints()
  expect(listed.map(({ label }) => label)).toEqual(['Before edits', 'Before request', 'mine'])
})

test('undo puts the newest checkpoint back, after a question', async () => {
  const ask = vi.spyOn(window, 'confirm').mockReturnValue(false)
  await store().undoLastCheckpoint()
  expect(fakeBridge.calls('cpRestore')).toEqual([])
  ask.mockReturnValue(true)
  await store().undoLastCheckpoint()
  expect(fakeBridge.calls('cpRestore')).toEqual([['/w', 'c2']])
  expect(rows()).toEqual([
    ['Undo — restoring "before edit" (3 files)…', 'system-status'],
    ['⏪ Undo complete — restored "before edit". The conversation is unchanged.', 'system-status'],
  ])
})

test('what a checkpoint does not hold is named', async () => {
  // Six names, one more than the message lists, so "f" gives way to the ellipsis.
  const uncovered = ['lib/part', 'b', 'c', 'd', 'e', 'f']
  fakeBridge.answer({ cpRestore: () => ({ restored: 2, skipped: 0, uncovered }) })
  await store().openRewindPicker()
  await store().restoreCheckpoint('c1')
  expect(rows()?.[0]?.[0]).toBe(
    '⏪ Checkpoint restored: before edit\nNot covered by the checkpoint, and left as they are: lib/part, b, c, d, e …',
  )
})

test('without checkpoints, undo answers in the conversation alone', async () => {
  fakeBridge.answer({ cpList: () => [] })
  await store().undoLastCheckpoint()
  expect(rows()).toEqual([['No checkpoints to undo — they are created before edits.', 'system-status']])
  // The answer is a row, so no notice may repeat it.
  expect(store().notice).toBe(null)
})

test('a conversation in a worktree goes back there, and nowhere else', async () => {
  vi.spyOn(window, 'confirm').mockReturnValue(true)
  const { session } = store()
  const worktree = { name: 'fix', path: '/w-fix', branch: 'vavedi/fix' }
  // The workspace stays "/w", so the calls below show that the folder of the conversation wins
  // over it.
  useAppStore.setState({ session: session && { ...session, worktree } })
  await store().undoLastCheckpoint()
  expect([fakeBridge.calls('cpList'), fakeBridge.calls('cpRestore')]).toEqual([
    [['/w-fix']],
    [['/w-fix', 'c2']],
  ])
})

test('what stands there now is kept first, or nothing is put back', async () => {
  await store().openRewindPicker()
  await store().restoreCheckpoint('c1')
  expect(fakeBridge.calls('cpCreate')).toEqual([['/w', 'Before rewind']])
  const calls = fakeBridge.called()
  expect(calls.indexOf('cpCreate')).toBeLessThan(calls.indexOf('cpRestore'))

  fakeBridge.answer({ cpCreate: () => Promise.reject(new Error('the disk is full')) })
  // The picker has to be opened again: each restore empties it, and an id that is not on offer
  // does nothing.
  await store().openRewindPicker()
  await store().restoreCheckpoint('c1')
  // The one call is from the first restore; the second stopped when its checkpoint could not be
  // created.
  expect(fakeBridge.calls('cpRestore')).toHaveLength(1)
  expect(store().notice).toBe('Restore failed')
})

test.each([
  ['fails', false, () => Promise.reject(new Error('gone'))],
  ['puts nothing back', false, () => ({ restored: 0, skipped: 3 })],
  ['meets an agent at work', true, () => ({ restored: 3, skipped: 0 })],
])('a restore that %s is not reported as done', async (_, running, cpRestore) => {
  fakeBridge.answer({ cpRestore })
  // In the last case the bridge would report 3 files restored, but a running agent makes
  // restoreFiles throw before it asks.
  useAppStore.setState({ running })
  await store().openRewindPicker()
  await store().restoreCheckpoint('c1')
  // The picker closes before the attempt, so it is gone after a failure too.
  expect(store()).toMatchObject({ rewindPicker: null, notice: 'Restore failed' })
  expect(rows()).toEqual([])
})
