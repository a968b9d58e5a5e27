/*
 * Drives the whole chat panel over the app's store and a fake bridge. A test opens a conversation,
 * renders the panel, lets events of the engine come in through receive or presses keys, and then
 * reads the page, the store or the answers that the bridge has recorded. A conversation is opened
 * before each test, and tests that need messages open another one before they render.
 */
import { act, fireEvent, render, screen, within } from '@testing-library/react'
import { beforeEach, expect, test, vi } from 'vitest'
import type { ApprovalRequestEvent } from '../../../shared/run/events.ts'
import type { ChatMessage } from '../../../shared/session.ts'
import { openConversation, receive } from '../../../test/support/page/conversation.ts'
import { fakeBridge } from '../../../test/support/page/fakeBridge.ts'
import { useAppStore } from '../../store/appStore.ts'
import { ChatPanel } from './ChatPanel.tsx'

/**
 * Fields in more replace the defaults whole: a payload given there is not merged with this one.
 * The act lets React draw the card before the test goes on.
 */
const ask = (more: Partial<ApprovalRequestEvent> = {}) =>
  act(() =>
    receive({
      type: 'approval_request',
      requestId: 'r',
      kind: 'command',
      title: 'Run a command',
      detail: 'npm test',
      payload: { command: 'npm test', scope: 'npm test' },
      ...more,
    }),
  )
/**
 * The first argument of each recorded call, oldest first. Answers add up within a test, so a later
 * check may have to skip the earlier ones.
 */
const answers = () => fakeBridge.calls('agentApproval').map(([answer]) => answer)
/**
 * Without a target the key goes to the body, as if nothing had the focus. The act is async so that
 * work which waits for a promise is done before the next step.
 */
const press = async (key: string, target: Element = document.body) => {
  await act(async () => void fireEvent.keyDown(target, { key }))
}
const reply = (id: string, content = id): ChatMessage => ({ id, role: 'assistant', content, timestamp: 1 })

/** Lays the transcript out: so high, of which 500 pixels are seen, from so far down. */
function scrollTo(top: number, height = 1000): void {
  // The heights are put on the element by hand, and are configurable so that a test can set them
  // more than once.
  const box = document.querySelector('.transcript-scroll')
  if (!box) throw new Error('There is no transcript.')
  Object.defineProperties(box, {
    scrollHeight: { value: height, configurable: true },
    clientHeight: { value: 500, configurable: true },
  })
  // With the default height 500 is the very end, as 500 + 500 = 1000, while 300 leaves 200 pixels
  // below. The event is fired last, so that a listener reads the new figures.
  box.scrollTop = top
  fireEvent.scroll(box)
}

beforeEach(() => {
  // Every key comes after a pause.
  let now = 0
  // Each reading is a second later than the one before it, so two of them are never close
  // together.
  vi.spyOn(performance, 'now').mockImplementation(() => (now += 1000))
  openConversation()
  fakeBridge.answer({ agentApproval: () => undefined })
})

test('a command is allowed by Enter anywhere but on another button, and for good by its letter', async () => {
  render(<ChatPanel />)
  ask()
  // The browser presses the focused button by itself.
  await press('Enter', screen.getByRole('button', { name: /^Deny/ }))
  // A key that is fired by a test brings no click with it. The empty list therefore shows that the
  // panel left this Enter to the button.
  expect(answers()).toEqual([])
  await act(async () => screen.getByRole('button', { name: /^Deny/ }).click())
  expect(answers()).toEqual([{ requestId: 'r', action: 'deny' }])
  ask({ requestId: 's' })
  await press('Enter')
  ask({ requestId: 't' })
  await press('a')
  // The denial comes first in the list and was checked above.
  expect(answers().slice(1)).toEqual([
    { requestId: 's', action: 'allow' },
    { requestId: 't', action: 'always' },
  ])
  // The answers have also taken the card away.
  expect(screen.queryByRole('alert')).toBe(null)
})

test('after an answer the keys belong to the composer again', async () => {
  render(<ChatPanel />)
  ask()
  const deny = screen.getByRole('button', { name: /^Deny/ })
  deny.focus()
  await act(async () => deny.click())
  // The button that had the focus goes away with its card, which would leave the focus on the
  // body.
  expect(document.activeElement?.className).toBe('composer-input')
})

test('a typed scope goes with the answer that remembers it, and away with the request', async () => {
  render(<ChatPanel />)
  ask()
  expect(screen.getByLabelText('scope')).toHaveProperty('value', 'npm test')
  fireEvent.change(screen.getByLabelText('scope'), { target: { value: 'npm run' } })
  await act(async () => screen.getByRole('button', { name: 'THIS SESSION' }).click())
  expect(answers()).toEqual([{ requestId: 'r', action: 'always_session', value: 'npm run' }])
  ask({ requestId: 's' })
  // The second request brings the same scope as the first, so an 'npm run' left over from before
  // would show here.
  expect(screen.getByLabelText('scope')).toHaveProperty('value', 'npm test')
})

test('a question takes a choice by its number or a typed answer', async () => {
  render(<ChatPanel />)
  const question = {
    kind: 'question' as const,
    detail: 'Which?',
    payload: { choices: ['x', 'y'], allowText: true },
  }
  ask(question)
  // There are two choices, so 3 answers nothing, and the 2 that follows takes 'y'.
  await press('3')
  await press('2')
  ask({ ...question, requestId: 's' })
  const field = screen.getByPlaceholderText('Type your answer…')
  expect(document.activeElement).toBe(field)
  // Within the field a 1 is text. If it chose, the answer to 's' would be 'x' and not what is
  // typed next.
  await press('1', field)
  fireEvent.change(field, { target: { value: 'neither' } })
  await act(async () => void fireEvent.submit(field))
  expect(answers()).toEqual([
    { requestId: 'r', action: 'answer', value: 'y' },
    { requestId: 's', action: 'answer', value: 'neither' },
  ])
})

test('a file to be written is answered beside its change; without one, here', () => {
  render(<ChatPanel />)
  ask({ kind: 'write', payload: { path: 'a.ts' } })
  expect(screen.queryByRole('alert')).toBe(null)
  // The first request has had no answer yet. This one has an id of its own and no path, so it is
  // shown in the panel.
  ask({ kind: 'write', payload: {}, requestId: 's' })
  expect(screen.getByRole('alert').textContent).toBe('Run a command')
})

test('only the newest rows are mounted, and more on demand', () => {
  openConversation({
    messages: Array.from({ length: 350 }, (_, at) => ({ ...reply(`${at}`), role: 'user' })),
  })
  render(<ChatPanel />)
  const button = screen.getByText('Load earlier messages')
  // 350 messages less the 100 that are mounted leave 250. The first click brings them to 300, and
  // the second covers the rest, so the button goes.
  expect(button.textContent).toBe('Load earlier messages · 250 earlier hidden · showing 100 of 350')
  fireEvent.click(button)
  expect(button.textContent).toContain('showing 300 of 350')
  fireEvent.click(button)
  expect(screen.queryByText('Load earlier messages')).toBe(null)
})

test('whoever has scrolled away reads how much has come since, until the next message', async () => {
  // The reply is still being written, so that the delta below can carry it on.
  openConversation({ messages: [{ ...reply('a', 'one'), kind: 'text', streaming: true }] })
  render(<ChatPanel />)
  scrollTo(500)
  // At the very end there is nothing to jump to.
  expect(screen.queryByRole('button', { name: /Jump to latest/ })).toBe(null)
  scrollTo(300)
  act(() => receive({ type: 'text_delta', text: '\ntwo\nthree\nfour' }))
  const jump = screen.getByRole('button', { name: /Jump to latest/ })
  // New lines are counted, not deltas: one delta brought 'two', 'three' and 'four'.
  expect(jump.textContent).toBe('Jump to latest+3')
  fireEvent.click(jump)
  expect(screen.queryByRole('button', { name: /Jump to latest/ })).toBe(null)
  // Scrolls away once more, so that the message is sent from there and not from the end.
  scrollTo(300)
  await act(() => useAppStore.getState().sendMessage('Next'))
  expect(screen.queryByRole('button', { name: /Jump to latest/ })).toBe(null)
})

test('a width that was stored is taken back as far as the window has room', () => {
  // Setting the width fires no event by itself, so the one that makes the panel measure again is
  // sent along.
  const resize = (width: number) => {
    window.innerWidth = width
    act(() => void dispatchEvent(new Event('varova:chat-reclamp')))
  }
  // The window is made wide before the panel is mounted, so that the stored 900 has room and is
  // taken as it stands.
  resize(1600)
  localStorage.setItem('varova.chatWidth', '900')
  render(<ChatPanel />)
  const edge = screen.getByRole('separator')
  expect(edge.getAttribute('aria-valuetext')).toBe('900px')
  resize(1000)
  // In a window of 1000 a width of 900 is too much. The edge and the stored value both come down
  // to 720.
  expect(edge.getAttribute('aria-valuetext')).toBe('720px')
  expect(localStorage.getItem('varova.chatWidth')).toBe('720')
  fireEvent.keyDown(edge, { key: 'Home' })
  expect(useAppStore.getState().chatWidth).toBe(320)
  // The window outlives the test, so the tests after this one get a usual width again.
  resize(1024)
})

test('the last reply can be asked for again, with the message that began the turn', async () => {
  const user = { ...reply('u', 'Do it'), role: 'user' as const }
  // Two replies, with a message between them that is marked 'steer'. Only the last reply is to
  // have the button.
  openConversation({ messages: [user, reply('a'), { ...user, id: 'q', model: 'steer' }, reply('b')] })
  render(<ChatPanel />)
  const [retry, ...others] = screen.getAllByRole('button', { name: 'Retry' })
  expect(others).toEqual([])
  await act(async () => retry?.click())
  expect(useAppStore.getState().session?.messages.at(-1)).toMatchObject({ role: 'user', content: 'Do it' })
  // The repeated message now stands last, and the reply before it has lost its button.
  expect(screen.queryByRole('button', { name: 'Retry' })).toBe(null)
})

test('delegated work of one band is one card', () => {
  // The id serves as toolCallId too, so that a result can name the call it belongs to.
  const task = (id: string, agent: string): ChatMessage => ({
    id,
    role: 'tool',
    kind: 'tool_call',
    toolName: 'task',
    toolCallId: id,
    content: JSON.stringify({ agent }),
    timestamp: 1,
  })
  // The result belongs to call '1', and call '2' has none yet. Hence the card counts one output
  // and is still running.
  openConversation({
    messages: [
      task('1', 'explore'),
      task('2', 'review'),
      {
        id: '3',
        role: 'tool',
        kind: 'tool_result',
        toolCallId: '1',
        content: 'Found it',
        resultOk: true,
        timestamp: 2,
      },
    ],
  })
  useAppStore.setState({ running: true, runStartedAt: 1 })
  render(<ChatPanel />)
  const card = screen.getByRole('progressbar').closest('section')
  if (!card) throw new Error('There is no card.')
  // textContent joins neighbouring elements without a space, which gives 'TEAM2' and
  // 'specialistsRUNNING'.
  expect(card.textContent).toContain('AGENT TEAM2 specialistsRUNNING')
  fireEvent.click(within(card).getByRole('button', { name: '1 outputs' }))
  expect(card.textContent).toContain('Found it')
})

test('in Arabic a band keeps its Latin stamp, and the digits follow the settings', () => {
  openConversation({ messages: [reply('a')] })
  useAppStore.setState(({ settings }) => ({ settings: { ...settings, language: 'ar', numerals: 'arabic' } }))
  render(<ChatPanel />)
  const band = screen.getByRole('group', { name: 'THINK — تفكير' })
  // The last sign is the Arabic digit for 1, which comes from the numerals and not from the
  // language.
  expect(band.querySelector('header')?.textContent).toBe('THINKتفكير١')
})
