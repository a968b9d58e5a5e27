/*
 * Drives the whole composer through its text field as a user would, with the real store and a fake
 * bridge in place of the main process. Each test starts from a newly opened conversation, then
 * looks at the field, the rows of the conversation, the store or the calls that reached the
 * bridge. The small helpers type, press and pasteImages carry the waiting that the handlers need.
 */
import { act, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { beforeEach, expect, test, vi } from 'vitest'
import type { ChatMessage } from '../../../shared/session.ts'
import { openConversation, rows } from '../../../test/support/page/conversation.ts'
import { fakeBridge } from '../../../test/support/page/fakeBridge.ts'
import { useAppStore } from '../../store/appStore.ts'
import { Composer } from './Composer.tsx'

/**
 * A function, so that each call reads the state as it is then and not as it was at the start.
 */
const store = useAppStore.getState
const input = () => screen.getByRole<HTMLTextAreaElement>('textbox')
const type = (value: string) => fireEvent.change(input(), { target: { value } })
/**
 * The async act lets pending promises and the renders they cause settle before the test goes on.
 */
const press = (key: string, more: KeyboardEventInit = {}) =>
  act(async () => void fireEvent.keyDown(input(), { key, ...more }))
/**
 * Sizes are in bytes. It waits for at least one new picture on the page, so a paste in which all
 * are refused would time out here.
 */
const pasteImages = async (...sizes: number[]) => {
  const before = document.querySelectorAll('img').length
  const files = sizes.map((size, at) => new File([new Uint8Array(size)], `${at}.png`, { type: 'image/png' }))
  fireEvent.paste(input(), { clipboardData: { files } })
  await vi.waitFor(() => expect(document.querySelectorAll('img').length).toBeGreaterThan(before))
}

// Gives the bridge default answers for queueing and steering; a test that needs others replaces
// them.
beforeEach(() => {
  openConversation()
  fakeBridge.answer({ queueSend: () => undefined, agentSteer: () => undefined })
})

// While an input method composes a word, Enter belongs to it, and the text must stay. The second
// Enter sends it without the blanks around it.
test('Enter sends, but not the one that ends a word of an input method', async () => {
  render(<Composer />)
  type(' Hello ')
  await press('Enter', { isComposing: true })
  expect(rows()).toEqual([])
  await press('Enter')
  expect(rows()).toMatchObject([{ role: 'user', content: 'Hello' }])
  expect(input().value).toBe('')
})

// Covers the three keys in one run, since they share the field: what is queued goes to queueSend,
// what is steered to agentSteer, each with the session's id.
test('during a run Enter queues, Shift+Enter steers and Escape stops', async () => {
  useAppStore.setState({ running: true })
  render(<Composer />)
  type('Later')
  await press('Enter')
  type('Now')
  await press('Enter', { shiftKey: true })
  expect(fakeBridge.calls('queueSend')).toEqual([['s1', 'Later']])
  expect(fakeBridge.calls('agentSteer')).toEqual([['s1', 'Now']])
  expect(screen.getByText('STEER PENDING')).toBeTruthy()
  fakeBridge.answer({ queueRemove: () => true })
  fireEvent.click(screen.getByRole('button', { name: 'Dismiss queued message' }))
  await waitFor(() => expect(store().queuedItems).toEqual([]))

  // A command is not queued during a run and stays in the field. With it there, Escape leaves the
  // run alone; only with an empty field does Escape stop it.
  type('/compact')
  await press('Enter')
  await press('Escape')
  expect(input().value).toBe('/compact')
  expect(store().running).toBe(true)
  type('')
  await press('Escape')
  expect(store().running).toBe(false)
})

test('what cannot be sent stays in the field', async () => {
  render(<Composer />)
  // Without a folder neither the text nor the image may be lost, and no row may appear.
  act(() => useAppStore.setState({ workspace: '' }))
  type('Build it')
  await pasteImages(1)
  await press('Enter')
  expect(store().notice).toBe('Open a folder first')
  expect([input().value, document.querySelectorAll('img').length, rows()]).toEqual(['Build it', 1, []])

  act(() => useAppStore.setState({ running: true }))
  // Now the bridge does not take the message, and the field must keep it after queueing as well as
  // after steering.
  fakeBridge.answer({ queueSend: undefined, agentSteer: undefined })
  await press('Enter')
  expect(input().value).toBe('Build it')
  await press('Enter', { shiftKey: true })
  expect([input().value, rows()]).toEqual(['Build it', []])
})

test('images wait for the end of the run, and can then be sent alone', async () => {
  useAppStore.setState({ running: true })
  render(<Composer />)
  await pasteImages(1)
  expect(screen.getByRole('button', { name: 'Queue' })).toHaveProperty('disabled', true)
  type('Text')
  await press('Enter')
  act(() => useAppStore.setState({ running: false }))
  await press('Enter')
  const sent = rows().map(({ content, images = [] }) => [content, images.length])
  expect(sent).toEqual([
    ['Text', 0],
    ['[image attached]', 1],
  ])
})

test('a message takes five images of a fair size', async () => {
  render(<Composer />)
  // Four and then three make seven, of which five stay and the notice tells of the limit.
  await pasteImages(1, 1, 1, 1)
  await pasteImages(1, 1, 1)
  expect(document.querySelectorAll('img')).toHaveLength(5)
  expect(store().notice).toBe('Maximum 5 images')
  // Removing one makes room, so the next notice can only come from the size. The small image
  // beside the large one is what pasteImages waits for.
  fireEvent.click(screen.getAllByRole('button', { name: 'Remove' })[0] as HTMLElement)
  await pasteImages(1, 6 * 1024 * 1024)
  expect(store().notice).toBe('Image too large (max 5 MB)')
})

test('a command that has no use for images leaves them', async () => {
  render(<Composer />)
  await pasteImages(1, 1)
  type('/status')
  fireEvent.click(screen.getByRole('button', { name: 'Send' }))
  await waitFor(() => expect(rows()).not.toEqual([]))
  // Looks inside the composer alone, so that a picture in the conversation would not count.
  expect(document.querySelectorAll('.composer img')).toHaveLength(2)
})

// The bridge supplies the full path, and since it holds a blank the mention is put in quotes.
test('a document that is dropped is named by where it lies', async () => {
  fakeBridge.answer({ filePath: () => '/home/me/my notes.txt' })
  render(<Composer />)
  type('Read ')
  const files = [new File(['x'], 'my notes.txt', { type: 'text/plain' })]
  fireEvent.drop(input(), { dataTransfer: { types: ['Files'], files } })
  await waitFor(() => expect(input().value).toBe('Read @"/home/me/my notes.txt" '))
})

test('a picture that no model reads is refused, and said so', async () => {
  render(<Composer />)
  const drawing = new File(['<svg/>'], 'a.svg', { type: 'image/svg+xml' })
  // Pasted by hand and not through pasteImages, which would wait in vain for a picture to appear.
  await act(async () => void fireEvent.paste(input(), { clipboardData: { files: [drawing] } }))
  expect(document.querySelectorAll('img')).toHaveLength(0)
  expect(store().notice).toMatch(/^This kind of picture/)
})

// The later row is a steering message, marked by its model, and is passed over in favour of the
// one before it. After a reply the arrow brings back nothing.
test('the arrow up brings back a message that nobody has answered', async () => {
  const user: ChatMessage = { id: 'u', role: 'user', content: 'Do it', timestamp: 1 }
  openConversation({ messages: [user, { ...user, id: 's', content: 'Faster', model: 'steer' }] })
  render(<Composer />)
  await press('ArrowUp')
  expect(input().value).toBe('Do it')
  type('')
  act(() => store().appendReplyRow('Done'))
  await press('ArrowUp')
  expect(input().value).toBe('')
})

// The first text is handed over before the composer exists and must still arrive. Mounting it
// again must not insert either text a second time.
test('what other parts of the page hand over goes on a line of its own, once', () => {
  act(() => store().insertIntoComposer('one'))
  const { unmount } = render(<Composer />)
  act(() => store().insertIntoComposer('two'))
  expect(input().value).toBe('one\ntwo')
  unmount()
  render(<Composer />)
  expect(input().value).toBe('one\ntwo')
})
