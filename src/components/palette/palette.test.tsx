/*
 * Drives the palette as a user would, through the field, the keys and the mouse, and reads the
 * result from the page and the store. The helpers look the elements up anew on each call, so they
 * stay right after a redraw. A small wrapper ties the palette to the store's flag, which makes
 * closing visible as well. Cases with journals set the bridge's answer before the palette opens,
 * because the list is requested on mount.
 */
import { fireEvent, render, screen } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { fakeBridge } from '../../../test/support/page/fakeBridge.ts'
import { COMMANDS } from '../../commands/table.ts'
import { useAppStore } from '../../store/appStore.ts'
import { SETTINGS_GROUPS } from '../settings/sections.tsx'
import { SURFACES } from '../shell/views.ts'
import { CommandPalette } from './CommandPalette.tsx'
import { SECTIONS } from './sections.ts'

/** They do what another row does, in the way that keys and menus want it. */
const TWINS = ['togglePalette', 'openPalette', 'toggleSettings', 'openPrivacy']

const store = useAppStore.getState
const field = () => screen.getByRole('combobox')
/**
 * Replaces the whole text of the field; it does not append.
 */
const write = (value: string) => fireEvent.change(field(), { target: { value } })
const press = (...keys: string[]) => {
  for (const key of keys) fireEvent.keyDown(field(), { key })
}
/**
 * Takes the first span of a row, which leaves out the key caps. Without rows the result is an
 * empty list, not an error.
 */
const labels = () => screen.queryAllByRole('option').map((row) => row.querySelector('span')?.textContent)
const count = () => document.querySelector('.palette-count')?.textContent
const active = () => document.querySelector('[aria-selected="true"] > span')?.textContent

/** As the shell does it: drawn while it is open. */
function Window() {
  return useAppStore((s) => s.paletteOpen) && <CommandPalette />
}

/**
 * Leaves the journal flag alone, so a test can set it beforehand and start in that view.
 */
function open(): void {
  useAppStore.setState({ paletteOpen: true })
  render(<Window />)
}

test('before anything is typed, the palette shows what is wanted most', () => {
  open()
  expect(labels()).toEqual([
    'Open folder…',
    'New session',
    'Change AI model…',
    'Toggle live preview',
    'Toggle terminal',
    'Open settings',
    'Open capability guide',
  ])
  // The count covers all 74 offered commands, not just the seven pinned rows on view.
  expect(count()).toBe('74 commands · type to search')
})

test('every view of the rail, every section of the settings and every command without a word is here', () => {
  // Widened to string, because the ids to compare are put together from view and group names.
  const listed = new Set<string>(SECTIONS.flatMap(({ commands }) => commands))
  const views = SURFACES.views.filter(({ group }) => group).map(({ view }) => `view:${view}`)
  const sections = SETTINGS_GROUPS.map(({ id }) => `settings:${id}`)
  const wordless = Object.entries(COMMANDS).flatMap(([id, { slash }]) => (slash ? [] : id))
  // What remains must be exactly the twins, in this order: a new command without a word or a row
  // fails here.
  expect([...views, ...sections, ...wordless].filter((id) => !listed.has(id))).toEqual(TWINS)
})

test.each([
  [' TERM ', ['Toggle terminal', 'Terminal'], '02 / 74 commands'],
  ['theme:', ['Theme: Obsidian', 'Theme: Midnight', 'Theme: Light'], '03 / 74 commands'],
  ['nothing like it', [], '00 / 74 commands'],
])('%j finds %j', (query, found, said) => {
  open()
  write(query)
  expect([labels(), count()]).toEqual([found, said])
})

test('the arrows stop at both ends, a letter begins at the top, and Enter runs the marked command', () => {
  open()
  press('ArrowUp')
  expect(active()).toBe('Open folder…')
  // Nine steps over seven rows: the mark has to stop at the last one.
  press(...Array(9).fill('ArrowDown'))
  expect(active()).toBe('Open capability guide')
  write('t')
  // Had the position stayed at 6, it would be held to the last of three hits and mark 'Theme:
  // Light'.
  write('theme:')
  expect(active()).toBe('Theme: Obsidian')
  press('ArrowDown', 'Enter')
  expect(store()).toMatchObject({ paletteOpen: false, settings: { theme: 'midnight' } })
})

test('an input method chooses with Enter, and no command runs', () => {
  open()
  write('theme:')
  // While an input method is composing, Enter confirms its text and must not reach the rows.
  fireEvent.keyDown(field(), { key: 'Enter', isComposing: true })
  expect(store().paletteOpen).toBe(true)
})

test('the journals are a view of their own: Escape leads back, and a second one closes', async () => {
  // Keeps the request pending, so the loading line and the lone back row can be checked before the
  // answer comes.
  let answer = (_: unknown) => {}
  fakeBridge.answer({ journalList: () => new Promise((resolve) => (answer = resolve)) })
  open()
  write('journals')
  press('Enter')
  expect(labels()).toEqual(['← Back to commands'])
  expect(screen.getByText('Loading journals…')).toBeTruthy()
  // Built from local time, so the label reads 09:05 in whichever time zone the test runs.
  const at = new Date(2030, 0, 1, 9, 5).getTime()
  const long = 'x'.repeat(80)
  // The first entry has everything, and its task of 80 letters is cut to 60. The second lacks
  // task, time and outcome, so its session id is the whole label. The third is no record and is
  // dropped.
  answer([
    { file: '/a', sessionId: 's', task: long, at, outcome: 'aborted' },
    { file: '/b', sessionId: 's' },
    'torn',
  ])
  await screen.findByText('s')
  expect(labels().slice(1)).toEqual([`09:05 AM · ${long.slice(0, 60)} · aborted`, 's'])
  press('Escape')
  expect(labels()).toHaveLength(7)
  press('Escape')
  expect(store().paletteOpen).toBe(false)
})

// An answer that is not a list counts as no journals, while a request without an answer counts as
// a failure.
test.each([
  [() => 'none', 'No run journals yet'],
  [undefined, 'Could not read the journals'],
])('without journals the view says why', async (journalList, said) => {
  fakeBridge.answer({ journalList })
  useAppStore.setState({ paletteJournals: true })
  open()
  expect(await screen.findByText(said)).toBeTruthy()
})

test('choosing a journal copies its path', async () => {
  const writeText = vi.fn(async () => {})
  vi.stubGlobal('navigator', { clipboard: { writeText } })
  fakeBridge.answer({ journalList: () => [{ file: '/j/1.jsonl', task: 'chat' }] })
  useAppStore.setState({ paletteJournals: true })
  open()
  fireEvent.click(await screen.findByText('chat'))
  // The notice appears only after the awaited copy, later than the click returns, hence the
  // waiting.
  await vi.waitFor(() => expect(store().notice).toBe('Journal path copied to clipboard'))
  expect([writeText.mock.calls, store().paletteOpen]).toEqual([[['/j/1.jsonl']], false])
  vi.unstubAllGlobals()
})
