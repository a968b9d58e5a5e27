/*
 * Checks the library page against a fake bridge that answers its calls and pushes agent events,
 * and checks the wording of sizes and errors on its own. The page tests render the whole panel and
 * look for what a user would find by role, label or text. Counting the calls to libraryList shows
 * when the list is read again and when it is left alone.
 */
import { act, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import type { LibraryItem } from '../../../../shared/learned/library.ts'
import { fakeBridge } from '../../../../test/support/page/fakeBridge.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { expectAccepted, libraryLoadError } from './errors.ts'
import { formatLibrarySize } from './format.ts'
import { LibraryPanel } from './LibraryPanel.tsx'

/**
 * Vitest lifts vi.mock above the imports, so the object its factory hands out has to be lifted as
 * well, or it would be read before it exists.
 */
const player = vi.hoisted(() => ({ loadAnimation: vi.fn() }))
vi.mock('lottie-web/build/player/lottie_light', () => ({ default: player }))

/**
 * The path is built from the id, so a test that searches by path has to set its own.
 */
const item = (id: string, more: Partial<LibraryItem> = {}): LibraryItem => ({
  id,
  kind: 'file',
  title: id,
  path: `/w/${id}`,
  createdAt: 1,
  ...more,
})

// Kilobytes are rounded to whole numbers, so 1536 / 1024 = 1.5 reads 2 KB, while megabytes keep
// one decimal. An unknown size reads as nothing, unlike a size of zero.
test.each([
  [undefined, ''],
  [0, '0 B'],
  [1023, '1023 B'],
  [1536, '2 KB'],
  [1024 * 1024, '1.0 MB'],
])('a size of %j reads %j', (bytes, text) => {
  expect(formatLibrarySize(bytes)).toBe(text)
})

// The raw message follows the advice in brackets; where it is empty, the brackets go too, which
// the anchored pattern checks.
test.each([
  [new Error("Error invoking 'plm:library:list'"), /bridge is not ready.*\(Error invoking/],
  [new Error('invalid library response'), /unexpected reply.*\(invalid library response\)$/],
  [new Error(''), /then retry\.$/],
  ['disk', /then retry\. \(disk\)$/],
])('a list that cannot be read: %s', (error, text) => {
  expect(libraryLoadError(error, 'en')).toMatch(text)
})

test('a refusal without a reason is a refusal all the same', () => {
  // The reason is a single blank, which counts as none, so the general sentence is thrown.
  expect(() => expectAccepted({ ok: false, error: ' ' })).toThrow('The library refused the change.')
  expect(() => expectAccepted({ ok: true })).not.toThrow()
})

test('the search looks at titles and paths, and the shelf counts all files', async () => {
  fakeBridge.answer({
    libraryList: () => [
      item('a', { title: 'q3.pdf', path: '/w/reports/q3.pdf', kind: 'document' }),
      item('b', { title: 'cat.png', kind: 'image' }),
    ],
  })
  render(<LibraryPanel />)
  // Blanks and capitals are put in on purpose: the query becomes 'report', which stands in the
  // path of q3.pdf but not in its title.
  fireEvent.change(await screen.findByLabelText('Search the library…'), { target: { value: ' REPORT ' } })
  screen.getByRole('article', { name: 'q3.pdf' })
  expect(screen.queryByRole('article', { name: 'cat.png' })).toBeNull()
  // The count still holds cat.png although the search has just hidden it.
  screen.getByLabelText('Image: 1')

  // No image matches 'report', so the shelf is empty and offers to clear the filter. That cat.png
  // comes back shows that the query was cleared as well.
  fireEvent.click(screen.getByRole('radio', { name: 'Image' }))
  fireEvent.click(await screen.findByRole('button', { name: 'Clear filter' }))
  await screen.findByRole('article', { name: 'cat.png' })
})

test('a file that is taken off the list goes once the main half has agreed', async () => {
  // Both variables are read anew at each call of the fake bridge, so the test can change the
  // answer between the two clicks.
  let items = [item('a')]
  let reply = { ok: false, persisted: false }
  fakeBridge.answer({ libraryList: () => items, libraryForget: () => reply })
  vi.stubGlobal('confirm', () => true)
  render(<LibraryPanel />)
  fireEvent.pointerEnter((await screen.findByRole('article')).closest('li') as Element)
  const remove = screen.getByRole('button', { name: 'Remove from library' })
  fireEvent.click(remove)
  await waitFor(() =>
    expect(useAppStore.getState().notice).toBe('Remove from library: The library refused the change.'),
  )
  // After a refusal the list has not been read a second time.
  expect(fakeBridge.calls('libraryList')).toHaveLength(1)
  reply = { ok: true, persisted: true }
  items = []
  fireEvent.click(remove)
  await screen.findByText(/^Empty for now/)
})

test('while the agent works, the list is read once it has paused', async () => {
  vi.useFakeTimers()
  fakeBridge.answer({ libraryList: () => [] })
  const { unmount } = render(<LibraryPanel />)
  // Twenty events, 100 ms apart, cover two seconds, yet each one starts the wait of 400 ms afresh,
  // so just the first read has happened.
  for (let call = 0; call < 20; call++) {
    fakeBridge.push('onAgentEvent', { type: 'tool_result' } as never)
    await act(() => vi.advanceTimersByTimeAsync(100))
  }
  expect(fakeBridge.calls('libraryList')).toHaveLength(1)
  // The last event already lies 100 ms back, so 300 ms more complete the wait.
  await act(() => vi.advanceTimersByTimeAsync(300))
  expect(fakeBridge.calls('libraryList')).toHaveLength(2)
  unmount()
  expect(fakeBridge.listeners('onAgentEvent')).toBe(0)
  vi.useRealTimers()
})

test('an unreadable library is not called empty', async () => {
  // Null is not an array, so the read fails instead of yielding an empty list.
  fakeBridge.answer({ libraryList: () => null })
  render(<LibraryPanel />)
  await screen.findByText(/unexpected reply/)
  expect(screen.queryByText(/^Empty for now/)).toBeNull()
})

test('the greeting stands still where motion is unwelcome, and ends with the page', async () => {
  const animation = { pause: vi.fn(), destroy: vi.fn() }
  player.loadAnimation.mockReturnValue(animation)
  useAppStore.setState(({ settings }) => ({ settings: { ...settings, ui: { reduceMotion: true } as never } }))
  fakeBridge.answer({ libraryList: () => [] })
  const { unmount } = render(<LibraryPanel />)
  await waitFor(() => expect(animation.pause).toHaveBeenCalled())
  expect(player.loadAnimation.mock.lastCall?.[0]).toMatchObject({ autoplay: false })
  unmount()
  expect(animation.destroy).toHaveBeenCalledOnce()
})
