/*
 * Checks which share of a text drawnLength lets through, from harmless texts that go whole to ones
 * that would keep a parser busy.
 */
import { expect, test } from 'vitest'
import { drawnLength } from './drawnLength.ts'

/**
 * Five marks a line: the limit of 3000 is reached after 600 of the table's 1502 lines, hence 0.4.
 */
const LINE = '| a | b | c | d |\n'

test.each([
  ['an answer of prose', 'A word, a `name` and [a link](b). '.repeat(300), 1],
  ['a long piece of code', `\`\`\`js\n${'a[b] = [c] | [d]\n'.repeat(2000)}\`\`\`\n`, 1],
  ['one line of nothing but brackets', '[a]('.repeat(15_000), 0.1],
  ['an address that may end at each of its signs', `http://a.b/${'!&a;'.repeat(15_000)}a`, 0],
  ['a text of nothing but headings', 'a\n=\n'.repeat(7500), 0.1],
  ['a table without an end', `${LINE}|---|---|---|---|\n${LINE.repeat(1500)}`, 0.4],
])('%s is drawn as far as it goes', (_, text, share) => {
  const drawn = drawnLength(text)
  expect(drawn / text.length).toBeCloseTo(share, 1)
  if (text.includes('\n')) expect(text[drawn - 1]).toBe('\n')
})
