/*
 * Checks which line of a file a failed edit is pointed to, and when none is named.
 */
import { expect, test } from 'vitest'
import { closestLineHint } from './closestLine.ts'

const TEXT = "function openFile(path: string) {\n  return fs.open(path, 'r')\n}\n"

test.each([
  [TEXT.replaceAll('open', 'read'), 'line 1: "function openFile(path: string) {"'],
  ['  return fs.o...\n}', `line 2: "return fs.open(path, 'r')"`], // cut, and the bracket is there
  ['...\n}', 'line 3: "}"'],
])('for %j the closest is %s', (sent, closest) => {
  expect(closestLineHint(TEXT, sent)).toBe(`. Closest line in the current file: ${closest}`)
})

test('nothing is named when nothing comes near', () => {
  expect(closestLineHint(TEXT, '0123456789')).toBe('')
})
