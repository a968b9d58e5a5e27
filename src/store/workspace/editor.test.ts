/*
 * Runs the editor actions of the app store against a fake bridge whose reads and writes go to the
 * plain object `disk`. A test changes a file behind the editor's back by assigning to `disk`, then
 * looks at the tabs, the toasts, the notices or the recorded bridge calls. The expectations count
 * on a store that begins without tabs, and on tabs that stand in the order in which they were
 * opened.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { fakeBridge } from '../../../test/support/page/fakeBridge.ts'
import { useToasts } from '../../lib/toasts.ts'
import { useAppStore } from '../appStore.ts'

const store = useAppStore.getState
const paths = () => store().tabs.map((tab) => tab.path)
let disk: Record<string, string>

beforeEach(() => {
  // `/w/src2` begins with the same letters as `/w/src` but lies beside it, so a rename or delete
  // that compared bare prefixes would wrongly take `/w/src2/x` along.
  disk = { '/w/src/a': 'a', '/w/src/b/c': 'c', '/w/src2/x': 'x' }
  fakeBridge.answer({
    readFile: (path) => disk[path] ?? Promise.reject(new Error('ENOENT')),
    writeFile: (path, text) => {
      disk[path] = text
    },
    // Rename and delete merely answer and leave `disk` as it is, so those tests speak about tabs,
    // not about files.
    renamePath: () => true,
    deletePath: () => true,
  })
})

/**
 * Waits for each file before the next, which fixes the tab order and leaves `/w/src2/x` as the
 * active tab.
 */
async function openAll() {
  for (const path of Object.keys(disk)) await store().openFile(path)
}

test('an open file gets no second tab, and one that cannot be read opens nothing', async () => {
  await openAll()
  await store().openFile('/w/src/a')
  // The failed read must leave the active tab alone, which is why `/w/src/a` is still expected
  // below.
  await store().openFile('/w/none')
  expect(paths()).toEqual(Object.keys(disk))
  expect(store()).toMatchObject({ activeTab: '/w/src/a', rail: 'editor', notice: 'Cannot open file' })
})

test('closing the shown tab shows the last of the others', async () => {
  await openAll()
  store().setActiveTab('/w/src/a')
  store().closeTab('/w/src/a')
  expect(store().activeTab).toBe('/w/src2/x')
})

test('open tabs follow a renamed folder and go with a deleted one', async () => {
  await openAll()
  store().setActiveTab('/w/src/b/c')
  await store().renameEntry('/w/src', 'lib')
  expect(fakeBridge.calls('renamePath')).toEqual([['/w/src', '/w/lib']])
  expect(paths()).toEqual(['/w/lib/a', '/w/lib/b/c', '/w/src2/x'])
  expect(store().activeTab).toBe('/w/lib/b/c')
  await store().deleteEntry('/w/lib')
  expect(paths()).toEqual(['/w/src2/x'])
  // A deleted active tab gives way to none, whereas closeTab moves on to the last remaining one.
  expect(store().activeTab).toBe(null)
})

test('a Windows path keeps its separators when it is renamed', async () => {
  await store().renameEntry('C:\\w\\old.ts', 'new.ts')
  expect(fakeBridge.calls('renamePath')).toEqual([['C:\\w\\old.ts', 'C:\\w\\new.ts']])
})

test('what is typed while the file is written stays to be saved', async () => {
  await store().openFile('/w/src/a')
  store().setTabContent('/w/src/a', 'a1')
  // The fake types `a2` in the middle of the write, after `a1` has been picked up for it. So `a1`
  // becomes the original, and the tab stays dirty.
  fakeBridge.answer({ writeFile: () => store().setTabContent('/w/src/a', 'a2') })
  await store().saveTab('/w/src/a')
  expect(store().tabs[0]).toMatchObject({ content: 'a2', original: 'a1', dirty: true })
})

test('a file that someone else has changed is overwritten only after a question', async () => {
  await openAll()
  disk['/w/src/a'] = 'by the agent'
  disk['/w/src2/x'] = 'by the agent'
  store().setTabContent('/w/src/a', 'by the user')

  const ask = vi.spyOn(window, 'confirm').mockReturnValue(false)
  // Disk, original and typed text are three different things for `a`, so it asks. The tab of `x`
  // is clean, and saveAll passes it by.
  await store().saveAll()
  expect(ask).toHaveBeenCalledWith('“a” changed on disk. Overwrite it?')
  expect(disk['/w/src/a']).toBe('by the agent')
  expect(store().tabs[0]).toMatchObject({ content: 'by the user', dirty: true })

  // Nothing of the user's is at stake here.
  await store().saveTab('/w/src2/x')
  // Saving a clean tab whose file has changed loads the disk text instead of writing the old one
  // over it.
  expect(store().tabs[2]).toMatchObject({ content: 'by the agent', dirty: false })

  ask.mockReturnValue(true)
  await store().saveTab('/w/src/a')
  expect(disk['/w/src/a']).toBe('by the user')
})

const A = '/w/src/a'
test.each([
  ['takes what the agent has written', undefined, 'a2', { content: 'a2', original: 'a2', dirty: false }],
  ['keeps unsaved text', 'mine', 'a2', { content: 'mine', original: 'a', dirty: true }],
  ['has nothing to save when the disk says the same', 'a2', 'a2', { content: 'a2', dirty: false }],
])('the tab on show %s', async (_, typed, onDisk, tab) => {
  await store().openFile(A)
  const notify = vi.spyOn(store(), 'notify')
  if (typed) store().setTabContent(A, typed)
  disk[A] = onDisk
  await store().freshen()
  // The second round finds the tab already marked as overtaken, so the notice must not come twice.
  await store().freshen()
  expect(store().tabs[0]).toMatchObject(tab)
  const told = tab.dirty ? [['“a” changed on disk. Your unsaved text stays.']] : []
  expect(notify.mock.calls).toEqual(told)
})

test('what is typed or saved while the disk answers is newer than its answer', async () => {
  await store().openFile(A)
  // Each read hangs until the test calls its resolver, which lets typing and saving happen between
  // question and answer.
  const answers: ((text: string) => void)[] = []
  fakeBridge.answer({ readFile: () => new Promise((resolve) => answers.push(resolve)) })
  const typed = store().freshen()
  store().setTabContent(A, 'mine')
  answers.pop()?.('a2')
  await typed
  expect(store().tabs[0]).toMatchObject({ content: 'mine', dirty: true })

  const late = store().freshen()
  const answerLate = answers.pop()
  // The save does a read of its own, which has to be answered at once while the late one still
  // hangs.
  fakeBridge.answer({ readFile: () => 'a' })
  await store().saveTab(A)
  answerLate?.('a')
  await late
  // The late `a` was asked for when the original was `a`, and by now that is `mine`. Taken at its
  // word, it would put the old text back into a clean tab.
  expect(store().tabs[0]).toMatchObject({ content: 'mine', original: 'mine', dirty: false })
})

test('unsaved text of a closed tab can be had back', async () => {
  await openAll()
  store().closeTab('/w/src2/x')
  expect(useToasts.getState()).toEqual([])
  store().setTabContent(A, 'mine')
  store().closeTab(A)
  const [toast] = useToasts.getState()
  expect(toast).toMatchObject({ title: 'Closed “a” with unsaved changes', duration: 8000 })
  toast?.onAction?.()
  // The tab comes back at the end of the row, so it is looked up by path and not by index.
  expect(store().tabs.find(({ path }) => path === A)).toMatchObject({ content: 'mine', dirty: true })
  expect(store().activeTab).toBe(A)
})

test('a tab that cannot be saved says why, and the others are saved', async () => {
  await openAll()
  for (const path of paths()) store().setTabContent(path, 'new')
  fakeBridge.answer({
    writeFile(path, text) {
      // `a` is the first tab to be saved, so the two others show that its failure does not end the
      // loop.
      if (path === A) throw new Error('PATH_OUTSIDE_WORKSPACE')
      disk[path] = text
    },
  })
  await store().saveAll()
  expect(store().tabs.map(({ dirty }) => dirty)).toEqual([true, false, false])
  expect(useToasts.getState().map(({ title }) => title)).toEqual([
    'Could not save “a”: its folder is not open',
  ])
})

test('a file that is not UTF-8 is never written', async () => {
  disk[A] = 'caf\uFFFD'
  await store().openFile(A)
  // For a clean tab that matches the disk, a save would still write. It is the readOnly mark that
  // stops this one before the bridge is called.
  await store().saveTab(A)
  expect(fakeBridge.calls('writeFile')).toEqual([])
})
