import { expect, test } from 'vitest'
import { escapeHtml, fenced, GrowingText } from './text.ts'

test('content cannot leave its code block, nor a text its place in HTML', () => {
  expect(fenced('a', 'ts')).toBe('```ts\na\n```')
  expect(fenced('```\nb\n````')).toBe('`````\n```\nb\n````\n`````')
  expect(escapeHtml(`<a href="x">'&amp;'`)).toBe('&lt;a href=&quot;x&quot;&gt;&#39;&amp;amp;&#39;')
})

test('a text of many pieces reads as one, also while it grows', () => {
  const pieces = Array.from({ length: 2500 }, (_, n) => `${n} `)
  const text = new GrowingText()
  for (const piece of pieces) text.add(piece)
  expect(String(text)).toBe(pieces.join(''))
  text.add('more')
  expect(String(text)).toBe(`${pieces.join('')}more`)
})
