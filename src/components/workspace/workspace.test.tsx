/*
 * Tests the workspace panel with a fake bridge and with state set straight in the store. The
 * memory text, the bridge's answers, the folder and the tree are set anew before each test, which
 * then replaces only what it needs to. Checked are both what the page shows and which calls
 * reached the bridge.
 */
import { act, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { beforeEach, expect, test, vi } from 'vitest'
import type { TreeEntry } from '../../../shared/workspace/files.ts'
import { fakeBridge } from '../../../test/support/page/fakeBridge.ts'
import { useAppStore } from '../../store/appStore.ts'
import { fileTypeBreakdown } from './fileTypes.ts'
import { WorkspacePanel } from './WorkspacePanel.tsx'

/**
 * Makes a flat tree: `treeOf('a.ts')` is the folder `/w` with the file `/w/a.ts`.
 */
const treeOf = (...names: string[]): TreeEntry => ({
  name: 'w',
  path: '/w',
  type: 'dir',
  children: names.map((name) => ({ name, path: `/w/${name}`, type: 'file' })),
})

/**
 * Plays the file on disk. Reads return it, writes replace it, and a test assigns to it to act as
 * the agent.
 */
let memory = ''
const worktree = { name: 'fix', path: '/vavedi-fix', branch: 'vavedi/fix', createdAt: 1, dirty: true }

beforeEach(() => {
  memory = '# Shop'
  fakeBridge.answer({
    memoryRead: () => ({ ok: true, content: memory }),
    memoryWrite: (_, content) => {
      memory = content
      return { ok: true, path: '/w/MEMORY.md' }
    },
    // The list also holds the open folder itself. It must not get a row: the merge test looks for
    // a single `Merge` button, and `findByRole` fails if it finds two.
    worktreeList: () => [{ ...worktree, name: 'w', path: '/w' }, worktree],
    readDir: () => treeOf('a.ts'),
  })
  useAppStore.setState({ workspace: '/w', fileTree: treeOf('a.ts') })
})

test('without a folder there are only the ways to one, and the search', () => {
  useAppStore.setState({ workspace: '', fileTree: null })
  render(<WorkspacePanel />)
  expect(screen.getByRole('heading', { name: 'No folder open' })).toBeTruthy()
  // A labelled `section` has the role `region`, so this says that no such section is drawn.
  expect(screen.queryByRole('region')).toBeNull()
  fireEvent.change(screen.getByLabelText('Search file contents…'), { target: { value: 'x' } })
  expect(screen.queryByText('Loading…')).toBeNull()
})

test('the memory is not written over what the agent has added meanwhile, unless the user says so', async () => {
  const confirm = vi.spyOn(window, 'confirm').mockReturnValue(false)
  render(<WorkspacePanel />)
  await screen.findByText('# Shop')
  fireEvent.click(screen.getByRole('button', { name: 'Edit' }))
  fireEvent.change(await screen.findByLabelText('MEMORY.md'), { target: { value: '# My shop' } })
  // Its run ends before the text is saved, and the page has read the file anew.
  act(() => useAppStore.setState({ running: true }))
  // Changed while the run is on, so that the read at its end finds the new text.
  memory = '# Shop\n- prices in cents'
  act(() => useAppStore.setState({ running: false }))
  // One read on mounting, one at `Edit` and one for each of the two changes of `running`. The
  // page's copy now has the added line, yet saving must still compare with `# Shop`, the text that
  // the editing began with.
  await waitFor(() => expect(fakeBridge.calls('memoryRead')).toHaveLength(4))
  const save = screen.getByRole('button', { name: 'Save' })
  fireEvent.click(save)
  await waitFor(() => expect(confirm).toHaveBeenCalledWith('“MEMORY.md” changed on disk. Overwrite it?'))
  // The button is enabled again once the declined save has ended. Only then does an unchanged file
  // prove anything.
  await waitFor(() => expect((save as HTMLButtonElement).disabled).toBe(false))
  expect(memory).toContain('cents')
  expect(screen.getByLabelText<HTMLTextAreaElement>('MEMORY.md').value).toBe('# My shop')
  confirm.mockReturnValue(true)
  // The file still differs from where the draft began, so the question comes again, and this time
  // it is accepted.
  fireEvent.click(save)
  await screen.findByText('# My shop')
  expect(memory).toBe('# My shop')
})

test('a merge is asked for first, and the files are read anew after it', async () => {
  vi.spyOn(window, 'confirm').mockReturnValue(true)
  // The first merge fails, the second one works.
  fakeBridge.answer({ worktreeMerge: () => ({ ok: false, error: 'conflict in a.ts' }) })
  render(<WorkspacePanel />)
  const merge = await screen.findByRole('button', { name: 'Merge' })
  fireEvent.click(merge)
  // One list on mounting and one after the failed merge. The files are not read then, only after a
  // merge that worked.
  await waitFor(() => expect(fakeBridge.calls('worktreeList')).toHaveLength(2))
  expect(fakeBridge.calls('readDir')).toHaveLength(0)
  fakeBridge.answer({ worktreeMerge: () => ({ ok: true, merged: ['a.ts'] }) })
  fireEvent.click(merge)
  await waitFor(() => expect(fakeBridge.calls('readDir')).toHaveLength(1))
  expect(fakeBridge.calls('worktreeMerge').at(-1)).toEqual(['/w', 'fix'])
})

test('a folder that git does not know yet is shown in the tree, a file is opened', () => {
  const openFile = vi.fn(async () => {})
  // Git names an unknown folder with a slash at its end, while the tree has it as `/w/new`. The
  // click has to find the one from the other, and reveals it instead of opening it as a file.
  const changed = [
    { path: 'new/', status: '??', staged: false },
    { path: 'a.ts', status: 'M', staged: false },
  ]
  const tree = treeOf('a.ts')
  tree.children?.unshift({ name: 'new', path: '/w/new', type: 'dir', children: [] })
  useAppStore.setState({ git: { isRepo: true, branch: 'main', changed }, openFile, fileTree: tree })
  render(<WorkspacePanel />)
  fireEvent.click(screen.getByTitle('new/'))
  expect(openFile).not.toHaveBeenCalled()
  expect(document.querySelector('.is-revealed')?.getAttribute('data-path')).toBe('/w/new')
  fireEvent.click(screen.getByTitle('a.ts'))
  expect(openFile).toHaveBeenCalledWith('/w/a.ts')
})

test('the buttons for a new entry above the tree and on the page are the same', () => {
  render(<WorkspacePanel />)
  // Both buttons have the same name and come in the order of the document. If one were missing,
  // `?.` would skip the click and an expectation below would fail.
  const [onPage, inTree] = screen.getAllByRole('button', { name: 'New file' })
  act(() => inTree?.click())
  expect(onPage?.ariaPressed).toBe('true')
  expect(document.activeElement).toBe(screen.getByPlaceholderText('Name'))
  act(() => onPage?.click())
  expect(screen.queryByPlaceholderText('Name')).toBeNull()
})

test('the six kinds with most files are named, all others are one', () => {
  // Eleven files: `ts` counts 3, as case is ignored, and the five after it have 1 each and stay in
  // the order in which they came. `rs`, `css` and the file without an ending make up the last 3.
  const names = 'a.ts b.ts c.TS d.zig e.json f.md g.py h.html i.rs j.css LICENSE'.split(' ')
  const kinds = fileTypeBreakdown(treeOf(...names))
  expect(kinds.map(({ ext, count, tone }) => `${ext} ${count} ${tone}`)).toEqual([
    'ts 3 --acc',
    'zig 1 --acc2',
    'json 1 --amber',
    'md 1 --dim',
    'py 1 --acc2',
    'html 1 --clay',
    ' 3 --faint',
  ])
  expect(fileTypeBreakdown(null)).toEqual([])
})
