/*
 * Renders the whole home page over a store filled by hand, and checks what is listed, what a click
 * sets off and what a first start shows. The tables at the end pin the formatting helpers behind
 * the page: session line, chart path and greeting.
 */
import { fireEvent, render, screen, waitFor } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import type { SubagentRecord } from '../../../shared/run/subagents.ts'
import type { SessionMeta } from '../../../shared/session.ts'
import { greetingAt } from '../../lib/format/greeting.ts'
import { sessionMetaLine } from '../../lib/format/sessionMeta.ts'
import { sparklinePath } from '../../lib/format/sparkline.ts'
import { useToasts } from '../../lib/toasts.ts'
import { useAppStore } from '../../store/appStore.ts'
import { HomePage } from './HomePage.tsx'

/**
 * One number gives id, title, time of change and tokens, so a larger number means a newer session.
 * The rest overrides single fields.
 */
const session = (at: number, rest: Partial<SessionMeta> = {}): SessionMeta => ({
  id: `s${at}`,
  title: `Session ${at}`,
  createdAt: 0,
  updatedAt: at,
  messageCount: 2,
  totalTokens: at * 1000,
  totalCostUsd: 0,
  ...rest,
})

test('the six newest conversations are listed, and a click opens one again', () => {
  const openSession = vi.fn(async () => {})
  // The order is mixed, so the expected list can only come from sorting.
  useAppStore.setState({ sessions: [3, 1, 7, 2, 6, 5, 4].map((at) => session(at)), openSession })
  render(<HomePage />)
  const titles = screen.getAllByText(/^Session \d$/).map((title) => title.textContent)
  expect(titles).toEqual([7, 6, 5, 4, 3, 2].map((at) => `Session ${at}`))
  // No view for sessions is set up here, so the button unfolds the list in place and the seventh
  // appears.
  fireEvent.click(screen.getByText('View all'))
  expect(screen.getAllByText(/^Session \d$/)).toHaveLength(7)
  fireEvent.click(screen.getByText('Session 5'))
  expect(openSession).toHaveBeenCalledWith('s5')
})

test('why a conversation cannot be opened is told', async () => {
  const openSession = vi.fn().mockRejectedValue(new Error('EACCES'))
  useAppStore.setState({ sessions: [session(1)], openSession })
  render(<HomePage />)
  fireEvent.click(screen.getByText('Session 1'))
  // The refusal arrives after the click has returned, hence the wait. The toast carries the bare
  // message of the error.
  await waitFor(() => expect(useToasts.getState().map(({ title }) => title)).toEqual(['EACCES']))
})

test('a conversation names the folder that it is about', () => {
  useAppStore.setState({ sessions: [session(1, { workspace: '/home/a/lamps' })] })
  render(<HomePage />)
  // The button is found by a pattern because its name also holds the folder, the details and the
  // time. The dash stands where a model would be named.
  expect(screen.getByRole('button', { name: /Session 1/ }).textContent).toContain('lamps · — · 2 msg')
})

test('a first start says what to do, and offers no way that leads nowhere', () => {
  render(<HomePage />)
  expect(screen.getByText(/^No sessions yet/)).toBeTruthy()
  expect(screen.getByText(/^No projects yet/)).toBeTruthy()
  expect(screen.queryByText('View all')).toBeNull()
  expect(screen.queryByText('Running now')).toBeNull()
  const tiles = [...document.querySelectorAll<HTMLButtonElement>('.tile')]
  // With nothing set up, no tile has a place to lead to, so all six are disabled.
  expect(tiles.map((tile) => tile.disabled)).toEqual(Array(6).fill(true))
})

test('only who still works is running now', () => {
  const failed = { id: 'b', label: 'Tester', status: 'error' } as SubagentRecord
  const progress = (label: string, done: number) => ({ label, done, total: 48 })
  // Three ways to stand: a has done 48 of 48, b is unfinished but failed in the ledger, c is
  // unfinished with no record. Only c remains, and it brings up the card without a run being set.
  useAppStore.setState({
    subagentProgress: { a: progress('explorer', 48), b: progress('tester', 1), c: progress('architect', 2) },
    subagents: [failed],
  })
  render(<HomePage />)
  const rows = [...document.querySelectorAll('.now-row')].map((row) => row.textContent)
  // Label and count touch because the text of neighbouring elements is joined without a space.
  expect(rows).toEqual(['architect2/48'])
})

test('a new session brings the chat back', () => {
  useAppStore.setState({ chatOpen: false })
  render(<HomePage />)
  fireEvent.click(screen.getByText('New Session'))
  // Read straight after the click, without waiting: the chat must be open and the new session in
  // the store by then.
  const { chatOpen, session: open } = useAppStore.getState()
  expect([chatOpen, open?.title]).toEqual([true, 'New session'])
})

// Tokens are rounded to thousands, so 1499 gives 1k and 1500 gives 2k. A cost of 0 is left out,
// and 0.0456 is rounded to three places.
test.each([
  [{ totalTokens: 1499, totalCostUsd: 0 }, '— · 2 msg · 1k tok'],
  [{ totalTokens: 1500, totalCostUsd: 0.0456, model: 'a/b' }, 'a/b · 2 msg · 2k tok · $0.046'],
])('the line of a session with %o: %s', (rest, line) => {
  expect(sessionMetaLine(session(1, rest))).toBe(line)
})

// No values give a flat line without dots, a single one sits in the middle at 160. Two span 7 to
// 313, where the smaller lies at 49 and the larger at 7, as y grows downwards.
test.each([
  [[], 'M7 49 L313 49', 0],
  [[5], 'M160.0 49.0', 1],
  [[0, 100], 'M7.0 49.0 L313.0 7.0', 2],
])('the line through %o: %s', (values, path, dots) => {
  const line = sparklinePath(values)
  expect([line.path, line.dots.length]).toEqual([path, dots])
})

// The first two rows mark the border between night and morning: 4 is still late, 5 is morning.
test.each([
  [4, 'Working late'],
  [5, 'Good morning'],
  [12, 'Good afternoon'],
  [23, 'Good evening'],
])('at %d: %s', (hour, greeting) => {
  expect(greetingAt(hour).en).toBe(greeting)
})
