/*
 * Renders whole cards and checks what a reader finds in them: the text of the head, the count of
 * neighbours, the drawer and the output. `call` and `result` build the two messages, `card`
 * renders them, and `head` reads the first button. The app store is shared by the cards, so a test
 * sets there the run, the settings or the sender it needs before it looks.
 */
import { act, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { beforeEach, expect, test } from 'vitest'
import type { ChatMessage } from '../../../../shared/session.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { PAGE_DEFAULT_SETTINGS } from '../../../store/state.ts'
import { ToolCard } from './ToolCard.tsx'

const call = (toolName: string, args: unknown, id = 'c'): ChatMessage => ({
  id,
  role: 'tool',
  kind: 'tool_call',
  toolName,
  content: JSON.stringify(args),
  timestamp: 1000,
})
/**
 * The call is stamped 1000 and its result 3500, which is where the `2.5s` in the expected heads
 * comes from.
 */
const result = (content: string, resultOk = true): ChatMessage => ({
  id: 'r',
  role: 'tool',
  kind: 'tool_result',
  content,
  resultOk,
  timestamp: 3500,
})
/**
 * The head is the first button in the document, so this reads the first card only. `textContent`
 * joins the spans without spaces, hence `RUNnpm testRUN`.
 */
const head = () => screen.getAllByRole('button')[0]?.textContent
const card = (msg: ChatMessage, answer?: ChatMessage) => render(<ToolCard msg={msg} result={answer} />)

// The run begins at the very timestamp of the calls, so a call without a result reads as running
// until a test changes this.
beforeEach(() => useAppStore.setState({ runStartedAt: 1000 }))

// In the first row the leading `RUN` is the verb and the last one the status. The `grep` row has
// two hits because its blank line is not counted. The last row sends a list instead of a record:
// no argument names a target, so the full tool name stands beside the chip `db`.
test.each<[string, unknown, ChatMessage | undefined, string]>([
  ['run_command', { command: 'npm test' }, undefined, 'RUNnpm testRUN'],
  ['run_command', { command: 'npm test' }, result('bad … exit: 2', false), 'RUNnpm testEXIT 2ERROR'],
  ['run_command', { command: 'ls /x' }, result('Permission denied', false), 'RUNls /xDENIED'],
  ['run_command', { command: 'ls' }, result('a'), 'RUNlsEXIT 0OK 2.5s'],
  ['write_file', { path: '/w/a.txt', content: 'a\nb\n' }, undefined, 'CREATEa.txt+2 −02 lnRUN'],
  ['grep', { pattern: 'x' }, result('a\n\nb\n'), 'SEARCHx2 hitsOK 2.5s'],
  ['mcp__db__query', [], undefined, 'MCPdbmcp__db__queryRUN'],
])('the head of %s %j', (tool, args, answer, text) => {
  card(call(tool, args), answer)
  expect(head()).toBe(text)
})

// The second run starts at 2000, after the call's 1000, so the old call must not be taken for a
// part of it.
test('a call without a result stops with its run, and does not start again with the next one', () => {
  card(call('run_command', {}))
  act(() => useAppStore.setState({ runStartedAt: null }))
  expect(head()).toContain('STOPPED')
  act(() => useAppStore.setState({ runStartedAt: 2000 }))
  expect(head()).toContain('STOPPED')
})

test('Arabic: the verb stays Latin, the rest does not', () => {
  useAppStore.setState({ settings: { ...PAGE_DEFAULT_SETTINGS, language: 'ar', numerals: 'arabic' } })
  card(call('edit_file', { path: 'a.ts', old_string: 'a', new_string: 'b' }), result('ok'))
  expect(head()).toBe('EDITa.ts+1 −1تم 2.5s')
})

// `grep` and `read_file` share the tone `read`, so the second card counts 2. The paragraph has no
// `data-tone` and breaks the row: the third card starts again at 1, and the fourth differs in
// tone. A count of 1 draws no stamp, which leaves a single one, with the name of the card it
// stands on.
test('neighbours of one family are counted', () => {
  const { container } = render(
    <>
      <ToolCard msg={call('grep', {}, '1')} />
      <ToolCard msg={call('read_file', {}, '2')} />
      <p />
      <ToolCard msg={call('read_file', {}, '3')} />
      <ToolCard msg={call('edit_file', {}, '4')} />
    </>,
  )
  const stamps = [...container.querySelectorAll('.tool-repeat')].map((stamp) => stamp.textContent)
  expect(stamps).toEqual(['read_file ×2'])
})

test('the drawer shows the arguments and what they change', () => {
  // The number and the boolean are there to show that arguments which are no text are listed too,
  // in the order they were sent.
  const args = { path: '/w/a.txt', old_string: 'a\nb\nc', new_string: 'a\nB\nc', count: 3, all: false }
  const { container } = card(call('edit_file', args), result('ok'))
  fireEvent.click(screen.getByText('EDIT'))
  const keys = [...container.querySelectorAll('dt')].map((key) => key.textContent)
  expect(keys).toEqual(Object.keys(args))
  expect(screen.getByText('@@ -1,3 +1,3 @@')).toBeTruthy()
  // Only the changed line may be marked: `a` and `c` are the same on both sides.
  const words = [...container.querySelectorAll('.diff-code del, .diff-code ins')].map(
    (word) => word.textContent,
  )
  expect(words).toEqual(['b', 'B'])
})

test('a plan shows as a list, without what is no task', () => {
  // The second entry fails because its content is no string, the third because it is no record.
  // The count `1/1` therefore covers just the one that is left.
  const todos = [{ id: '1', content: 'Split', status: 'completed' }, { id: '2', content: {} }, 7]
  const { container } = card(call('todo_write', { todos }))
  fireEvent.click(screen.getByText('PLAN'))
  expect(container.querySelector('.todo-list')?.textContent).toBe('1/1Split')
})

test('a long argument is shown whole on demand, an empty list of them says so', () => {
  const text = Array.from({ length: 12 }, (_, at) => `line ${at}`).join('\n')
  const { container } = card(call('write_file', { content: text }))
  fireEvent.click(screen.getByText('CREATE'))
  expect(container.querySelector('dd pre')?.textContent).not.toContain('line 10')
  fireEvent.click(screen.getByText('Show all'))
  expect(container.querySelector('dd pre')?.textContent).toBe(text)
  card(call('sys_info', []))
  fireEvent.click(screen.getAllByText('READ').at(-1) ?? container)
  expect(screen.getByText('No arguments')).toBeTruthy()
})

// Six lines just fit and need no toggle; of eight, two are hidden. `queryByText` returns null when
// nothing matches, where `getByText` would throw.
test.each([
  [6, null],
  [8, '2 more lines'],
])('output of %d lines: %s', (count, toggle) => {
  card(call('read_file', {}), result('x\n'.repeat(count)))
  expect(screen.queryByText(/more lines/)?.textContent ?? null).toBe(toggle)
})

test('a failure can be handed to the agent', async () => {
  const sent: string[] = []
  const sendMessage = async (text: string) => sent.push(text) > 0
  useAppStore.setState({ sendMessage, running: false })
  card(call('run_command', {}), result('boom', false))
  fireEvent.click(screen.getByText('Explain this error and fix it'))
  // The message is sent asynchronously, so the check has to wait. The pattern wants a first line
  // with the mark, two numbered lines, a rule, and then the output with nothing after it.
  await waitFor(() => expect(sent[0]).toMatch(/^\[error coach] .*\n1\) .*\n2\) .*\n---\nboom$/))
  expect(screen.getByText<HTMLButtonElement>('Explain this error and fix it').disabled).toBe(false)
})
