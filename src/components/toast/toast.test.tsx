/*
 * Runs the toasts from end to end: `showToast` or the store's `notify` puts them in, `ToastStack`
 * draws them, and the clock takes them out. Where time matters, the fake clock is set before
 * drawing, because a card starts its timer as it mounts.
 */
import { act, fireEvent, render, screen } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { showToast } from '../../lib/toasts.ts'
import { useAppStore } from '../../store/appStore.ts'
import { ToastStack } from './ToastStack.tsx'

/**
 * Cards on their way out are still in the document, so they count here too.
 */
const titles = () =>
  screen.queryAllByRole('status').map((card) => card.querySelector('.toast-title')?.textContent)

test('the newest four show, and each leaves by itself', () => {
  vi.useFakeTimers()
  render(<ToastStack />)
  act(() => {
    for (const title of ['1', '2', '3', '4', '5']) showToast({ title })
  })
  expect(titles()).toEqual(['2', '3', '4', '5'])
  act(() => vi.advanceTimersByTime(4000))
  // Leaving takes two steps: after 4000 ms the four cards are only marked, and 150 ms later they
  // are gone.
  expect(document.querySelectorAll('.toast-exit')).toHaveLength(4)
  act(() => vi.advanceTimersByTime(150))
  expect(titles()).toEqual([])
})

test('the action runs, and its toast leaves', () => {
  vi.useFakeTimers()
  const onAction = vi.fn()
  render(<ToastStack />)
  act(() => showToast({ title: 'Blocked', actionLabel: 'Allow once', onAction }))
  fireEvent.click(screen.getByText('Allow once'))
  expect(onAction).toHaveBeenCalledOnce()
  act(() => vi.advanceTimersByTime(150))
  expect(titles()).toEqual([])
})

test('a notice shows as a toast, and again once it has gone', () => {
  vi.useFakeTimers()
  const { notify } = useAppStore.getState()
  render(<ToastStack />)
  act(() => notify('Create failed'))
  // The stack compares the notice with the one before, so the same text twice in a row is no
  // change and makes no second card.
  act(() => notify('Create failed'))
  expect(titles()).toEqual(['Create failed'])
  expect(document.querySelector('.toast-error')).not.toBeNull()
  // By now the store has let go of the notice, so the same text counts as new, though the first
  // card still stands.
  act(() => vi.advanceTimersByTime(3500))
  act(() => notify('Create failed'))
  expect(titles()).toEqual(['Create failed', 'Create failed'])
})

test('of two notices at once, none is lost', () => {
  render(<ToastStack />)
  // Both fall into one `act`, so React draws only after the second. The stack hears of "One"
  // because it subscribes to the store directly.
  act(() => {
    useAppStore.getState().notify('One')
    useAppStore.getState().notify('Two')
  })
  expect(titles()).toEqual(['One', 'Two'])
})
