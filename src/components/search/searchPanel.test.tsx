/*
 * Tests the search panel through keys and clicks, against a faked bridge that by default finds
 * three hits in two files. The calls of searchFiles show when a new search is made, those of
 * readFile which file was opened, and the rows what is listed and in which order. Two tests
 * replace the answer, to have it come late or be refused.
 */
import { act, fireEvent, render, screen } from '@testing-library/react'
import { beforeEach, expect, test } from 'vitest'
import type { SearchHit } from '../../../shared/workspace/files.ts'
import { openConversation } from '../../../test/support/page/conversation.ts'
import { fakeBridge } from '../../../test/support/page/fakeBridge.ts'
import { useAppStore } from '../../store/appStore.ts'
import { SearchPanel } from './SearchPanel.tsx'

const hit = (path: string, line: number, text = 'a TODO here'): SearchHit => ({ path, line, text })

// The hits of a.ts come with one of b.ts between them, so grouping has to change their order. One
// text is in small letters, to tell the two ways of matching apart.
beforeEach(() => {
  openConversation()
  fakeBridge.answer({
    searchFiles: () => [hit('/w/src/a.ts', 1), hit('/w/b.ts', 2), hit('/w/src/a.ts', 9, 'todo')],
    readFile: () => '',
  })
  useAppStore.setState({ rail: 'search' })
})

const query = () => screen.getByLabelText<HTMLInputElement>('Search text across the workspace…')
const type = (text: string) => fireEvent.change(query(), { target: { value: text } })
/**
 * The async act lets promises that the key has set off settle and be drawn before the test goes
 * on.
 */
const press = (key: string) => act(async () => void fireEvent.keyDown(query(), { key }))
const shown = () => [...document.querySelectorAll('.hit')].map((row) => row.textContent)
const opened = () => fakeBridge.calls('readFile').map(([path]) => path)

test('the keys lead from the query to a hit in the order on show, and to a new search once it has changed', async () => {
  render(<SearchPanel />)
  type(' TODO ')
  await press('Enter')
  expect(fakeBridge.calls('searchFiles')).toEqual([['/w', 'TODO']])
  expect(screen.getByText('3 results in 2 files')).toBeTruthy()
  expect(shown()).toEqual(['1a TODO here', '9todo', '2a TODO here'])
  // Five steps over three rows: the mark has to stop at the last one, which is in b.ts, and not
  // begin again at the top.
  for (let n = 0; n < 5; n++) await press('ArrowDown')
  await press('Enter')
  expect(opened()).toEqual(['/w/b.ts'])

  // The field no longer says what was asked, so Enter must search a second time and open nothing
  // more.
  type('other')
  await press('Enter')
  expect(opened()).toHaveLength(1)
  expect(fakeBridge.calls('searchFiles')).toHaveLength(2)
})

test('a match of case is made here, without a new search', async () => {
  render(<SearchPanel />)
  type('TODO')
  await press('Enter')
  fireEvent.click(screen.getByRole('button', { name: 'Match case' }))
  expect(shown()).toEqual(['1a TODO here', '2a TODO here'])
  fireEvent.click(screen.getByRole('button', { name: 'Match case' }))
  expect(shown()).toHaveLength(3)
  expect(fakeBridge.calls('searchFiles')).toHaveLength(1)
})

test('Escape first clears the search, then leads to the workspace', async () => {
  render(<SearchPanel />)
  await act(async () => query().focus())
  type('TODO')
  await press('Enter')
  // The first Escape empties the field and the list but stays on the search; the second finds
  // nothing to clear and leaves it.
  await press('Escape')
  expect([query().value, shown(), useAppStore.getState().rail]).toEqual(['', [], 'search'])
  await press('Escape')
  expect(useAppStore.getState().rail).toBe('workspace')
})

test('a slow answer does not overwrite that to a later query', async () => {
  // Keeps the resolver of each call, so that the second search can be answered before the first.
  const answers: ((hits: SearchHit[]) => void)[] = []
  fakeBridge.answer({ searchFiles: () => new Promise((answer) => answers.push(answer)) })
  render(<SearchPanel />)
  type('one')
  await press('Enter')
  type('two')
  await press('Enter')
  await act(async () => answers[1]?.([hit('/w/two', 2)]))
  // The answer to "one" comes last and must not replace the row of "two".
  await act(async () => answers[0]?.([hit('/w/one', 1)]))
  expect(shown()).toEqual(['2a TODO here'])
})

test('a search that is refused has found nothing', async () => {
  // The refusal must end as an empty result on the page, not as an error thrown while drawing.
  fakeBridge.answer({ searchFiles: () => Promise.reject(new Error('PATTERN_TOO_LONG')) })
  render(<SearchPanel />)
  type('x')
  await press('Enter')
  expect(screen.getByText('No results')).toBeTruthy()
})
