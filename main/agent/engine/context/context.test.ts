/*
 * Checks the steps that keep a conversation within a model's window, using hand-made messages
 * whose sizes sit just around the limits. Pruning and log shaping put the full text into a
 * per-session vault and leave a handle that recalls it, while deduplication only builds a shorter
 * copy for one request. Pins and vault entries outlive a single call, so the tests that touch them
 * depend on a reset in between.
 */
import { beforeEach, expect, test } from 'vitest'
import { forgetSessions } from '../../../services/perSession.ts'
import type { ProviderMessage } from '../../providers/types.ts'
import { dedupeToolResults } from './dedupe.ts'
import { tailStart } from './fold.ts'
import { shapeLogOutput } from './logShape.ts'
import { sizeOf } from './messageSize.ts'
import { addPin, listPins, renderPins } from './pins.ts'
import { pruneToolResults } from './prune.ts'
import { recallResult, stashResult } from './recallVault.ts'

// Several tests use the session id 's', and leftover vault entries would change which handle is
// dropped first.
beforeEach(forgetSessions)

const asks = (text: string): ProviderMessage => ({ role: 'user', text })
const says = (text: string): ProviderMessage => ({ role: 'assistant', text })
const calls = (...ids: string[]): ProviderMessage => ({
  role: 'assistant',
  toolCalls: ids.map((id) => ({ id, name: `tool_${id}`, args: '{}' })),
})
const result = (callId: string, content: string, more = {}): ProviderMessage => ({
  role: 'tool_result',
  callId,
  content,
  ...more,
})
const contents = (messages: readonly ProviderMessage[]) =>
  messages.flatMap((message) => (message.role === 'tool_result' ? [message.content] : []))

/**
 * One character above the pruning limit of 2,400, so LONG.slice(1) sits exactly on it and must
 * stay.
 */
const LONG = 'x'.repeat(2_401)

// Counting back from the end, d to i fill the six recent places. Of the older three, c is not over
// the limit and b is an error, which leaves only a to be pruned.
test('large results that have grown old can be had back', () => {
  const ids = ['a', 'b', 'c', 'd', 'e', 'f', 'g', 'h', 'i']
  const messages = [
    asks('Go'),
    calls(...ids),
    result('a', LONG),
    result('b', LONG, { isError: true }),
    result('c', LONG.slice(1)),
    ...ids.slice(3).map((id) => result(id, `${id}${LONG}`)),
  ]
  const before = sizeOf(messages)
  const saved = pruneToolResults('s', messages)
  expect(contents(messages).map((text) => text.startsWith('[pruned'))).toEqual([
    true,
    ...Array(8).fill(false),
  ])
  expect(before - sizeOf(messages)).toBe(saved)
  const [, id = ''] = contents(messages)[0]?.match(/from tool_a is .*id="(.*?)"/) ?? []
  expect(recallResult('s', id)).toEqual({ tool: 'tool_a', content: LONG })
  // A stub is far below the size limit and its opening words are recognised as well, so a second
  // run saves nothing.
  expect(pruneToolResults('s', messages)).toBe(0)
})

test('the fourth result of a turn has the name of its own tool', () => {
  const late = ['e', 'f', 'g', 'h', 'i', 'j']
  const messages = [
    calls('a', 'b', 'c', 'd', ...late),
    ...['a', 'b', 'c'].map((id) => result(id, '')),
    result('d', LONG),
  ]
  // Six newer results push d out of the recent ones. Its tool is found by call id, not by its
  // place among the calls.
  messages.push(...late.map((id) => result(id, '')))
  pruneToolResults('s', messages)
  expect(contents(messages)[3]).toContain('result from tool_d is')
})

test('a result has its own handle, the same in every run, and the one that is used stays', () => {
  const keep = (content: string) => stashResult('s', 'call_1', { tool: 't', content })
  const [first, second] = [keep('first'), keep('second')]
  expect(keep('second')).toBe(second)
  // With 'first' and 'second' this makes 200 entries, a full vault. Recalling 'first' moves it to
  // the newest end, so the next two entries push out 'second' and 'more 2' instead.
  for (let i = 2; i < 200; i++) keep(`more ${i}`)
  recallResult('s', first)
  const handles = new Set([keep('one too many'), keep('another')])
  expect(handles.size).toBe(2)
  expect(recallResult('s', first)?.content).toBe('first')
  expect(recallResult('s', second)).toBeNull()
})

test('a long log is shown by its ends and its complaints', () => {
  const log = (lines: string[]) => shapeLogOutput('s', 'run_command', lines.join('\n'), 1)
  const filler = Array.from({ length: 400 }, (_, at) => `line ${at}`)
  expect(log(filler.slice(0, 100))).not.toContain('[shaped log')
  // The two error lines differ only in indentation and count as one after trimming. The tail is 22
  // lines, hence 400 - 22 = 378 as its first.
  const shaped = log([...filler, 'Error: no', '  Error: no', 'WARN old', ...filler])
  expect(shaped).toContain(
    '\nEXIT CODE: 1 (FAILED)\nERRORS (1):\n  Error: no\nwarnings (1):\n  WARN old\n--- head',
  )
  expect(shaped).toMatch(/line 11\n--- tail ---\nline 378\n/)
  // A single line is both head and tail, each cut to 4,000 characters.
  expect(log(['y'.repeat(90_000)]).length).toBeLessThan(9_000)
})

test('a request holds the same result once, and the conversation keeps both', () => {
  const [text, short] = ['same '.repeat(60), 'short']
  const messages = [result('a', text), result('b', text), result('c', short), result('d', short)]
  const sent = contents(dedupeToolResults(messages))
  expect(sent).toEqual([
    text,
    expect.stringContaining('earlier tool result a; preview: "same same'),
    short,
    short,
  ])
  expect(contents(messages)[1]).toBe(text)
})

// Texts are cut to 4,000 characters. With their prefixes, four pins take 4,025 + 3 × 4,017 =
// 16,076; a fifth would make 20,093, over the 20,000 shown at most.
test('the oldest pin makes room for the 25th, and the oldest that fit are shown', () => {
  addPin('s', 'lost')
  for (let i = 0; i < 24; i++) addPin('s', `${i}`.padEnd(5_000, '.'), i === 0 ? 'style' : '')
  expect(listPins('s')).toHaveLength(24)
  expect(
    renderPins('s')
      .split('\n\n')
      .map((line) => line.slice(0, 26)),
  ).toEqual(['[PINNED CONTEXT · style] 0', ...['1', '2', '3'].map((n) => `[PINNED CONTEXT] ${n}........`)])
})

const long = 'x'.repeat(1_000)

// The number is the index where the kept tail begins. In the third case the room ends at 5, the
// last two results pull it to 4, and it then walks back to the calls at 2. In the fourth, keeping
// from the lone result would take over 20,000 characters, beyond the 10,000 allowed.
test.each<[string, ProviderMessage[], number]>([
  ['as much as there is room for', [asks('1'), says(long), asks(long), says(long), asks('5')], 3],
  ['the last message, however long', [asks('1'), says('2'), asks(long + long + long)], 2],
  [
    'two results, with all calls of their turn',
    [asks('1'), says('2'), calls('a', 'b', 'c'), result('a', long), result('b', long), result('c', long)],
    2,
  ],
  [
    'no results that would keep half of everything',
    [asks('1'), calls('a'), result('a', long), says(long), ...Array(20).fill(says(long)), asks('end')],
    23,
  ],
  ['nothing can be folded', [asks(long)], 0],
])('what stays of a conversation: %s', (_, messages, start) => {
  expect(tailStart(messages, 1_500, 10_000)).toBe(start)
})
