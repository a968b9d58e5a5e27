/*
 * Drives the store through opening folders, searching and creating a terminal, with a fake bridge
 * in place of the main half. Several tests hold an answer back and give it after the state has
 * moved on, because the store has to drop what comes too late. The tests share one store, so they
 * set the fields they depend on.
 */
import { expect, test } from 'vitest'
import { fakeBridge } from '../../../test/support/page/fakeBridge.ts'
import { useToasts } from '../../lib/toasts.ts'
import { useAppStore } from '../appStore.ts'
import { PAGE_DEFAULT_SETTINGS } from '../state.ts'

const store = useAppStore.getState
const tree = (name: string) => ({ name, path: `/${name}`, type: 'dir', children: [] })

test('opening a folder makes it known first, lists it, and puts it in front of the recent ones', async () => {
  // Eight is the limit. `/b` moves to the front and is not added a second time, so `/h` stays.
  const recentPaths = ['/a', '/b', '/c', '/d', '/e', '/f', '/g', '/h']
  useAppStore.setState({ settings: { ...PAGE_DEFAULT_SETTINGS, recentPaths }, previewUrl: 'http://old' })
  fakeBridge.answer({ workspaceSet: () => ({ ok: true }), readDir: () => tree('b') })
  await store().openWorkspace('/b')
  // The main half reads no folder but the one it has been told of, so the order matters.
  expect(fakeBridge.called().slice(0, 2)).toEqual(['workspaceSet', 'readDir'])
  expect(store()).toMatchObject({ workspace: '/b', fileTree: tree('b'), treeLoading: false, previewUrl: '' })
  expect(store().settings.recentPaths).toEqual(['/b', '/a', '/c', '/d', '/e', '/f', '/g', '/h'])
})

test('a folder that is gone is no longer offered, and the open one stays open', async () => {
  const recentPaths = ['/gone', '/b']
  useAppStore.setState({
    settings: { ...PAGE_DEFAULT_SETTINGS, recentPaths },
    workspace: '/b',
    previewUrl: 'http://b',
  })
  // This answer ends the opening before anything of the open workspace is reset.
  fakeBridge.answer({ workspaceSet: () => ({ ok: false }) })
  await store().openWorkspace('/gone')
  expect(store()).toMatchObject({ workspace: '/b', previewUrl: 'http://b', session: null })
  expect(store().settings.recentPaths).toEqual(['/b'])
  expect(useToasts.getState()[0]?.title).toBe('The folder /gone is no longer there.')
})

test('a slow folder does not overwrite the one opened after it', async () => {
  // Takes over the `resolve` of the pending promise, so that the test decides when the slow folder
  // answers.
  let answerSlow = (_: unknown) => {}
  fakeBridge.answer({
    readDir: (root) => (root === '/slow' ? new Promise((resolve) => (answerSlow = resolve)) : tree('quick')),
  })
  const slow = store().openWorkspace('/slow')
  await store().openWorkspace('/quick')
  // By now the workspace is `/quick`, and the tree that was read for `/slow` is thrown away.
  answerSlow(tree('slow'))
  await slow
  expect(store()).toMatchObject({ workspace: '/quick', fileTree: tree('quick'), treeLoading: false })
})

test('a search that fails finds nothing; a blank one is none', async () => {
  useAppStore.setState({ workspace: '/w' })
  // The bridge has no results to give, so the fallback, an empty list, stands. A blank query gives
  // `null` instead.
  await store().runSearch(' x ')
  expect(store()).toMatchObject({ searchResults: [], searching: false })
  await store().runSearch('  ')
  expect(store().searchResults).toBe(null)
})

test('what is found in one folder does not show in the next', async () => {
  let answer = (_: unknown) => {}
  fakeBridge.answer({
    readDir: () => tree('w'),
    searchFiles: () => new Promise((resolve) => (answer = resolve)),
  })
  useAppStore.setState({ workspace: '/w' })
  const search = store().runSearch('x')
  // No later search has begun, so only the change of workspace can tell that the answer is stale.
  await store().openWorkspace('/v')
  answer([{ path: '/w/x', line: 1, text: 'x' }])
  await search
  expect(store()).toMatchObject({ searchResults: null, searching: false })
})

test('two callers share one terminal, and a failed creation is tried again', async () => {
  // Without an id nothing is stored, and the next call may create again.
  await store().ensureTerminal()
  expect(store().terminalId).toBe(null)
  fakeBridge.answer({ termCreate: () => 't1' })
  // Both calls begin before the bridge has answered, so the second waits for the creation of the
  // first.
  await Promise.all([store().ensureTerminal(), store().toggleTerminal()])
  expect(store()).toMatchObject({ terminalId: 't1', terminalOpen: true })
  expect(fakeBridge.calls('termCreate')).toHaveLength(1)
})
