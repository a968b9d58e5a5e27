/*
 * Tests the file tree by its rendered rows, with clicks and keys as a user would give them, and
 * tests its helpers for badges, icons and row layout by plain calls. The component reads its
 * project from the app store, so each test starts from the same small tree placed there, and some
 * replace a store action with a mock to see what it is called with. Rows are found by the path in
 * their data attribute, which makes the order and the presence of rows easy to compare. Deleting
 * goes further, through the store to the fake bridge.
 */
import { act, fireEvent, render, screen } from '@testing-library/react'
import { beforeEach, expect, test, vi } from 'vitest'
import type { TreeEntry } from '../../../shared/workspace/files.ts'
import { fakeBridge } from '../../../test/support/page/fakeBridge.ts'
import { sendWindowEvent } from '../../lib/windowEvents.ts'
import { useAppStore } from '../../store/appStore.ts'
import { editorFileIcon, fileIconFor } from '../icons/FileIcon.tsx'
import { FileTree } from './FileTree.tsx'
import { gitStatusBadge } from './gitBadge.ts'
import { layOut, rowAt, windowed } from './windowed.ts'

const nameOf = (path: string) => path.split('/').at(-1) ?? ''
const file = (path: string): TreeEntry => ({ name: nameOf(path), path, type: 'file' })
const dir = (path: string, ...children: TreeEntry[]): TreeEntry => ({
  name: nameOf(path),
  path,
  type: 'dir',
  children,
})

// a/ with a/b/ (and c.txt in it) and a/reader/, then main.ts
const TREE = dir(
  '/w',
  dir('/w/a', dir('/w/a/b', file('/w/a/b/c.txt')), dir('/w/a/reader')),
  file('/w/main.ts'),
)

const rows = () => screen.queryAllByRole('treeitem')
/**
 * Cuts off the three characters of /w/, so /w/a/b is compared as a/b.
 */
const shown = () => rows().map((row) => row.dataset.path?.slice(3))
/**
 * The cast hides that a row which is not drawn comes out as undefined.
 */
const row = (path: string) => rows().find((one) => one.dataset.path === path) as HTMLElement
/**
 * Keys go to whatever has the focus, so a test has to focus a row or a field first.
 */
const press = (key: string) => fireEvent.keyDown(document.activeElement ?? document.body, { key })
/** Its buttons are there while the pointer is on it. */
function choose(path: string, action: string): void {
  fireEvent.pointerEnter(row(path))
  // The last button of that name is taken, since the page can have another one outside the rows,
  // as with New folder.
  fireEvent.click(screen.getAllByRole('button', { name: action }).at(-1) as HTMLElement)
}

const openFile = vi.fn(async () => {})

beforeEach(() => {
  openFile.mockClear()
  // The mock replaces the store's own openFile, and its calls are cleared above because it is
  // shared by all tests.
  useAppStore.setState({ workspace: '/w', fileTree: TREE, openFile })
})

test('the folders at the top are open; a filter opens all, and Escape leads back', () => {
  render(<FileTree />)
  expect(shown()).toEqual(['a', 'a/b', 'a/reader', 'main.ts'])
  const field = screen.getByLabelText('Filter files by name…')
  act(() => field.focus())
  // The query is trimmed and put in lower case, so this one looks for c.t, which c.txt contains.
  fireEvent.change(field, { target: { value: ' C.T' } })
  expect(shown()).toEqual(['a', 'a/b', 'a/b/c.txt'])
  fireEvent.change(field, { target: { value: 'read' } })
  expect(shown()).toEqual(['a', 'a/reader'])
  fireEvent.change(field, { target: { value: 'zzz' } })
  expect(screen.getByText('No matching files')).toBeTruthy()
  press('Escape')
  expect(shown()).toEqual(['a', 'a/b', 'a/reader', 'main.ts'])
})

test('what the user has opened stays open when the tree is read anew', () => {
  render(<FileTree />)
  fireEvent.click(row('/w/a/b'))
  // The clone has equal content but a new identity, as after a fresh read. The query has not
  // changed, so useFileTree leaves the opened folders alone.
  act(() => useAppStore.setState({ fileTree: structuredClone(TREE) }))
  expect(shown()).toContain('a/b/c.txt')
})

test('the arrow keys walk through the rows, which Tab reaches once', () => {
  render(<FileTree />)
  act(() => row('/w/a').focus())
  // From a the first key goes down to a/b, the second opens it, and the third goes down to c.txt,
  // now the next row.
  for (const key of ['ArrowDown', 'ArrowRight', 'ArrowDown']) press(key)
  expect((document.activeElement as HTMLElement).dataset.path).toBe('/w/a/b/c.txt')
  press('ArrowLeft')
  expect((document.activeElement as HTMLElement).dataset.path).toBe('/w/a/b')
  // The first ArrowLeft went from the file to its folder; on an open folder the same key closes
  // it.
  press('ArrowLeft')
  expect(shown()).not.toContain('a/b/c.txt')
  expect(rows().filter((one) => one.tabIndex === 0)).toEqual([row('/w/a/b')])
})

test('a path that is looked for opens the folders that lead to it', () => {
  render(<FileTree />)
  // Folder a is open at the start, so this click closes it, and the reveal has to open both a and
  // a/b.
  fireEvent.click(row('/w/a'))
  act(() => sendWindowEvent('varova:files-reveal', { path: '/w/a/b/c.txt' }))
  expect(row('/w/a/b/c.txt').className).toContain('is-revealed')
  const crumbs = [...screen.getByRole('navigation').querySelectorAll('button')]
  // The breadcrumb ends at the last folder on the way; the file that was looked for is not part of
  // it.
  expect(crumbs.map((crumb) => crumb.textContent)).toEqual(['w', 'a', 'b'])
  // Whatever is read anew must not lead the user back there.
  fireEvent.click(row('/w/a/b'))
  act(() => useAppStore.setState({ fileTree: structuredClone(TREE) }))
  expect(shown()).not.toContain('a/b/c.txt')
})

test('a new entry comes to the folder that was chosen', () => {
  const createEntry = vi.fn(async () => {})
  useAppStore.setState({ createEntry })
  render(<FileTree />)
  fireEvent.click(row('/w/a/b'))
  fireEvent.click(screen.getByRole('button', { name: 'New folder' }))
  const field = screen.getByPlaceholderText('Name')
  // Submitted while still empty, the field must stay, as the same element is filled in and
  // submitted below.
  fireEvent.submit(field)
  expect(createEntry).not.toHaveBeenCalled()
  fireEvent.change(field, { target: { value: ' docs ' } })
  fireEvent.submit(field)
  // The folder is the one clicked above, and the spaces around the name are gone.
  expect(createEntry).toHaveBeenLastCalledWith('dir', '/w/a/b', 'docs')

  // The folder whose button is used counts here, although a/b was the last one clicked.
  choose('/w/a', 'New file')
  fireEvent.change(screen.getByLabelText('Name'), { target: { value: 'x.ts' } })
  press('Enter')
  expect(createEntry).toHaveBeenLastCalledWith('file', '/w/a', 'x.ts')
})

// The last column holds the arguments of the first call. It is undefined where no call may happen:
// for an unchanged name, a blank one, or Escape.
test.each([
  ['other.ts', 'Enter', ['/w/main.ts', 'other.ts']],
  ['main.ts', 'Enter', undefined],
  ['  ', 'Enter', undefined],
  ['other.ts', 'Escape', undefined],
])('renamed to %j with %s', (name, key, call) => {
  const renameEntry = vi.fn(async () => {})
  useAppStore.setState({ renameEntry })
  render(<FileTree />)
  choose('/w/main.ts', 'Rename')
  fireEvent.change(screen.getByLabelText('Name'), { target: { value: name } })
  press(key)
  expect(renameEntry.mock.calls[0]).toEqual(call)
  // Whatever the outcome, the field has to be gone afterwards.
  expect(screen.queryByLabelText('Name')).toBeNull()
})

test('nothing is deleted without a yes', () => {
  const confirm = vi.spyOn(window, 'confirm').mockReturnValue(false)
  fakeBridge.answer({ deletePath: () => true, readDir: () => TREE })
  render(<FileTree />)
  choose('/w/main.ts', 'Delete')
  expect(fakeBridge.calls('deletePath')).toEqual([])
  confirm.mockReturnValue(true)
  choose('/w/main.ts', 'Delete')
  // One call with one argument, so the refused attempt before it has left no trace.
  expect(fakeBridge.calls('deletePath')).toEqual([['/w/main.ts']])
})

test('a changed file has its mark, a folder has none', () => {
  // Git's paths are relative to the project, unlike those of the tree. The folder is listed on
  // purpose, to show that it gets no mark even so.
  const changed = [
    { path: 'main.ts', status: 'M', staged: false },
    { path: 'a', status: '??', staged: false },
  ]
  useAppStore.setState({ git: { isRepo: true, branch: 'main', changed } })
  render(<FileTree />)
  expect(screen.getAllByRole('img').map((mark) => mark.ariaLabel)).toEqual(['Modified'])
})

// Only the first character of the status counts: MM gives M. Neither ? nor U has a badge of its
// own, so both fall back to the letter U.
test.each([
  ['MM', 'M'],
  ['??', 'U'],
  ['U', 'U'],
  ['R', 'R'],
])('the status %s is marked %s', (status, letter) => {
  expect(gitStatusBadge(status).letter).toBe(letter)
})

// The tree and the editor differ in two of these rows, .gitignore and data.tar.gz.
test.each([
  ['App.TSX', '--acc', '--acc'],
  ['json', '--warn', '--warn'],
  ['.env.production', '--dim', '--dim'],
  ['Dockerfile', '--dim', '--dim'],
  ['.gitignore', '--dim', '--faint'],
  ['logo.svg', '--ok', '--ok'],
  ['data.tar.gz', '--warn', '--faint'],
  ['LICENSE', '--faint', '--faint'],
])('%s is drawn in %s in the tree, in %s by the editor', (name, inTree, inEditor) => {
  expect([fileIconFor(name).tone, editorFileIcon(name).tone]).toEqual([inTree, inEditor])
})

test('of a large tree only the rows in view are drawn, all others as gaps of their height', () => {
  const folders = Array.from({ length: 100 }, (_, at) =>
    dir(`/w/d${at}`, file(`/w/d${at}/x`), file(`/w/d${at}/y`)),
  )
  // Each folder takes three rows, itself and its two files, so d10 stands at 30 and ends at 33,
  // and 100 folders end at 300.
  const all = layOut(folders, new Set(folders.map(({ path }) => path)))
  expect(all.at(-1)?.end).toBe(300)
  const look = (row: ReturnType<typeof windowed>[number]) => ('gap' in row ? row.gap : row.entry.name)
  // Rows 31 and 32 lie in the folder that begins at 30; the one with the focus is the last of all.
  const seen = [
    [31, 33],
    [299, 300],
  ] as const
  // The gap of 30 covers d0 to d9. After d10 ends at 33, the next drawn folder is d99 at 297,
  // which leaves 264 rows between them.
  expect(windowed(all, seen).map(look)).toEqual([30, 'd10', 264, 'd99'])
  // Inside d10 the rows begin at 31, so x at 31 becomes a gap of one row and y at 32 is drawn.
  expect(windowed(all[10]?.inside ?? [], [[32, 33]]).map(look)).toEqual([1, 'y'])
  // Folder d1 comes before d10 and its path is the beginning of the other's, yet it must not be
  // taken for the parent.
  expect(rowAt(all, '/w/d10/y')?.at).toBe(32)
})
