/*
 * Exercises the whole settings dialog against the real store, with a fake bridge answering the
 * saves. All lazy pages are loaded before the first test, so that a page renders at once when its
 * section is opened. Each test then begins with the dialog open at the editor section, and checks
 * what a user would see or what the store holds afterwards.
 */
import { act, fireEvent, render, screen } from '@testing-library/react'
import { beforeEach, expect, test, vi } from 'vitest'
import { fakeBridge } from '../../../test/support/page/fakeBridge.ts'
import { useAppStore } from '../../store/appStore.ts'
import { SettingsModal } from './SettingsModal.tsx'
import { searchSettings } from './search/search.ts'
import { SETTINGS_GROUPS } from './sections.tsx'

/**
 * Reads the state anew at each call; a state kept in a variable would be the one from before an
 * update.
 */
const store = () => useAppStore.getState()
const box = () => screen.getByRole<HTMLInputElement>('textbox', { name: 'Search settings…' })
const type = (value: string) => fireEvent.change(box(), { target: { value } })
const posture = (name: string) => screen.getByRole('radio', { name })
const chosen = () =>
  ['Safe', 'Balanced', 'Independent'].filter((name) => posture(name).getAttribute('aria-checked') === 'true')

// Before the first test: what comes later has a store and a dictionary of its own.
await Promise.all(SETTINGS_GROUPS.map(({ page }) => page.load?.()))

beforeEach(() => {
  useAppStore.setState({ settingsLoaded: true })
  // The save is answered with the very settings it was given, so what the store holds is not
  // altered by the reply.
  fakeBridge.answer({ saveSettings: (settings) => settings })
  render(<SettingsModal />)
  act(() => store().setSettings(true, 'editor'))
})

test('the search has the focus at each opening, unless somebody types elsewhere in the dialog', () => {
  vi.useFakeTimers()
  // The dialog from beforeEach was mounted under the real clock. Closing and opening it again
  // makes its focus timer start on the fake one.
  act(() => store().setSettings(false))
  act(() => store().setSettings(true, 'preview'))
  act(() => void vi.advanceTimersByTime(40))
  expect(document.activeElement).toBe(box())
  act(() => store().setSettings(false))
  // Without an id the section stays at preview, and that page has the field used next.
  act(() => store().setSettings(true))
  const field = screen.getByLabelText('Custom dev-server command')
  // The field takes the focus before the 40 ms are over, so the timer finds somebody typing and
  // leaves the focus there.
  act(() => field.focus())
  act(() => void vi.advanceTimersByTime(40))
  expect(document.activeElement).toBe(field)
  vi.useRealTimers()
})

test('Escape empties the search first, and closes then', () => {
  type('zz')
  expect(screen.getByText('No settings match')).toBeTruthy()
  fireEvent.keyDown(window, { key: 'Escape' })
  expect(box().value).toBe('')
  // With the query gone, the page that was open before the search is back.
  expect(screen.getByRole('heading', { level: 2 }).textContent).toBe('Editor')
  fireEvent.keyDown(window, { key: 'Escape' })
  expect(screen.queryByRole('dialog')).toBeNull()
})

test('Enter opens the page of the first hit, a click that of its own', () => {
  type('zoom')
  fireEvent.keyDown(box(), { key: 'Enter' })
  expect(store().settingsSection).toBe('general')
  expect(box().value).toBe('')
  // The same word has hits in more than one section: Enter took the first, in general, and the
  // click takes the one in preview.
  type('zoom')
  fireEvent.click(screen.getByRole('button', { name: /^Zoom level/ }))
  expect(store().settingsSection).toBe('preview')
})

test('a posture is recognised by what is stored, also after changes on other pages', () => {
  expect(screen.getByText('Custom mix')).toBeTruthy()
  fireEvent.click(posture('Balanced'))
  expect(chosen()).toEqual(['Balanced'])
  // A posture changes several settings but is saved in one call.
  expect(fakeBridge.calls('saveSettings')).toHaveLength(1)
  // One differing value is enough for no posture to match. Setting it back by hand makes Balanced
  // match again, since the comparison looks at values and not at how they came about.
  act(() => store().updateSettings({ terminalGuard: 'on' }))
  expect(chosen()).toEqual([])
  act(() => store().updateSettings({ terminalGuard: 'warn-only' }))
  expect(chosen()).toEqual(['Balanced'])
})

test('a posture says what it opens before it is chosen', () => {
  fireEvent.pointerEnter(posture('Independent'))
  // Items on the list of careful ones are drawn as strong elements, the rest as plain text.
  // Looking alone must leave all three unchecked.
  expect(screen.getByText(/terminal guard=off/).tagName).toBe('STRONG')
  expect(chosen()).toEqual([])
})

test('"Undo" leads back to the own mix, and keeps what was set by hand since', () => {
  act(() =>
    store().updateSettings({
      agent: { ...store().settings.agent, networkAllowlist: ['api.x.com'], maxTurns: 7 },
    }),
  )
  const before = store().settings
  fireEvent.click(posture('Safe'))
  // The second posture keeps the settings from before the first, so one Undo has to take back
  // both.
  fireEvent.click(posture('Independent'))
  expect(store().settings.agent?.networkAllowlist).toEqual([])
  act(() => store().updateSettings({ agent: { ...store().settings.agent, maxTurns: 9 } }))
  fireEvent.click(screen.getByRole('button', { name: 'Undo' }))
  // The host list emptied by a posture returns, while maxTurns stays at the 9 set by hand and does
  // not fall back to 7.
  expect(store().settings).toEqual({ ...before, agent: { ...before.agent, maxTurns: 9 } })
  expect(screen.queryByRole('button', { name: 'Undo' })).toBeNull()
})

test.each(['en', 'ar'])('every row is found by a word of its label, in %s', (language) => {
  act(() => store().updateSettings({ language }))
  const lost: string[] = []
  for (const group of SETTINGS_GROUPS) {
    act(() => store().setSettings(true, group.id))
    for (const { textContent: label } of document.querySelectorAll('.set-page .def-label')) {
      // Words are runs of at least three letters or combining marks, the latter for Arabic vowel
      // signs. "Zoom level" gives two words; a label without any such run is searched as a whole.
      const words = label.match(/[\p{L}\p{M}]{3,}/gu) ?? [label]
      // One word that leads to the row's own section is enough, whatever other sections it finds.
      const leads = words.some((word) => searchSettings(word).some(({ section }) => section === group.id))
      if (!leads) lost.push(`${group.id}: ${label}`)
    }
  }
  // Comparing the collected list, rather than stopping at the first miss, names every lost row in
  // one failure.
  expect(lost).toEqual([])
})
