/*
 * Checks `typeInto` as a plain function, without emulator or shell. Each row holds a name, the
 * line before, the data that arrives, and the whole result: the new line, what the screen is to
 * write, and the call to make. The last rows start with a running command, where keys are written
 * to it and the line stays as it was.
 */
import { expect, test } from 'vitest'
import { EMPTY, type Line, type Typed, typeInto } from './lineEditor.ts'

const look = {
  prompt: '> ',
  cellsOf: (letter: string) => (letter === '漢' ? 2 : letter === '\u0301' ? 0 : 1),
}
const typed = (text: string, isRunning = false): Line => ({ text, isRunning })

test.each<[string, Line, string, Typed]>([
  ['a letter', typed('l'), 's', { line: typed('ls'), shown: 's' }],
  ['Enter', typed('ls '), '\r', { line: typed('', true), shown: '\r\n', call: { run: 'ls ' } }],
  ['Enter after blanks', typed('  '), '\r', { line: EMPTY, shown: '\r\n> ' }],
  ['Backspace', typed('ls'), '\x7f', { line: typed('l'), shown: '\b \b' }],
  ['Backspace on nothing', EMPTY, '\x7f', { line: EMPTY }],
  ['Backspace on a wide letter', typed('漢'), '\x7f', { line: EMPTY, shown: '\b\b  \b\b' }],
  ['Backspace on a letter of two signs', typed('e\u0301'), '\x7f', { line: EMPTY, shown: '\b \b' }],
  ['Backspace on a line break', typed('a\n'), '\x7f', { line: typed('a'), shown: '\r\n> a' }],
  ['an arrow key', typed('ls'), '\x1b[A', { line: typed('ls') }],
  ['Tab', typed('ls'), '\t', { line: typed('ls') }],
  ['pasted lines', EMPTY, 'a\r\nb\rc', { line: typed('a\nb\nc'), shown: 'a\nb\nc' }],
  ['what a paste hides', EMPTY, 'ls\x1b[8m;rm', { line: typed('ls\x1b[8m;rm'), shown: 'ls␛[8m;rm' }],
  ['Ctrl+C', typed('ls'), '\x03', { line: EMPTY, call: { interrupt: true } }],
  ['an answer', typed('', true), 'y', { line: typed('', true), shown: 'y', call: { write: 'y' } }],
  ['its end', typed('', true), '\r', { line: typed('', true), shown: '\r\n', call: { write: '\n' } }],
  ['Ctrl+C meanwhile', typed('', true), '\x03', { line: typed('', true), call: { interrupt: true } }],
])('%s', (_name, line, data, expected) => {
  // Compares by content, so a row may say `EMPTY` where the code builds a new object with an empty
  // text.
  expect(typeInto(line, data, look)).toEqual(expected)
})
