/*
 * Runs the chip and its menu against a fake bridge and checks the pin in the store, the notices
 * and the calls that were made. Each test starts with an open conversation in "/w" and bridge
 * answers that succeed; a test swaps in a failing answer where it needs one. The menu and its list
 * arrive asynchronously, so the tests wait for texts and rows before they go on.
 */
import { act, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { beforeEach, expect, test } from 'vitest'
import type { WorktreeInfo } from '../../../../shared/workspace/git.ts'
import { openConversation } from '../../../../test/support/page/conversation.ts'
import { fakeBridge } from '../../../../test/support/page/fakeBridge.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { WorktreeChip } from './WorktreeChip.tsx'

const store = useAppStore.getState
const worktree = (name: string, path = `/${name}`, more = {}): WorktreeInfo => ({
  name,
  path,
  branch: `vavedi/${name}`,
  createdAt: 1,
  ...more,
})
/**
 * The first has the path of the open folder, so the menu leaves it out. The second has changes,
 * which adds the star to its branch.
 */
const LIST = [worktree('w', '/w'), worktree('fix', '/fix', { dirty: true })]
/**
 * The texts of a row run together without a space: "Main tree" and the folder "w" read "Main
 * treew".
 */
const options = () => screen.getAllByRole('option').map((row) => row.textContent)
/**
 * The menu must be closed at this point: getByRole throws when it finds more than one button, and
 * an open menu has its own.
 */
const openMenu = async () => {
  fireEvent.click(screen.getByRole('button'))
  await screen.findByText('Where this chat runs')
}

beforeEach(() => {
  openConversation()
  fakeBridge.answer({
    worktreeList: () => LIST,
    worktreeResolve: (_, name) => worktree(name),
    worktreeCreate: (_, name) => worktree(name),
  })
  render(<WorktreeChip />)
})

test('a conversation can be sent to a worktree and back', async () => {
  await openMenu()
  await waitFor(() => expect(options()).toEqual(['Main treew', 'fixvavedi/fix · *']))
  fireEvent.click(screen.getByText('fix'))
  await waitFor(() => expect(store().session?.worktree).toMatchObject({ name: 'fix', path: '/fix' }))
  expect(screen.getByRole('button').title).toBe('Running in worktree: \u2066fix (vavedi/fix)\u2069')
  await openMenu()
  fireEvent.click(screen.getByText('Main tree'))
  // Going back removes the property itself and doesn't leave an empty pin.
  await waitFor(() => expect(store().session).not.toHaveProperty('worktree'))
})

test('one that is gone is given up, but not because the list did not come', async () => {
  const gone = { name: 'old', path: '/old', branch: 'b' }
  // Put straight into the store, since "old" is not in LIST and could not be chosen from the menu.
  act(() => useAppStore.setState((s) => ({ session: s.session && { ...s.session, worktree: gone } })))
  fakeBridge.answer({ worktreeList: () => Promise.reject(new Error('busy')) })
  await openMenu()
  await screen.findByText('No worktrees yet')
  // A failed load looks like an empty list to the user, yet the pin is untouched.
  expect(store().session?.worktree).toEqual(gone)
  // Closes the menu, so that opening it again mounts it anew and asks for the list a second time.
  fireEvent.keyDown(document.body, { key: 'Escape' })
  fakeBridge.answer({ worktreeList: () => LIST })
  await openMenu()
  await waitFor(() => expect(store().session).not.toHaveProperty('worktree'))
  expect(store().notice).toBe(
    'Worktree "old" no longer exists — this chat was unpinned and is back on the main tree.',
  )
})

test('a new one gets a clean name; a failure leaves what was typed', async () => {
  await openMenu()
  fireEvent.click(screen.getByText('New worktree…'))
  const field = screen.getByRole<HTMLInputElement>('textbox')
  const create = async (name: string) => {
    fireEvent.change(field, { target: { value: name } })
    await act(async () => void fireEvent.click(screen.getByText('Create')))
  }
  // Refused for its leading hyphen before the bridge is asked, hence no calls.
  await create('-b')
  expect(store().notice).toMatch(/^Name: 1-40 chars/)
  expect(fakeBridge.calls('worktreeCreate')).toEqual([])

  fakeBridge.answer({ worktreeCreate: () => Promise.reject(new Error('WORKTREE_EXISTS: fix-api')) })
  await create('fix-api')
  // The error's own text becomes the notice, and the form stays open with the name.
  expect([store().notice, field.value]).toEqual(['WORKTREE_EXISTS: fix-api', 'fix-api'])

  fakeBridge.answer({ worktreeCreate: (_, name) => worktree(name) })
  // Capitals and the space at the end are gone by the time the bridge is called.
  await create('Fix-API ')
  expect(fakeBridge.calls('worktreeCreate').at(-1)).toEqual(['/w', 'fix-api'])
  expect([store().session?.worktree?.name, store().notice]).toEqual([
    'fix-api',
    'This chat now runs in: fix-api (vavedi/fix-api)',
  ])
  // Success closes the whole menu and not only the form.
  expect(screen.queryByRole('dialog')).toBeNull()
})
