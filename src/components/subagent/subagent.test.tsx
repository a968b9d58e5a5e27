/*
 * Tests the timeline as a plain function and the detail as a rendered modal. The modal tests set
 * the bridge's answer and open the id in the store before rendering, since the component renders
 * nothing without an id. The record isn't in the store's list, so it has to come through the
 * bridge.
 */
import { fireEvent, render, screen, waitFor } from '@testing-library/react'
import { expect, test } from 'vitest'
import type { SubagentRecord } from '../../../shared/run/subagents.ts'
import { fakeBridge } from '../../../test/support/page/fakeBridge.ts'
import { makeTranslator } from '../../i18n/translator.ts'
import { useAppStore } from '../../store/appStore.ts'
import { SubagentDetail } from './SubagentDetail.tsx'
import { timelineOf } from './timeline.ts'

const store = useAppStore.getState
/**
 * Finished at 2 of 4 on purpose, so that the tests can tell step figures from the status. Its
 * times are 61000 ms apart.
 */
const record: SubagentRecord = {
  id: 'abcdefgh-1',
  label: 'Explore',
  role: 'review',
  description: '',
  prompt: 'Look at the prices',
  status: 'done',
  done: 2,
  total: 4,
  startedAt: 1000,
  endedAt: 62_000,
  workspace: '/w',
  sessionId: 's1',
  background: false,
  attempt: 0,
  summary: 'All is well',
}

/**
 * Without a text the step key is left out altogether, not set to undefined.
 */
const step = (at: number, done: number, text?: string) => ({
  at,
  done,
  total: 4,
  ...(text && { step: text }),
})

// Without steps the closing count falls back to the record's total, 4; with steps it is the last
// one's done, 2. The second report of step 1 is dropped, and the first keeps its text. The aborted
// case has no error message, so the general failure text appears.
test.each<[string, Partial<SubagentRecord>, ReturnType<typeof step>[], string[]]>([
  ['without steps', {}, [], ['Delegated to Code Reviewer', 'Finished · 4 steps']],
  [
    'with a step told twice',
    { endedAt: 9000 },
    [step(2000, 1, 'reading'), step(3000, 1), step(4000, 2)],
    ['Delegated to Code Reviewer', 'Step 1 of 4 · reading', 'Step 2 of 4', 'Finished · 2 steps'],
  ],
  ['that was aborted', { status: 'aborted' }, [], ['Delegated to Code Reviewer', 'Subagent failed']],
])('the timeline of a subagent %s', (_, members, steps, texts) => {
  const events = timelineOf({ ...record, ...members }, steps, makeTranslator('en'), String)
  expect(events.map((event) => event.text)).toEqual(texts)
})

test('a subagent of an earlier day comes from the ledger, and leads to its conversation', async () => {
  fakeBridge.answer({ subagentsGet: () => record, loadSession: () => null })
  store().openSubagentDetail(record.id)
  render(<SubagentDetail />)
  await screen.findByText('All is well')
  expect(screen.getByText('1m 1s')).toBeTruthy()
  // A finished subagent is at 100 although only 2 of its 4 steps are done.
  expect(screen.getByRole('progressbar').getAttribute('aria-valuenow')).toBe('100')
  // One click does two things: the detail closes at once, and the session is asked for by the
  // record's session id.
  fireEvent.click(screen.getByRole('button', { name: /MAIN SESSION/ }))
  expect(store().subagentDetailId).toBeNull()
  await waitFor(() => expect(fakeBridge.calls('loadSession')).toEqual([['s1']]))
})

test('one that is gone says so, and cannot be run again', async () => {
  fakeBridge.answer({ subagentsGet: () => null })
  store().openSubagentDetail('gone')
  render(<SubagentDetail />)
  await screen.findByText('This subagent is no longer in the ledger.')
  expect(screen.getByRole<HTMLButtonElement>('button', { name: 'Retry' }).disabled).toBe(true)
})
