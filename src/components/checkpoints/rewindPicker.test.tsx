/*
 * Renders the rewind dialog over a store with two checkpoints and a bridge with prepared answers,
 * then checks the order, the texts, the restoring and the lock during a run.
 */
import { act, render, screen } from '@testing-library/react'
import { beforeEach, expect, test } from 'vitest'
import { openConversation } from '../../../test/support/page/conversation.ts'
import { fakeBridge } from '../../../test/support/page/fakeBridge.ts'
import { useAppStore } from '../../store/appStore.ts'
import { RewindPicker } from './RewindPicker.tsx'

beforeEach(() => {
  openConversation()
  fakeBridge.answer({
    cpCreate: () => ({}),
    cpRestore: () => ({ restored: -1, skipped: 0 }),
  })
  // Built from local parts, so the row reads 02:05 PM in whichever time zone the test runs.
  const at = new Date(2026, 4, 1, 14, 5).getTime()
  useAppStore.setState({
    rewindPicker: [
      { id: 'new', label: 'before edit', at, fileCount: 3 },
      { id: 'old', label: 'before run', at, fileCount: 12 },
    ],
  })
})

/**
 * Matches the start of the aria-label, which leaves out the dialog's other buttons.
 */
const rows = () => screen.getAllByRole<HTMLButtonElement>('button', { name: /^Restore — / })

test('the newest comes first, and choosing one closes the list', async () => {
  render(<RewindPicker />)
  expect(screen.getByRole('dialog', { name: 'Checkpoints (2)' })).toBeTruthy()
  expect(rows().map((row) => row.textContent)).toEqual([
    'before editlatest02:05 PM · 3 filesRestore',
    'before run02:05 PM · 12 filesRestore',
  ])
  // The asynchronous act lets the work begun by the click settle before the bridge and the store
  // are looked at.
  await act(async () => rows()[1]?.click())
  expect(fakeBridge.calls('cpRestore')).toEqual([['/w', 'old']])
  expect(useAppStore.getState().rewindPicker).toBe(null)
})

test('while the agent writes, nothing can be put back', () => {
  useAppStore.setState({ running: true })
  render(<RewindPicker />)
  expect(rows().every((row) => row.disabled)).toBe(true)
})
