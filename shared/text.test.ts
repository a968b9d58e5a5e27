/*
 * Pins down how text is wrapped for Markdown and HTML so that characters inside it cannot end the
 * wrapping.
 */
import { expect, test } from 'vitest'
import { escapeHtml, fenced } from './text.ts'

test('content cannot leave its code block, nor a text its place in HTML', () => {
  expect(fenced('a', 'ts')).toBe('```ts\na\n```')
  // The longest run of backticks inside is four, so the fence takes five: Markdown closes a block
  // at a run at least as long as its opening.
  expect(fenced('```\nb\n````')).toBe('`````\n```\nb\n````\n`````')
  // The & of an entity that is already there is escaped as well, so &amp; turns into &amp;amp; and
  // shows up as it was written.
  expect(escapeHtml(`<a href="x">'&amp;'`)).toBe('&lt;a href=&quot;x&quot;&gt;&#39;&amp;amp;&#39;')
})
