/*
 * Checks the page of conversations as a user meets it, with a fake bridge in place of the main
 * half, and checks the functions for groups, stamps and event looks directly. The page tests put
 * conversations into the store, set the bridge's answers and only then render, since the page asks
 * for its lists at once. They go from there by visible text and labels in English. Some tests
 * leave lists in the store or answers on the bridge unset, so look at each one's setup before
 * moving it.
 */
import { fireEvent, render, screen, waitFor } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import type { SessionMeta } from '../../../../shared/session.ts'
import { fakeBridge } from '../../../../test/support/page/fakeBridge.ts'
import { makeTranslator } from '../../../i18n/translator.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { sessionGroupOf } from './groups.ts'
import { eventLook, journalStamp } from './journals/stamp.ts'
import { SessionsPage } from './SessionsPage.tsx'

const t = makeTranslator('en')
const HOUR = 60 * 60 * 1000

/**
 * The number is also the age in hours: `session(3)` was changed three hours ago. A lower number is
 * therefore newer, and a list made in counting order is sorted as the page expects.
 */
const session = (no: number, rest: Partial<SessionMeta> = {}): SessionMeta => ({
  id: `s${no}`,
  title: `Talk ${no}`,
  createdAt: 0,
  updatedAt: Date.now() - no * HOUR,
  messageCount: 2,
  totalTokens: 12_345,
  totalCostUsd: 0,
  ...rest,
})

// Months count from 0, so 4 is May. Each time lies near an edge: 12 May 23:59 is a minute before
// yesterday began, and 7 May 00:29 is a minute more than seven days before 00:30 of the 14th.
test.each([
  [new Date(2026, 4, 14, 0, 10), 'today'],
  [new Date(2026, 4, 13, 23, 59), 'yesterday'],
  [new Date(2026, 4, 12, 23, 59), 'week'],
  [new Date(2026, 4, 8, 12), 'week'],
  [new Date(2026, 4, 7, 0, 29), 'earlier'],
])('at 00:30 of 14 May, a conversation of %s is in the group "%s"', (time, group) => {
  expect(sessionGroupOf(time.getTime(), new Date(2026, 4, 14, 0, 30).getTime())).toBe(group)
})

test('a search finds the oldest of 2,000, of which few are in the document', async () => {
  const all = Array.from({ length: 2000 }, (_, no) => session(no))
  // The store gets only the newest 300, so number 1999 can be found only if the page uses the full
  // list from the bridge.
  useAppStore.setState({ sessions: all.slice(0, 300) })
  fakeBridge.answer({ listSessions: () => all, journalList: () => [] })
  render(<SessionsPage />)
  expect(screen.getByText('Talk 1', { selector: 'button' })).toBeTruthy()
  expect(document.querySelectorAll('.session').length).toBeLessThan(60)
  // The leading space and the odd capitals check that the search is trimmed and lowered before it
  // is compared.
  fireEvent.change(screen.getByLabelText('Search sessions…'), { target: { value: ' tALK 1999' } })
  expect(await screen.findByText('Talk 1999')).toBeTruthy()
  // 1,999 hours are about 83 days, so the one match falls in the last group. Its head keeps the
  // number 04 although no other group is shown.
  expect(screen.getByText('Earlier').previousSibling?.textContent).toBe('04')
  fireEvent.change(screen.getByLabelText('Search sessions…'), { target: { value: 'nowhere' } })
  expect(screen.getByText('No results')).toBeTruthy()
  // The search has left no row, yet the timeline still has its eight marks, because it is drawn
  // from all conversations.
  expect(document.querySelectorAll('.session-timeline .fig-mark')).toHaveLength(8)
})

test('what cannot be read is said to be unreadable, and not to be empty', async () => {
  const refuse = () => Promise.reject(new Error('EACCES'))
  fakeBridge.answer({ listSessions: refuse, journalList: refuse })
  render(<SessionsPage />)
  expect(await screen.findByText('Could not read the sessions: EACCES')).toBeTruthy()
  expect(await screen.findByText('Could not read journals: EACCES')).toBeTruthy()
  // The texts for empty lists begin with "No ", and none of them may stand beside an error.
  expect(screen.queryByText(/^No /)).toBeNull()
})

test('another title is stored with the conversation, and the row keeps the focus', async () => {
  // A conversation that isn't open is renamed by loading its record and saving it whole, so the
  // fake needs a full record and not just the row's data.
  const stored = { ...session(3), messages: [], todos: [] }
  const saveSession = vi.fn((record: SessionMeta) => record)
  useAppStore.setState({ sessions: [session(2), session(3)] })
  fakeBridge.answer({ listSessions: () => [session(2), session(3)], loadSession: () => stored, saveSession })
  render(<SessionsPage />)
  // The action buttons are there only while the row is active, and the focus makes it so.
  fireEvent.focus(screen.getByText('Talk 3', { selector: 'button' }))
  fireEvent.click(screen.getByLabelText('Rename'))
  const field = screen.getByLabelText('Name')
  fireEvent.change(field, { target: { value: ' Lamps ' } })
  fireEvent.keyDown(field, { key: 'Enter' })
  await waitFor(() => expect(saveSession).toHaveBeenCalledOnce())
  expect(saveSession.mock.calls[0]?.[0]).toMatchObject({ id: 's3', title: 'Lamps' })
  // The bridge goes on listing the old title, so the button still reads "Talk 3". What counts is
  // that it has the focus again after the field is gone.
  expect(document.activeElement?.textContent).toBe('Talk 3')
})

test('a conversation is deleted only after a yes to its name', async () => {
  const deleteSession = vi.fn(async () => {})
  // The first question is answered with no and the second with yes. Two clicks on Delete must then
  // lead to a single deletion.
  const confirm = vi.spyOn(window, 'confirm').mockReturnValueOnce(false).mockReturnValueOnce(true)
  useAppStore.setState({ sessions: [session(2, { title: 'A $& B' })], deleteSession })
  render(<SessionsPage />)
  fireEvent.focus(screen.getByText('A $& B', { selector: 'button' }))
  fireEvent.click(screen.getByLabelText('Delete'))
  fireEvent.click(screen.getByLabelText('Delete'))
  await waitFor(() => expect(deleteSession).toHaveBeenCalledExactlyOnceWith('s2'))
  // In a plain replacement string, "$&" would stand for the matched text, and the question would
  // show the placeholder in the title.
  expect(confirm).toHaveBeenCalledWith('Delete “A $& B”? This cannot be undone.')
})

test('a journal unfolds with its last events, and then with more of them', async () => {
  const lines = Array.from({ length: 60 }, () => ({ type: 'tool', name: 'read_file', ok: true, ms: 1000 }))
  // The task "chat" makes the row take the title of conversation s2, and the missing outcome makes
  // it read as unfinished.
  const journal = { file: '/j/1.jsonl', sessionId: 's2', task: 'chat', at: 1, events: 60 }
  useAppStore.setState({ sessions: [session(2)] })
  fakeBridge.answer({
    journalList: () => [journal],
    // Gives the last lines up to the cap: 40 of the 60 at first, then all 60 with a cap of 140.
    journalRead: (_, cap = 0) => lines.slice(-cap),
  })
  render(<SessionsPage />)
  // An older file, which doesn't tell what was asked for.
  fireEvent.click(await screen.findByRole('button', { name: /^Talk 2.*Unfinished$/ }))
  expect(await screen.findAllByText('read_file')).toHaveLength(40)
  fireEvent.click(screen.getByText('Load 100 more'))
  await waitFor(() => expect(screen.getAllByText('read_file')).toHaveLength(60))
  expect(screen.queryByText('Load 100 more')).toBeNull()
})

// An outcome without a text of its own is shown in capitals, as "ERROR" is. Without an outcome,
// being at work decides between the last two.
test.each([
  ['completed', false, 'Completed'],
  ['error', false, 'ERROR'],
  [undefined, false, 'Unfinished'],
  [undefined, true, 'RUN'],
])('a run with the outcome %s, at work: %s, is marked "%s"', (outcome, isAtWork, label) => {
  expect(journalStamp(outcome, isAtWork, t).label).toBe(label)
})

// Covers the gaps a line may have: a tool without a name is called "tool", an unknown type is its
// own label, and a line with no type at all still gets a general word.
test.each([
  [
    { type: 'tool', ok: false, ms: 999 },
    { tone: 'bad', label: 'tool', detail: '999ms' },
  ],
  [
    { type: 'continue', round: 2 },
    { tone: 'warn', label: 'continue · round 2' },
  ],
  [
    { type: 'finish', outcome: 'aborted' },
    { tone: 'bad', label: 'finish · aborted' },
  ],
  [{ type: 'preview_open' }, { label: 'preview_open' }],
  [{}, { label: 'event' }],
])('the journal line %j', (line, look) => {
  expect(eventLook(line, t)).toEqual(look)
})
