/*
 * Tests the editor panel together with the small functions around it. The panel is rendered on the
 * real app store, the fake bridge answers for files, and the code editor is replaced by a line
 * that names its path. Files are opened through the store, then tabs are used through the page,
 * and the store is read again for the outcome. The later tests call pure functions with plain
 * values and render nothing.
 */
import { act, fireEvent, render, screen, within } from '@testing-library/react'
import { beforeEach, expect, test, vi } from 'vitest'
import { DEFAULT_SETTINGS } from '../../../shared/settings/settings.ts'
import { openConversation } from '../../../test/support/page/conversation.ts'
import { fakeBridge } from '../../../test/support/page/fakeBridge.ts'
import { useAppStore } from '../../store/appStore.ts'
import { EditorPanel } from './EditorPanel.tsx'
import { foldersBetween } from './foldersBetween.ts'
import { languageForPath } from './language.ts'
import { chosenOptions } from './options.ts'
import { latestIn, withOpen } from './recentPaths.ts'
import { hiddenOf } from './useOverflow.ts'

// The editor itself needs a browser that lays out.
vi.mock('./CodeEditor.tsx', () => ({ CodeEditor: ({ path }: { path: string }) => `the text of ${path}` }))

/**
 * The getter itself, not a snapshot: each `store()` reads the state of that moment.
 */
const store = useAppStore.getState
const openFiles = (...names: string[]) =>
  act(async () => {
    // One after the other, so that the tabs stand in the order of the names.
    for (const name of names) await store().openFile(`/w/${name}`)
  })
/**
 * Matched at its start only, since more may follow the name, such as the mark for unsaved text.
 */
const tab = (name: string) => screen.getByRole('tab', { name: new RegExp(`^${name}`) })
/**
 * Cuts off the leading `/w/`.
 */
const open = () => store().tabs.map(({ path }) => path.slice(3))

beforeEach(() => {
  openConversation()
  fakeBridge.answer({ readFile: (path) => `text of ${path}` })
})

test('the tabs are chosen and closed by pointer and keys', async () => {
  render(<EditorPanel />)
  await openFiles('a.ts', 'b.ts', 'c.ts', 'd.ts')
  await screen.findByText('the text of /w/d.ts')

  await act(async () => void fireEvent.click(tab('a.ts')))
  act(() => tab('a.ts').focus())
  // Left of the first tab comes the last one, so the choice goes round from a.ts to d.ts.
  await act(async () => void fireEvent.keyDown(tab('a.ts'), { key: 'ArrowLeft' }))
  expect(store().activeTab).toBe('/w/d.ts')
  await act(async () => void fireEvent.keyDown(tab('d.ts'), { key: 'Delete' }))
  expect(open()).toEqual(['a.ts', 'b.ts', 'c.ts'])

  // Button 1 is the middle one.
  await act(async () => void fireEvent(tab('b.ts'), new MouseEvent('auxclick', { button: 1, bubbles: true })))
  expect(open()).toEqual(['a.ts', 'c.ts'])
  fireEvent.contextMenu(tab('a.ts'))
  await act(async () => void fireEvent.click(screen.getByRole('menuitem', { name: 'Close others' })))
  expect(open()).toEqual(['a.ts'])
  expect(screen.queryByRole('menu')).toBeNull()
})

test('unsaved text has its marks, in tab and bar, and is saved from there', async () => {
  fakeBridge.answer({ readFile: () => 'old', writeFile: () => undefined })
  render(<EditorPanel />)
  await openFiles('a.ts')
  // The replaced editor takes no typing, so the new text goes straight into the store.
  act(() => store().setTabContent('/w/a.ts', 'new'))
  expect(within(tab('a.ts')).getByTitle('Unsaved changes')).toBeTruthy()
  await act(async () => void fireEvent.click(screen.getByRole('button', { name: 'Save' })))
  expect(fakeBridge.calls('writeFile')).toEqual([['/w/a.ts', 'new']])
  expect(screen.queryByText(/Unsaved changes/)).toBeNull()
})

test('without a file, there are ways on', async () => {
  // What was open before, in another folder, is not offered.
  act(() => useAppStore.setState({ workspace: '/w/shop' }))
  render(<EditorPanel />)
  await openFiles('a.ts', 'shop/a.ts', 'shop/src/b.ts')
  await act(async () => {
    for (const { path } of store().tabs) store().closeTab(path)
  })
  const recent = within(screen.getByRole('region', { name: 'Recent files' })).getAllByRole('button')
  // The file opened last comes first. `/w/a.ts` is missing because it lies outside `/w/shop`.
  expect(recent.map(({ title }) => title)).toEqual(['/w/shop/src/b.ts', '/w/shop/a.ts'])
  act(() => useAppStore.setState({ workspace: '' }))
  expect(screen.getByText('Build at the speed of thought')).toBeTruthy()
})

// Only what follows the last dot of the file name counts: `.env` gives "env", but `.env.local`
// gives "local", which no language has. The dot in the folder `/w.d` plays no part, nor does upper
// case.
test.each([
  ['/w/Dockerfile', 'dockerfile'],
  ['/w.d/Makefile', 'shell'],
  ['/w/.env', 'ini'],
  ['/w/.env.local', 'plaintext'],
  ['C:\\w\\LICENSE', 'plaintext'],
  ['/w/schema.prisma', 'typescript'],
  ['/w/App.VUE', 'html'],
])('%s is read as %s', (path, language) => {
  expect(languageForPath(path)).toBe(language)
})

test('the folders between workspace and file keep their own separators', () => {
  // The part below the workspace starts at index 3 and has separators 3 and 7 further on, so the
  // path is cut at 6 and 10.
  expect(foldersBetween('/w/src/lib/a.ts', '/w')).toEqual(['/w/src', '/w/src/lib'])
  expect(foldersBetween('C:\\w\\src\\a.ts', 'C:\\w')).toEqual(['C:\\w\\src'])
  expect(foldersBetween('/w/a.ts', '/w')).toEqual([])
  expect(foldersBetween('/elsewhere/src/a.ts', '/w')).toEqual([])
})

test('of the files that were open, the latest are offered again', () => {
  const opened = Array.from({ length: 30 }, (_, at) => `/w/${at}`)
  const known = opened.reduce<string[]>((before, path) => withOpen(before, [path]), [])
  // Thirty were opened, but the list holds no more than 24.
  expect(known).toHaveLength(24)
  // `/w/10` was opened before and does not move to the front by being named again. `/other/a` is
  // left out as it lies outside the workspace.
  expect(latestIn(withOpen(known, ['/w/10', '/other/a']), '/w')).toEqual([
    '/w/29',
    '/w/28',
    '/w/27',
    '/w/26',
    '/w/25',
  ])
})

// Small remainders count as nothing: 504 against 500 still fits, and 399 of a possible 400 is the
// end. From right to left, the scroll position runs below zero, so -100 means 100 away from the
// start.
test.each([
  ['fits', 0, 504, { before: false, after: false }],
  ['at its start', 0, 900, { before: false, after: true }],
  ['in between, from right to left', -100, 900, { before: true, after: true }],
  ['at its end', 399, 900, { before: true, after: false }],
])('a strip of tabs %s', (_, scrollLeft, scrollWidth, hidden) => {
  expect(hiddenOf({ scrollLeft, scrollWidth, clientWidth: 500 })).toEqual(hidden)
})

test('the smallest letters can still be read', () => {
  const editor = { ...DEFAULT_SETTINGS.editor, fontSize: 10 }
  expect(chosenOptions({ ...DEFAULT_SETTINGS, editor })).toMatchObject({
    fontSize: 14,
    tabSize: 2,
    wordWrap: 'off',
  })
  // 14 is a lower bound, not a fixed size: 10 is raised to it, 20 stays.
  expect(chosenOptions({ ...DEFAULT_SETTINGS, editor: { ...editor, fontSize: 20 } }).fontSize).toBe(20)
})
