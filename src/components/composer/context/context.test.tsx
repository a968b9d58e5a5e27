/*
 * Checks the orb and the useContextWindow hook through the shared store. The tests write figures
 * into it, or let fakeBridge answer for the model, and then read the rendered button or the store.
 * openConversation runs before each.
 */
import { act, fireEvent, render, renderHook, screen } from '@testing-library/react'
import { beforeEach, expect, test, vi } from 'vitest'
import { openConversation } from '../../../../test/support/page/conversation.ts'
import { fakeBridge } from '../../../../test/support/page/fakeBridge.ts'
import { useContextWindow } from '../../../hooks/useContextWindow.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { ContextOrb } from './ContextOrb.tsx'

const orb = () => screen.getByRole('button', { name: /^Context lens/ })
const show = (tokens: number, ctxWindow: number, ctxWindowEstimated = false) =>
  useAppStore.setState({
    ctxWindow,
    ctxWindowEstimated,
    lastTurnUsage: { inputTokens: tokens, outputTokens: 0, costUsd: 0 },
  })

beforeEach(() => openConversation())

test('what is being streamed counts as an estimate', () => {
  show(10_000, 200_000)
  render(<ContextOrb />)
  expect(orb().textContent).toBe('5%')
  // Both are needed for the fill to count as streaming. The 4000 characters add 1000 tokens to the
  // 10000, which makes 5.5% of 200000 and brings the "≈".
  act(() => useAppStore.setState({ running: true, liveStreamChars: 4000 }))
  expect(orb().getAttribute('aria-label')).toBe('Context lens — ≈ 11000 / 200000 tokens (5.5%)')
})

test('an estimated window that is overfull is none; Escape closes the lens alone', async () => {
  show(250_000, 200_000, true)
  render(<ContextOrb />)
  // 250000 tokens do not fit an estimated 200000, so the percent is null and the label falls back
  // to the token count.
  expect(orb().textContent).toBe('250.0k')
  await act(async () => orb().click())
  const lens = await screen.findByText('NO WINDOW')
  // Listens on the window, where a key press arrives last: it hears nothing only if the lens has
  // stopped the Escape on its way.
  const hear = vi.fn()
  addEventListener('keydown', hear)
  fireEvent.keyDown(lens, { key: 'Escape' })
  removeEventListener('keydown', hear)
  expect(screen.queryByText('NO WINDOW')).toBe(null)
  expect(hear).not.toHaveBeenCalled()
})

test('an estimate never takes the place of what is known of the same model', async () => {
  const info = (contextWindow: number, ctxEstimated: boolean) =>
    fakeBridge.answer({ modelInfo: () => ({ contextWindow, ctxEstimated }) })
  const known = () => [useAppStore.getState().ctxWindow, useAppStore.getState().ctxWindowEstimated]
  const look = () => act(async () => void dispatchEvent(new Event('focus')))
  info(1_000_000, false)
  renderHook(useContextWindow)
  // Lets the first answer reach the store before the next one replaces it.
  await act(async () => {})
  info(200_000, true)
  await look()
  expect(known()).toEqual([1_000_000, false])
  // Another model, so the exact window of the first no longer holds and the estimate is taken.
  await act(async () => useAppStore.getState().setModel('openai', 'other'))
  expect(known()).toEqual([200_000, true])
  // The other way round, an exact answer does replace an estimate.
  info(400_000, false)
  await look()
  expect(known()).toEqual([400_000, false])
})
