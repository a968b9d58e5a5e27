/*
 * Takes unsaved text through local storage from one window to the next: tabs are edited and kept,
 * the state is emptied, and what was stored comes back. The bridge reads `old` from each file,
 * which is therefore the original of the tabs.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { fakeBridge } from '../../../test/support/page/fakeBridge.ts'
import { useAppStore } from '../appStore.ts'

const store = useAppStore.getState
/** The window is gone, and another one begins. */
function startAnew() {
  useAppStore.setState({ tabs: [], activeTab: null, notice: null })
  store().restoreUnsaved()
}

beforeEach(() => fakeBridge.answer({ readFile: () => 'old', writeFile: () => true }))

test('unsaved text outlives the window, as a tab that nobody looks at yet', async () => {
  for (const path of ['/w/a', '/w/b', '/w/c']) await store().openFile(path)
  store().setTabContent('/w/a', 'half a li')
  store().setTabContent('/w/b', 'saved')
  store().keepUnsaved()
  // Saved, the tab is no longer dirty, so the second keeping drops the entry that the first one
  // wrote.
  await store().saveTab('/w/b')
  store().keepUnsaved()
  startAnew()
  expect(store().tabs).toEqual([{ path: '/w/a', content: 'half a li', original: 'old', dirty: true }])
  expect(store().activeTab).toBeNull()
})

test('when not all of it finds room, the last one typed in does, and the user hears of the other once', async () => {
  const clock = vi.spyOn(Date, 'now')
  // One such text fits into 4.5 million characters, two do not.
  const long = 'x'.repeat(3_000_000)
  for (const path of ['/w/first', '/w/last', '/w/small']) await store().openFile(path)
  for (const [at, path, text] of [
    [2, '/w/last', long],
    [1, '/w/first', long],
    [0, '/w/small', 'new'],
  ] as const) {
    // Falling times: the text typed at 2 is tried first, that of 1 no longer fits, and the short
    // one of 0 still does.
    clock.mockReturnValue(at)
    store().setTabContent(path, text)
  }
  store().keepUnsaved()
  expect(store().notice).toContain('“first”')
  store().clearNotice()
  store().keepUnsaved()
  expect(store().notice).toBeNull()
  startAnew()
  expect(store().tabs.map(({ path }) => path)).toEqual(['/w/last', '/w/small'])
})

test('what cannot be read is left out', () => {
  localStorage.setItem('varova.unsaved', JSON.stringify([{ path: '/w/a' }, null, 4]))
  startAnew()
  // Not even JSON, whereas the entries before were JSON of the wrong shape.
  localStorage.setItem('varova.unsaved', '[{')
  startAnew()
  expect(store().tabs).toEqual([])
})
