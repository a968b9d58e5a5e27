/*
 * Tests the slug rule, and drives both project dialogs through the page against a faked bridge and
 * the app's store. Before each test a workspace is open, both dialogs are marked open, and the
 * bridge knows only a few folders; single tests replace an answer to make a step fail or wait.
 * They check the calls that reach the bridge, the texts on show and the state left in the store.
 */
import { fireEvent, render, screen, waitFor } from '@testing-library/react'
import { beforeEach, expect, test } from 'vitest'
import type { CloneResult } from '../../../shared/workspace/git.ts'
import { fakeBridge } from '../../../test/support/page/fakeBridge.ts'
import { useAppStore } from '../../store/appStore.ts'
import { CloneDialog } from './CloneDialog.tsx'
import { NewProjectDialog } from './NewProjectDialog.tsx'
import { projectSlug } from './projectSlug.ts'

const store = useAppStore.getState
const typeInto = (label: string, value: string) =>
  fireEvent.change(screen.getByLabelText(label), { target: { value } })
const button = (name: string) => screen.getByRole<HTMLButtonElement>('button', { name })

/**
 * The folders that are there. /home/me/projects is missing, so makeFolder has to look further up
 * for one that it can set as the workspace.
 */
const there = new Set(['/', '/home', '/home/me', '/open'])
beforeEach(() => {
  useAppStore.setState({ workspace: '/open', newProjectOpen: true, cloneOpen: true })
  fakeBridge.answer({
    homeDir: () => '/home/me',
    // createDir adds nothing to the set, so a path ending in "-2" is accepted as well; otherwise
    // the new my-app-2 could not be opened after it was made.
    workspaceSet: (workspace) => ({ ok: there.has(workspace) || workspace.endsWith('-2'), workspace }),
    createDir: () => true,
  })
})

// Covers blanks at the ends, signs that are dropped, letters beyond Latin and a name of which
// nothing stays. "__a__b__" first becomes "-a-b-" and then loses its outer hyphens.
test.each([
  ['  My App!! 2 ', 'my-app-2'],
  ['__a__b__', 'a-b'],
  ['متجر الكتب', 'متجر-الكتب'],
  ['!!!', ''],
])('the project "%s" gets the folder "%s"', (name, folder) => {
  expect(projectSlug(name)).toBe(folder)
})

test('a new project may lie where no folder is yet', async () => {
  render(<NewProjectDialog />)
  typeInto('Project name', 'My App 2')
  // A name alone is not enough while the location is empty.
  expect(button('Create project').disabled).toBe(true)
  typeInto('Location', '~/projects/')
  fireEvent.click(button('Create project'))
  await waitFor(() => expect(store().newProjectOpen).toBe(false))
  expect(fakeBridge.calls('createDir')).toEqual([['/home/me/projects/my-app-2']])
  expect(store().workspace).toBe('/home/me/projects/my-app-2')
})

test.each([
  ['MKDIR_FAILED: EEXIST: file already exists', 'A folder with this name already exists there'],
  ['MKDIR_FAILED: EACCES: permission denied', 'Could not create the folder'],
])('after "%s" the open folder is still open', async (reason, text) => {
  fakeBridge.answer({
    createDir: () => {
      throw new Error(reason)
    },
  })
  render(<NewProjectDialog />)
  typeInto('Project name', 'x')
  typeInto('Location', '/home/me')
  fireEvent.click(button('Create project'))
  expect((await screen.findByRole('alert')).textContent).toContain(text)
  // makeFolder lends the workspace to another folder while it works. The last call must name /open
  // again, which shows that it is given back even after a throw.
  expect(fakeBridge.calls('workspaceSet').at(-1)).toEqual(['/open'])
  expect(store()).toMatchObject({ workspace: '/open', newProjectOpen: true })
})

test('a clone tells how far it is, stays until it has ended, and says why it failed', async () => {
  // Replaced by the promise's resolve once gitClone is called, so the test decides when the clone
  // ends.
  let end = (_: CloneResult) => {}
  fakeBridge.answer({ gitClone: () => new Promise((resolve) => (end = resolve)) })
  render(<CloneDialog />)
  expect(button('Clone').title).toBe('Add a repository URL and a destination folder first.')
  typeInto('Repository URL', ' https://example.com/lamp.git ')
  typeInto('Destination', '~')
  typeInto('Branch (optional)', 'next')
  fireEvent.click(button('Clone'))
  // The URL arrives trimmed and "~" as the home; the name was left empty, so its key is missing.
  await waitFor(() =>
    expect(fakeBridge.calls('gitClone')).toEqual([
      [{ url: 'https://example.com/lamp.git', destDir: '/home/me', branch: 'next' }],
    ]),
  )
  // 25 messages against a limit of 21 lines: 1 to 4 must have gone.
  for (let at = 1; at <= 25; at += 1)
    fakeBridge.push('onCloneProgress', { step: 'git', message: `line ${at};`, done: 0, total: 1 })
  await screen.findByText('line 25;')
  expect(screen.queryByText('line 4;')).toBeNull()
  // Escape must not close the dialog while the clone is still waiting.
  fireEvent.keyDown(document.body, { key: 'Escape' })
  expect(store().cloneOpen).toBe(true)

  // The end of the clone lets busy fall, which shows the reason and must also end the progress
  // subscription.
  end({ ok: false, error: 'exists', detail: '' })
  expect((await screen.findByRole('alert')).textContent).toBe('Destination folder already exists')
  expect(fakeBridge.listeners('onCloneProgress')).toBe(0)
})
