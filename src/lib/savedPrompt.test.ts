import { expect, test } from 'vitest'
import { estimatedTokens, formatPromptForAI, lineCount, promptVariables } from './savedPrompt.ts'

test.each([
  ['{{ path }} {{PATH}} {{lang}} {{a}} {{b}}', ['path', 'lang', 'a']],
  ['{{  }} {{a{b}} {x} {{{ y }}}', ['y']],
  [`{{${'n'.repeat(41)}}} {{ ${'m'.repeat(40)} }}`, ['m'.repeat(40)]],
  [`{{${' '.repeat(20_000)}`, []],
])('to be filled in: %#', (text, names) => {
  expect(promptVariables(text)).toEqual(names)
})

test('the agent gets the trimmed text between two lines, and nothing for a blank one', () => {
  expect(formatPromptForAI('  Review it.\n ')).toBe(
    '[SAVED PROMPT — follow these instructions exactly]\nReview it.\n[/SAVED PROMPT — carry out every step before improvising]\n',
  )
  expect(formatPromptForAI(' \n')).toBe('')
})

test.each([
  ['', 1, 0],
  [' \n ', 2, 0],
  ['hello', 1, 2],
  ['a\r\nb\nc', 3, 2],
])('%j has %i lines and some %i tokens', (text, lines, tokens) => {
  expect([lineCount(text), estimatedTokens(text)]).toEqual([lines, tokens])
})
