/*
 * Drives the rendered composer through its text field and checks what the slash menu lists and
 * what its keys lead to. Each test starts from a new conversation and a fresh render, types a
 * word, presses a key, and then reads the field, the rows of the conversation or the store. The
 * menu rows are found by their option role, so the tests hold as long as the word of a command
 * stands in a code element.
 */
import { act, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { beforeEach, expect, test } from 'vitest'
import { openConversation, rows } from '../../../../test/support/page/conversation.ts'
import { fakeBridge } from '../../../../test/support/page/fakeBridge.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { Composer } from '../Composer.tsx'

const input = () => screen.getByRole<HTMLTextAreaElement>('textbox')
const type = (value: string) => fireEvent.change(input(), { target: { value } })
/**
 * The async act lets the promises that the key handler started settle before the next line reads
 * the page.
 */
const press = (key: string) => act(async () => void fireEvent.keyDown(input(), { key }))
const words = () => screen.queryAllByRole('option').map((row) => row.querySelector('code')?.textContent)
/**
 * Waits for at least one row and fails when none comes, so a test that expects an empty menu can't
 * use it.
 */
const open = async (text: string) => {
  type(text)
  await screen.findAllByRole('option')
}

beforeEach(() => {
  openConversation()
  render(<Composer />)
})

test('the letters behind "/" choose among the commands, in the order of the menu', async () => {
  await open('/co')
  expect(words()).toEqual(['/compact', '/continue', '/context', '/cost', '/commit'])
  // One step up from the freshly opened list lands on the last of its five rows, so the selection
  // wraps round.
  await press('ArrowUp')
  expect(screen.getByRole('option', { selected: true }).textContent).toContain('/commit')
})

test('a command that takes more is written, one that takes none is sent', async () => {
  await open('/go')
  await press('Enter')
  expect([input().value, words(), rows()]).toEqual(['/goal ', [], []])
  await open('/hel')
  await press('Enter')
  await waitFor(() => expect(rows()).not.toEqual([]))
  expect(input().value).toBe('')
})

test('a word that is typed whole is meant, not a longer one above it', async () => {
  // In the table tests stands above test, yet the exact word wins. It takes an argument and is
  // written with a space behind it, while cost, a written row without an argument, is sent once
  // typed whole.
  await open('/test')
  await press('Enter')
  expect(input().value).toBe('/test ')
  await open('/cost')
  await press('Enter')
  await waitFor(() => expect(rows()).not.toEqual([]))
})

test('Escape closes the menu until the next letter', async () => {
  await open('/')
  await press('Escape')
  expect(words()).toEqual([])
  // No expect is needed: this passes only when rows come up again.
  await open('/m')
})

test('what acts on the page alone also works during a run; the rest waits in the field', async () => {
  act(() => useAppStore.setState({ running: true }))
  await open('/lang')
  await press('Enter')
  expect([input().value, useAppStore.getState().settings.language]).toEqual(['', 'ar'])
  await open('/help')
  await press('Enter')
  // Help is sent as a message, and sendDraft turns a slash command away during a run before it
  // takes the draft, so the word is still in the field.
  expect([input().value, rows()]).toEqual(['/help', []])
})

test('the commands of the user stand at the end, if one can type them', async () => {
  fakeBridge.answer({
    slashCommands: () => [
      { name: 'ship', description: 'Ship it', source: 'workspace', path: '' },
      { name: 'Ship.It', source: 'user', path: '' },
    ],
  })
  act(() => useAppStore.setState({ workspace: '/other' }))
  type('/sh')
  expect((await screen.findByText('Ship it')).previousSibling?.textContent).toBe('/ship')
  expect(words().filter((word) => word?.startsWith('/ship'))).toHaveLength(1)
})
