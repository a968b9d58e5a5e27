/*
 * Renders the strip and the recovery line against the real store, with the clock under the test's
 * control. Each test puts its messages and run state into the store, lets time pass, and reads the
 * text that a user would see. The store is shared by the tests, so what one of them sets can still
 * be there in the next.
 */
import { act, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ChatMessage } from '../../../../shared/session.ts'
import { openConversation } from '../../../../test/support/page/conversation.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { PhaseStrip } from './PhaseStrip.tsx'
import { RecoveryLine } from './RecoveryLine.tsx'

const reply = (content: string): ChatMessage => ({
  id: 'a',
  role: 'assistant',
  kind: 'text',
  content,
  streaming: true,
  timestamp: 2,
})
const call: ChatMessage = {
  id: 'c',
  role: 'tool',
  kind: 'tool_call',
  toolName: 'run_command',
  toolCallId: 'c',
  content: '{}',
  timestamp: 2,
}
const mood = () => screen.getByRole('status').textContent
/**
 * Timers that fire here set state in React, so the advance is wrapped in act to have the redraw
 * finished before the next expectation.
 */
const pass = (ms: number) => act(() => void vi.advanceTimersByTime(ms))

function startRun(...messages: ChatMessage[]): void {
  openConversation({ messages })
  // The run starts at 1 and the sample rows carry timestamp 2, so they belong to it.
  useAppStore.setState({ running: true, runStartedAt: 1 })
}
/**
 * Replaces all messages by one streaming reply; without a session the store stays as it was.
 */
const say = (content: string) =>
  act(() =>
    useAppStore.setState(({ session }) => ({
      session: session && { ...session, messages: [reply(content)] },
    })),
  )

// The clock starts at 1, equal to the start of the run, so the time passed is the time elapsed.
beforeEach(() => void vi.useFakeTimers({ now: 1 }))
afterEach(() => void vi.useRealTimers())

test('while a command runs, the strip says so in both languages', () => {
  startRun(call)
  useAppStore.setState(({ sessionUsage }) => ({
    sessionUsage: { ...sessionUsage, inputTokens: 1000, outputTokens: 234 },
  }))
  render(<PhaseStrip />)
  pass(75_000)
  const strip = screen.getByRole('region')
  // The texts of all parts run together: 75,000 ms is 1m 15s, the one call is counted, and 1000 +
  // 234 tokens are shortened to 1.2k.
  expect(strip.textContent).toBe('Verifying(1m 15s)1 tool1.2k tokTHINKWORKBUILDRUNPROVEEsc to interrupt')
  expect(strip.querySelector('[data-state="active"]')?.textContent).toBe('RUN')
  act(() => useAppStore.getState().setLang('ar'))
  expect(mood()).toBe('يتحقّق')
  expect(screen.getAllByRole('listitem')[0]?.textContent).toBe('تفكير')
  act(() => useAppStore.setState({ running: false }))
  expect(screen.queryByRole('region')).toBe(null)
})

test('a reply that has stopped growing is thought about, until it grows again', () => {
  startRun(reply('a'))
  render(<PhaseStrip />)
  // After three quiet seconds the reply still counts as being written; after six it does not.
  pass(3000)
  expect(mood()).toBe('Building')
  pass(3000)
  expect(mood()).toBe('Thinking')
  // The length goes from 1 to 6, which resets the quiet time.
  say('a word')
  expect(mood()).toBe('Building')
  act(() =>
    useAppStore.setState({ pendingApproval: { requestId: 'r', kind: 'command', title: '', detail: '' } }),
  )
  // The approval wins although the reply is still marked as streaming.
  expect(mood()).toBe('Planning')
})

test('a quiet engine is told of, and no longer once it was heard', () => {
  useAppStore.setState({ runRecovery: { since: 1, phase: 'recovering' } })
  render(<RecoveryLine />)
  pass(42_000)
  expect(mood()).toBe('Taking longer than expected — retrying on another provider…+42s')
  act(() => useAppStore.setState({ runRecovery: { since: 1, phase: 'recovered' } }))
  expect(screen.queryByRole('status')).toBe(null)
})
