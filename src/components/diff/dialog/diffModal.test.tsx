/*
 * Drives the diff dialog through the app store: requests arrive by `receive` or `setDiffView`,
 * keys and clicks answer them, and the fake bridge records what was sent. A line of text stands in
 * for the editor and tells which layout it was given. `performance.now` is mocked where the time
 * between keys decides whether a key counts as an answer.
 */
import { act, fireEvent, render, screen } from '@testing-library/react'
import { beforeEach, expect, test, vi } from 'vitest'
import { openConversation, receive } from '../../../../test/support/page/conversation.ts'
import { fakeBridge } from '../../../../test/support/page/fakeBridge.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { DiffModal } from './DiffModal.tsx'

// The editor needs a browser that lays out.
vi.mock('../../editor/DiffEditor.tsx', () => ({
  default: ({ isSplit }: { isSplit: boolean }) => `split: ${isSplit}`,
}))

const answers = () =>
  fakeBridge.calls('agentApproval').map(([{ requestId, action }]) => `${requestId} ${action}`)
const press = (key: string, target: Element = document.body) =>
  act(async () => void fireEvent.keyDown(target, { key }))
/**
 * Here `a` stays, `b` goes, `c` and `d` come, which gives the +2 / −1 expected below.
 */
const askToWrite = (requestId: string) =>
  act(async () =>
    receive({
      type: 'approval_request',
      requestId,
      kind: 'write',
      title: `Write ${requestId}`,
      detail: '',
      payload: { path: '/w/a.ts', oldText: 'a\nb', newText: 'a\nc\nd' },
    }),
  )

beforeEach(() => {
  openConversation()
  fakeBridge.answer({ agentApproval: () => undefined })
})

test('a write waits for the answer beside its change', async () => {
  let now = 0
  // Each reading is a second later than the last, so no key here passes for part of a typed
  // sentence.
  vi.spyOn(performance, 'now').mockImplementation(() => (now += 1000))
  render(<DiffModal />)
  await askToWrite('one')
  expect(screen.getByRole('dialog', { name: 'Working tree diff' }).textContent).toContain(
    'Write one/w/a.ts+2 / −1',
  )
  expect(await screen.findByText('split: true')).toBeTruthy()
  fireEvent.click(screen.getByRole('radio', { name: 'Unified view' }))
  expect(screen.getByText('split: false')).toBeTruthy()
  // Enter pressed on a button belongs to that button, so it must not also allow the write.
  await press('Enter', screen.getByRole('button', { name: /^Deny/ }))
  expect(answers()).toEqual([])
  await press('Enter')
  expect(screen.queryByRole('dialog')).toBe(null)

  await askToWrite('two')
  // The unified view chosen for `one` does not carry over to `two`.
  expect(screen.getByText('split: true')).toBeTruthy()
  await press('Escape')
  expect(answers()).toEqual(['one allow', 'two deny'])
  expect(useAppStore.getState().diffView).toBe(null)
})

test('the reason why the agent must ask stands above the change, in both languages', async () => {
  render(<DiffModal />)
  const payload = { path: '/w/.git/config', oldText: '', newText: 'x', reason: 'programs' }
  const ask = {
    type: 'approval_request',
    kind: 'write',
    title: 'Edit file (starts programs)',
    detail: '',
  } as const
  await act(async () => receive({ ...ask, requestId: 'one', payload }))
  // The path follows `Edit file` at once: the bracketed part of the sent title is not in the
  // heading, and the reason stands further down.
  expect(screen.getByRole('dialog').textContent).toMatch(/^Edit file\/w.*Starts programs: /)
  await act(async () => useAppStore.getState().updateSettings({ language: 'ar' }))
  expect(screen.getByText(/^يشغّل برامج/)).toBeTruthy()
})

test('the keys of a sentence that is being typed are no answer', async () => {
  // The clock stands still until it is moved, so the first `a` falls at the moment the request
  // appears and is ignored.
  const now = vi.spyOn(performance, 'now').mockReturnValue(10_000)
  render(<DiffModal />)
  await askToWrite('one')
  await press('a')
  now.mockReturnValue(10_900)
  fireEvent.focus(window) // back from another program
  // Only 600 ms after the focus came back, which is still too early.
  now.mockReturnValue(11_500)
  await press('a')
  now.mockReturnValue(13_000)
  await press('w')
  now.mockReturnValue(13_100)
  await press('a')
  expect(answers()).toEqual([])
  // The `a` at 13,100 came 100 ms after the `w` and was typing; 900 ms after the last key it
  // counts.
  now.mockReturnValue(14_000)
  await press('a')
  expect(answers()).toEqual(['one always'])
})

test('a patch asks for nothing', async () => {
  render(<DiffModal />)
  // Three hunks, because a patch with fewer names no largest ones and has no button for them.
  const patch = '@@ -1 +1 @@\n-a\n+b\n@@ -9 +9 @@\n+c\n@@ -20 +20 @@\n+d'
  act(() => useAppStore.getState().setDiffView({ title: 'Diff', path: '', oldText: '', newText: '', patch }))
  expect(screen.getByRole('button', { name: 'Review the top 3' })).toBeTruthy()
  await press('Enter')
  fireEvent.click(screen.getAllByRole('button', { name: 'Close' }).at(-1) ?? document.body)
  expect(useAppStore.getState().diffView).toBe(null)
  expect(answers()).toEqual([])
})
