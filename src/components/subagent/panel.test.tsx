/*
 * Checks the duration text, the map geometry and the whole panel against a fake bridge. The panel
 * tests answer the bridge calls first and render afterwards, because the panel loads its rows as
 * it mounts. They then act through roles and visible texts and look at the store and the recorded
 * calls for the result.
 */
import { act, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { expect, test } from 'vitest'
import type { SubagentRecord } from '../../../shared/run/subagents.ts'
import { fakeBridge } from '../../../test/support/page/fakeBridge.ts'
import { useAppStore } from '../../store/appStore.ts'
import { durationOf } from './SubagentCard.tsx'
import { SubagentsPanel } from './SubagentsPanel.tsx'
import { roleOnMap, slotAt } from './slots.ts'

/**
 * The function itself and not its result, so each store() call sees the current state.
 */
const store = useAppStore.getState
/**
 * A running record at 1 of 4, which is why the names below say 25%. The members come last and so
 * override the defaults.
 */
const record = (id: string, members: Partial<SubagentRecord> = {}): SubagentRecord => ({
  id,
  label: `Task ${id}`,
  role: 'explore',
  description: '',
  prompt: '',
  status: 'running',
  done: 1,
  total: 4,
  startedAt: 1,
  workspace: '',
  sessionId: 's',
  background: false,
  attempt: 0,
  ...members,
})

// A length of 0 counts as not known here. The last case has no stored duration, so it comes from
// the times: 62500 - 1000 is 61500 ms, cut to 1m 1s.
test.each([
  [{ durationMs: 0 }, '—'],
  [{}, '—'],
  [{ durationMs: 950 }, '950ms'],
  [{ startedAt: 1000, endedAt: 62_500 }, '1m 1s'],
])('it took %j: %s', (members, text) => {
  expect(durationOf(record('a', members))).toBe(text)
})

test('the map begins above the lead agent, and names roles in little room', () => {
  expect(slotAt(0)).toMatchObject({ x: 230, y: 70, name: { x: 249, side: 'start' } })
  // Slot 4 lies at 4 * 72 - 90 = 198 degrees, on the left half, so its name ends at the line. The
  // role below loses its spaces before it is cut to ten characters.
  expect(slotAt(4).name.side).toBe('end')
  expect(roleOnMap('code-review er two')).toBe('CODE-REVIE')
})

test('a team of seven: five on the map, the failed ones with a way to try again', async () => {
  const failed = [
    record('5', { status: 'error', error: 'No key' }),
    record('6', { status: 'aborted', error: 'Stopped' }),
  ]
  // The failed ones come last, so the five running ones fill the map and no failed one is on it
  // until the filter is set.
  const rows = [...['0', '1', '2', '3', '4'].map((id) => record(id)), ...failed]
  fakeBridge.answer({ subagentsList: () => rows, subagentsRetry: () => ({ ok: true }) })
  render(<SubagentsPanel />)
  await screen.findByText('5 / 7')
  expect(screen.getAllByRole('button', { name: 'explore — RUNNING — 25%' })).toHaveLength(5)

  fireEvent.click(screen.getByRole('radio', { name: 'FAILED' }))
  screen.getByText('2 / 7')
  const [retry] = screen.getAllByRole('button', { name: 'Retry' })
  if (retry) fireEvent.click(retry)
  await waitFor(() => expect(fakeBridge.calls('subagentsRetry')).toEqual([['5']]))
  await waitFor(() => expect(store().notice).toBe('Re-running the subagent…'))

  // Possible only now: with the filter on, the failed subagents have moved up into the first
  // places of the map.
  fireEvent.click(screen.getByRole('button', { name: 'explore — ERROR — 25%' }))
  expect(store().subagentDetailId).toBe('5')
  act(() => store().closeSubagentDetail())
})

test('a ledger that cannot be read or cleared is not called empty', async () => {
  const refuse = () => Promise.reject(new Error('EACCES'))
  fakeBridge.answer({ subagentsList: refuse, subagentsClear: refuse })
  render(<SubagentsPanel />)
  await screen.findByText('EACCES')
  expect(screen.queryByText('No subagents yet')).toBeNull()

  // Clear is disabled without rows, so one is put in the store directly. It must still be on
  // screen after the refusal.
  act(() => useAppStore.setState({ subagents: [record('a')] }))
  fireEvent.click(screen.getByRole('button', { name: 'Clear history' }))
  await waitFor(() => expect(store().notice).toBe('Could not clear the history'))
  screen.getByText('Task a')
})
