/*
 * Drives the git panel as a user would, through its buttons and its message field, against a
 * bridge whose answers are set by hand. Each test starts from the same repository, replaces single
 * answers where its case differs, then checks the calls that the bridge recorded, the store's
 * notice, the toasts or the page itself. An answer has to be replaced before the step that asks
 * for it, as the panel reads the status again after its actions.
 */
import { act, fireEvent, render, screen } from '@testing-library/react'
import { beforeEach, expect, test, vi } from 'vitest'
import type { GitChange } from '../../../shared/workspace/git.ts'
import { openConversation } from '../../../test/support/page/conversation.ts'
import { fakeBridge } from '../../../test/support/page/fakeBridge.ts'
import { useToasts } from '../../lib/toasts.ts'
import { useAppStore } from '../../store/appStore.ts'
import { GitPanel } from './GitPanel.tsx'

/**
 * Called anew for each look, since a state taken earlier would not show later changes.
 */
const store = useAppStore.getState
/**
 * One staged and one unstaged entry, so that both directions have something to act on. The space
 * in the second path shows that paths travel whole.
 */
const CHANGED: GitChange[] = [
  { path: 'src/a.ts', status: 'M', staged: true },
  { path: 'b c.txt', status: '??', staged: false },
]

// The helper called here is a constant declared further down. That works because this callback
// runs only after the whole module has been evaluated.
beforeEach(() => {
  openConversation()
  useAppStore.setState({ git: repository() })
  fakeBridge.answer({
    gitStatus: () => repository(),
    gitLog: () => [{ hash: 'abcdef012', author: 'Ada', date: '2026-01-01', message: 'feat: first' }],
    gitBranchList: () => [
      { name: 'main', hash: 'abcdef0', current: true },
      { name: 'other', hash: '1234567', current: false },
    ],
    gitIdentity: () => ({ configured: true, name: 'Ada', email: 'ada@localhost' }),
    gitStage: () => true,
    gitCommit: () => 'abcdef0123',
    gitCheckout: () => true,
    readDir: () => null,
  })
})

/**
 * The literal true has to survive as a type, which a plain boolean would not satisfy where the two
 * kinds of status are told apart by it.
 */
const repository = (changed = CHANGED) => ({ isRepo: true as const, branch: 'main', changed })
/** Whatever the repository says by now. */
const change = (changed: GitChange[]) => fakeBridge.answer({ gitStatus: () => repository(changed) })
/**
 * The async act lets promises started by the first render settle before the test goes on.
 */
const show = () => act(async () => void render(<GitPanel />))
/**
 * A name given as a string must match in full, so 'Stage all' does not find 'Unstage all'. None or
 * several matches throw.
 */
const click = (name: string | RegExp) => act(async () => screen.getByRole('button', { name }).click())
const field = () => screen.getByLabelText<HTMLTextAreaElement>('Commit message…')
const type = (value: string) => fireEvent.change(field(), { target: { value } })
const enter = () => act(async () => void fireEvent.keyDown(field(), { key: 'Enter' }))
const toasts = () => useToasts.getState().map(({ title }) => title)

// The status keeps answering with the same two entries, so after each click one file is still
// unstaged and one staged. Taking a file out uses the same call with '!' before the path. The
// buttons show the bare file name, while the call carries the whole path.
test('a file is staged and taken back out, and all at once', async () => {
  await show()
  await click('Stage — b c.txt')
  await click('Unstage — a.ts')
  await click('Stage all')
  await click('Unstage all')
  expect(fakeBridge.calls('gitStage').map(([, paths]) => paths)).toEqual([
    ['b c.txt'],
    ['!src/a.ts'],
    ['b c.txt'],
    ['!src/a.ts'],
  ])
})

test('what could not be staged is told, and the rest is shown as staged', async () => {
  await show()
  fakeBridge.answer({ gitStage: () => Promise.reject(new Error('git stage failed for 1 path(s): x')) })
  // Set after the first render, while 'Stage all' is still there to be clicked. The button can
  // only vanish afterwards if the panel reads the status again even though the staging failed.
  change(CHANGED.map((entry) => ({ ...entry, staged: true })))
  await click('Stage all')
  expect(toasts()).toEqual(['Error: git stage failed for 1 path(s): x'])
  expect(screen.queryByRole('button', { name: 'Stage all' })).toBe(null)
})

test('a commit empties the field, one of nothing keeps the message', async () => {
  await show()
  type(' fix: it ')
  // An empty hash stands for a commit that had nothing in it.
  fakeBridge.answer({ gitCommit: () => '' })
  await enter()
  expect([store().notice, field().value]).toEqual([
    'Nothing to commit — stage your changes first',
    ' fix: it ',
  ])
  fakeBridge.answer({ gitCommit: () => 'abcdef0123' })
  await enter()
  // The notice shortens the hash to seven characters: 'abcdef0123' becomes 'abcdef0'.
  expect([store().notice, field().value]).toEqual(['Committed · abcdef0', ''])
  // The last call is taken because the attempt without result was recorded too. The message
  // arrives trimmed, though the field kept its spaces until then.
  expect(fakeBridge.calls('gitCommit').at(-1)).toEqual(['/w', 'fix: it'])
})

// The Enter key is tried as well as the button, since a disabled button alone would not stop the
// key.
test('nothing is committed over a conflict', async () => {
  change([...CHANGED, { path: 'both.ts', status: 'U', staged: false }])
  await show()
  type('x')
  await enter()
  expect(fakeBridge.calls('gitCommit')).toEqual([])
  expect(screen.getByRole('alert').textContent).toContain('1 unmerged file(s)')
  expect(screen.getByRole<HTMLButtonElement>('button', { name: 'Commit' }).disabled).toBe(true)
})

test('with changes, another branch is entered after a question only', async () => {
  const ask = vi.spyOn(window, 'confirm').mockReturnValue(false)
  await show()
  await click('Switch to branch other')
  expect(fakeBridge.calls('gitCheckout')).toEqual([])
  ask.mockReturnValue(true)
  await click('Switch to branch other')
  expect(fakeBridge.calls('gitCheckout')).toEqual([['/w', 'other']])
  // One reading over the whole test: the refused switch reads no folder, the accepted one does.
  expect(fakeBridge.calls('readDir')).toHaveLength(1)
})

test('a generated message follows the style of the last commits when asked to', async () => {
  fakeBridge.answer({ gitCommitMessage: () => ({ ok: true, message: '"Add a door"' }) })
  await show()
  // The first button of that name is taken, as asking for a single one would throw if there were
  // more.
  const [generate] = screen.getAllByRole('button', { name: 'AI commit message' })
  await act(async () => generate?.click())
  // With the switch off, the answer goes into the field untouched, quotes included.
  expect(field().value).toBe('"Add a door"')
  await click('Style-match commit message')
  await act(async () => generate?.click())
  // The log holds only 'feat: first', which is conventional and small. So the quotes go, 'Add'
  // becomes small and the prefix is put before it.
  expect(field().value).toBe('feat: add a door')
  expect(localStorage.getItem('varova.gitStyleMatch')).toBe('1')
})

test('a description is written from the beginning of the diff, and from none without changes', async () => {
  fakeBridge.answer({
    gitDiff: () => [{ path: '', patch: 'x'.repeat(20_000) }],
    aiComplete: () => 'Title\n\nSummary\n',
  })
  await show()
  await click('AI PR description')
  expect(field().value).toBe('Title\n\nSummary')
  const [prompt] = fakeBridge.calls('aiComplete')[0] as unknown as [string]
  // Only a run of at least 100 is looked for, so an x in the wording of the prompt is not mistaken
  // for the diff. Of 20,000 characters, 8000 are sent.
  expect(prompt.match(/x{100,}/)?.[0]).toHaveLength(8000)

  fakeBridge.answer({ gitDiff: () => [] })
  await click('AI PR description')
  // The count stays at one: without a diff the model is not asked a second time.
  expect([store().notice, fakeBridge.calls('aiComplete').length]).toEqual(['No changes', 1])
})

// The suggestion is not taken out of the store by the test, so a refresh that applied it again
// would overwrite what the user typed.
test('what the chat suggests fills the field once', async () => {
  useAppStore.setState({ commitSuggestion: { text: 'feat: chat', seq: 1 } })
  await show()
  expect(field().value).toBe('feat: chat')
  type('my own')
  await click('Refresh')
  expect(field().value).toBe('my own')
})

test('a folder without git offers to begin', async () => {
  // The store still holds a repository from the setup, so the offer appears only because the panel
  // asks for the status when it is shown.
  fakeBridge.answer({ gitStatus: () => null, gitInit: () => true })
  await show()
  // Has to come before the click, so that the reading after the start finds an empty repository.
  change([])
  await click('Initialize repository')
  expect(screen.getByText('Working tree clean — nothing to commit')).toBeTruthy()
})
