/*
 * Renders the whole status bar over the store and a fake bridge, and reads the result from the
 * page. Each test prepares store state or bridge answers, renders, and then awaits `answers()`,
 * because the polled figures arrive through promises.
 */
import { act, render, screen } from '@testing-library/react'
import { expect, test } from 'vitest'
import type { ChatMessage } from '../../../../shared/session.ts'
import { fakeBridge } from '../../../../test/support/page/fakeBridge.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { StatusBar } from './StatusBar.tsx'

const { setState, getState } = useAppStore
/**
 * The role doubles as the id, so a list can hold one row of each role.
 */
const row = (role: ChatMessage['role'], model?: string): ChatMessage => ({
  id: role,
  role,
  content: '',
  timestamp: 0,
  ...(model && { model }),
})
/**
 * An empty async `act` lets settled promises and the renders they cause finish.
 */
const answers = () => act(async () => {})

test('the light tells of the agent’s newest word, not of the user’s', async () => {
  await getState().newSession()
  const { session } = getState()
  setState({ session: session && { ...session, messages: [row('assistant', 'error'), row('user')] } })
  render(<StatusBar />)
  await answers()
  expect(screen.getByLabelText('agent error')).toBeTruthy()
  // The error is still in the messages; running goes before it.
  act(() => setState({ running: true }))
  expect(screen.getByLabelText('agent running')).toBeTruthy()
})

test('counts use the chosen digits; subagents and the queue keep theirs', async () => {
  setState((s) => ({
    settings: { ...s.settings, numerals: 'arabic' },
    subagentProgress: { a: { label: 'a', done: 3, total: 3 }, b: { label: 'b', done: 0, total: 0 } },
    todos: (['completed', 'pending', 'pending'] as const).map((status, at) => ({
      id: String(at),
      content: '',
      status,
    })),
    queuedCount: 2,
  }))
  render(<StatusBar />)
  await answers()
  const texts = [...document.querySelectorAll('.sb-stamp')].map((stamp) => stamp.textContent)
  expect(texts.slice(1)).toEqual(['SUBAGENTS 1/2', 'TASKS ١/٣', 'QUEUE 2'])
  expect(document.querySelector<HTMLElement>('.sb-bar i')?.style.width).toBe('33%')
})

// 60.4 is above the limit of 60 only before rounding. No claims and a rejected call keep the other
// two chips away.
test('figures show when they are known, and warn above their limit', async () => {
  fakeBridge.answer({
    appMetrics: () => ({ cpuPercent: 60.4, memoryMB: 411.6 }),
    metricsHonesty: () => ({ falseDone: { claimed: 0, falseDone: 0, rate: 0 } }),
    mcpHealthGet: () => Promise.reject(new Error('no')),
  })
  render(<StatusBar />)
  await answers()
  expect(screen.getByTitle(/App performance/)).toMatchObject({
    textContent: '60% · 412 MB',
    className: expect.stringContaining('is-warn'),
  })
  expect(screen.queryByText(/FD|MCP/)).toBeNull()
})

// Both servers have 14 tools, so a sum of 28 would mean that the one that is down was counted.
test('the tools of a server are counted as soon as it is up', async () => {
  const server = { id: 'a', name: 'A', toolCount: 14, restarts: 0, status: 'up' } as const
  fakeBridge.answer({ mcpHealthGet: () => [] })
  render(<StatusBar />)
  await answers()
  expect(screen.getByText(/^MCP/).textContent).toBe('MCP tools · 0')
  fakeBridge.answer({ mcpHealthGet: () => [server, { ...server, id: 'b', status: 'down' }] })
  fakeBridge.push('onMcpHealth', server)
  await answers()
  expect(screen.getByText(/^MCP/).textContent).toBe('MCP tools · 14')
})
