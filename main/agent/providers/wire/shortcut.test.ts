/*
 * Teaches a Shortcut one event whose new text is "a", then offers it two copies of a next event.
 * It must either hand on both texts and stop behind them, or hand on nothing and stay at the
 * start.
 */
import { expect, test } from 'vitest'
import { Shortcut } from './shortcut.ts'

test.each([
  ['the next of their kind', '{"id":"m","content":"a"}', '{"id":"m","content":" é b"}', ' é b'],
  ['blanks between name and text', '{"content": "a", "x": 1}', '{"content": "b", "x": 1}', 'b'],
  ['an escape', '{"content":"a"}', '{"content":"\\n"}', null],
  ['an escaped quote', '{"content":"a"}', '{"content":"b\\"}"}', null],
  ['an end within the text', '{"content":"a"}', '{"content":"b","content":"c"}', null],
  ['an empty text', '{"content":"a"}', '{"content":""}', null],
  ['another kind', '{"content":"a"}', '{"content":"b","finish":"stop"}', null],
  ['a text that stands there twice', '{"id":"a","content":"a"}', '{"id":"b","content":"a"}', null],
])('events with %s', (_, first, next, expected) => {
  const said: string[] = []
  const shortcut = new Shortcut()
  // Has to be set before learn, which looks for the text in this line.
  shortcut.line = `data: ${first}\r\n`
  shortcut.learn('content', 'a', (text) => said.push(text))
  const lines = `data: ${next}\r\n\n`
  const end = lines.length
  // The full length includes the blank line after each event, which follow steps over.
  expect(shortcut.follow(lines.repeat(2), 0)).toBe(expected === null ? 0 : 2 * end)
  expect(said).toEqual(expected === null ? [] : [expected, expected])
  // A line that has not arrived whole waits.
  expect(shortcut.follow(lines.slice(0, -2), 0)).toBe(0)
})
