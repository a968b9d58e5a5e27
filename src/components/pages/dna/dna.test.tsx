/*
 * Renders the DNA page against a fake bridge and checks which calls it makes and what it tells the
 * user. The central fixture is a pair of models: dnaGet without a folder answers with the user's
 * own facts, with a folder it answers with the merged ones. The tests for adding and removing rely
 * on the difference between the two, as only the user's own list may be sent back. The last two
 * tests call the pure helpers without rendering.
 */
import { fireEvent, render, screen, waitFor } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import type { UserDNA } from '../../../../shared/learned/userModel.ts'
import { fakeBridge } from '../../../../test/support/page/fakeBridge.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { DnaPanel } from './DnaPanel.tsx'
import { isEmptyModel } from './model.ts'
import { placesOf } from './PlaybookTimeline.tsx'

/**
 * Without arguments this is a model that isEmptyModel takes for empty; each argument changes just
 * one side of that.
 */
const model = (profile: Partial<UserDNA['profile']> = {}, sessionsObserved = 0): UserDNA => ({
  version: 1,
  profile: { expertise: [], languages: [], likes: [], dislikes: [], styleNotes: [], ...profile },
  patterns: [],
  feedback: [],
  stats: { sessionsObserved, factsRecorded: 0, updatedAt: 0 },
})

/**
 * The capital in "Tabs" matters: the folder's model has "tabs", so matching must ignore case.
 */
const own = model({ name: 'Sam', likes: ['Tabs', 'old'] })

/** A folder that has facts of its own about whoever opens it. */
function openFolder() {
  // The answer to dnaGet depends on its argument, just as the page asks twice: once for the folder
  // and once, with no argument, for the user's own model.
  fakeBridge.answer({
    dnaGet: (folder) => (folder ? model({ name: 'Sam', likes: ['full access', 'tabs', 'old'] }) : own),
    dnaStats: () => null,
    dnaUpdate: () => ({ ok: true }),
  })
  useAppStore.setState({ workspace: '/w' })
  render(<DnaPanel />)
}

const likes = () => screen.findByLabelText('Likes — Press Enter to add')

test('a new fact is saved without what the folder says of the user', async () => {
  openFolder()
  const field = await likes()
  await screen.findByText('full access')
  // "full access" stands only in the folder's model, so its chip may have no button to remove it.
  expect(screen.getByText('full access').parentElement?.querySelector('button')).toBeNull()

  // Blank text and a case variant of a known item must send nothing, while " pnpm " is trimmed and
  // saved. Of three entries, one call is left.
  for (const typed of ['  ', ' TABS ', ' pnpm ']) {
    fireEvent.change(field, { target: { value: typed } })
    fireEvent.keyDown(field, { key: 'Enter' })
  }
  const saved = { section: 'profile', patch: { likes: ['Tabs', 'old', 'pnpm'] } }
  // The outer list holds the calls and the inner one the arguments, so this also proves that there
  // was exactly one save. "full access" must not be in it.
  await waitFor(() => expect(fakeBridge.calls('dnaUpdate')).toEqual([[saved]]))
})

test('a fact goes in whatever letters the folder has written it', async () => {
  openFolder()
  const chip = await screen.findByText('tabs')
  // The chip reads "tabs" but the user's own entry is "Tabs". It still counts as own, and removing
  // it leaves only "old" in the saved list.
  fireEvent.click(chip.parentElement?.querySelector('button') as HTMLElement)
  const saved = { section: 'profile', patch: { likes: ['old'] } }
  await waitFor(() => expect(fakeBridge.calls('dnaUpdate')).toEqual([[saved]]))
})

test('forgetting takes along what runs have left in the folder, and says when it could not', async () => {
  openFolder()
  vi.spyOn(window, 'confirm').mockReturnValue(true)
  // A refusal that arrives as an answer, not as a rejected promise, must still reach the notice.
  const secClearMemory = vi.fn(() => ({ ok: false, cleared: false, error: 'EACCES' }))
  fakeBridge.answer({ secClearMemory, dnaClear: () => ({ cleared: true }) })
  fireEvent.click(screen.getByRole('button', { name: 'Forget workspace' }))
  await waitFor(() => expect(useAppStore.getState().notice).toBe('Error: EACCES'))

  fakeBridge.answer({ secClearMemory: () => ({ ok: true, cleared: true }) })
  await waitFor(() => fireEvent.click(screen.getByRole('button', { name: 'Forget all' })))
  await waitFor(() => expect(useAppStore.getState().notice).toBe('All DNA forgotten'))
  // The order counts. Forgetting the workspace calls secClearMemory alone; forgetting all calls it
  // again and then dnaClear.
  expect(fakeBridge.called().filter((name) => /lear/.test(name))).toEqual([
    'secClearMemory',
    'secClearMemory',
    'dnaClear',
  ])
})

test('what cannot be read is not called empty', async () => {
  fakeBridge.answer({ dnaGet: () => Promise.reject(new Error('EACCES')) })
  render(<DnaPanel />)
  // The text content joins the message and the label of the button with no space between them.
  expect((await screen.findByRole('alert')).textContent).toBe('EACCESRefresh')
  expect(screen.queryByText(/learns how you work/)).toBeNull()
})

test('a model that has seen a session is not empty', () => {
  expect([isEmptyModel(model()), isEmptyModel(model({}, 3)), isEmptyModel(own)]).toEqual([true, false, false])
})

test('of many versions, as many are named as there is room for, the last one always', () => {
  // One version stands in the middle, (18 + 522) / 2 = 270. Three have a gap of 504 / 2 = 252,
  // which gives 18, 270 and 522.
  expect(placesOf(1)).toEqual([{ x: 270, isNamed: true }])
  expect(placesOf(3).map(({ x }) => x)).toEqual([18, 270, 522])
  // With 40 versions the gap is 504 / 39, about 12.9, so every fourth place is a candidate for a
  // name. Indexes 0 to 32 give nine names and the last one makes ten; 36 stays unnamed, as it
  // would crowd 39.
  const named = placesOf(40).filter(({ isNamed }) => isNamed)
  expect(named.length).toBeGreaterThan(5)
  expect(named.at(-1)?.x).toBe(522)
  expect(named.every(({ x }, at) => at === 0 || x - (named[at - 1]?.x ?? 0) >= 48)).toBe(true)
})
