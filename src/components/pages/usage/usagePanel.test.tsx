/*
 * Renders the whole usage panel against a fake bridge and reads what a user would see. Before each
 * test the store gets a conversation of thirty equal replies with a matching session total, and
 * the bridge gets answers for the metrics and the price. A test that wants a failure replaces
 * those answers before it renders.
 */
import { act, render, screen, within } from '@testing-library/react'
import { beforeEach, expect, test } from 'vitest'
import type { ChatMessage } from '../../../../shared/session.ts'
import { openConversation } from '../../../../test/support/page/conversation.ts'
import { fakeBridge } from '../../../../test/support/page/fakeBridge.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { UsagePanel } from './UsagePanel.tsx'

const METRICS = {
  cpuPercent: 2.5,
  memoryMB: 300,
  processes: 4,
  uptimeSec: 61,
  hostMemTotalMB: 1000,
  hostMemFreeMB: 400,
}
const UNKNOWN_PRICE = { source: 'unknown', input: 1, output: 1, unknown: true }

/**
 * The async act waits for the bridge's answers to reach the page, so the assertions see the loaded
 * state.
 */
const show = () => act(async () => void render(<UsagePanel />))
const replies = (count: number): ChatMessage[] =>
  Array.from({ length: count }, (_, at) => ({
    id: `r${at}`,
    role: 'assistant',
    content: '',
    timestamp: at,
    model: 'nobody-knows',
    usage: { inputTokens: 90, outputTokens: 10, costUsd: 0.02 },
  }))

beforeEach(() => {
  openConversation({ messages: replies(30) })
  // Exactly thirty times one reply (30 × 90, 30 × 10, 30 × 0.02); another total would not
  // reconcile.
  useAppStore.setState({ sessionUsage: { inputTokens: 2700, outputTokens: 300, costUsd: 0.6 } })
  fakeBridge.answer({ appMetrics: () => METRICS, modelInfo: () => ({ price: UNKNOWN_PRICE }) })
})

test('thirty replies: the newest 24, the sum of all, and that they add up; an unknown price leaves what was paid', async () => {
  await show()
  const table = within(screen.getByRole('table', { name: 'Messages — tokens & cost' }))
  // The header is a row too: 24 + 1. The other 6 replies are summed up in the line of older rows.
  expect(table.getAllByRole('row')).toHaveLength(25)
  expect(table.getAllByText('$0.02')).toHaveLength(24)
  expect(screen.getByText(/older rows/).textContent).toBe('+6 older rows · total this session: 3,000')
  expect(screen.getByText(/^Reconciled — 30/)).toBeTruthy()
  expect(screen.getByText(/costs are shown as unknown, never invented/)).toBeTruthy()
})

test('what the main half refuses to tell is said to be unread, and can be asked for again', async () => {
  const refuse = () => Promise.reject(new Error('no answer'))
  fakeBridge.answer({ appMetrics: refuse, modelInfo: refuse })
  await show()
  expect(screen.getAllByRole('alert').map((alert) => alert.textContent)).toEqual([
    'no answerRefresh',
    'no answerRefresh',
  ])
  // One press must renew both requests, since no alert at all may remain afterwards.
  fakeBridge.answer({ appMetrics: () => METRICS, modelInfo: () => ({ price: UNKNOWN_PRICE }) })
  await act(async () => screen.getByRole('button', { name: 'Refresh live stats' }).click())
  expect(screen.queryByRole('alert')).toBe(null)
  expect(screen.getByText('2.5%')).toBeTruthy()
})
