/*
 * Checks how tags inside Markdown are drawn, by comparing the HTML of the whole body, and how a
 * text that breaks off inside a tag is shortened.
 */
import { render } from '@testing-library/react'
import { expect, test } from 'vitest'
import { MarkdownBody } from './MarkdownBody.tsx'
import { withoutHalfTag } from './tags.ts'

test.each([
  ['a<br>b', '<p>a<br>b</p>'],
  ['<KBD class="x">Ctrl</KBD> H<sub>2</sub>O', '<p><kbd>Ctrl</kbd> H<sub>2</sub>O</p>'],
  ['a <!-- x -->b\n\n<!--\n\nc\n\n-->\n\nd', '<p>a b</p><p>d</p>'],
  ['Array<T> and Vec<u>', '<p>Array&lt;T&gt; and Vec&lt;u&gt;</p>'],
  ['<script>\n<b>x</b>', '<p>&lt;script&gt;<br>&lt;b&gt;x&lt;/b&gt;</p>'],
  [
    '<details open><summary>More</summary>\n\nText\n\n- one\n\n</details>\n\nAfter',
    '<details><summary>More</summary><p>Text</p><ul><li>one</li></ul></details><p>After</p>',
  ],
  // Without blank lines, Markdown takes all of it for HTML. People write lists there all the same.
  [
    '<details>\n<summary>**More**</summary>\n- one\n</details>',
    '<details><summary><strong>More</strong></summary><ul><li>one</li></ul></details>',
  ],
  [
    '- a <details><summary>b</summary>c</details>',
    '<ul><li>a <details><summary>b</summary><p>c</p></details></li></ul>',
  ],
  ['<details><summary>Still', '<details><summary>Still</summary></details>'],
  [
    '<p align="center">\n  <b>Name</b><img src="x">\n</p>\n<hr>',
    '<p> <b>Name</b>&lt;img src="x"&gt; </p><hr>',
  ],
])('%s', (text, html) => {
  const { container } = render(<MarkdownBody text={text} cursor={false} streaming={false} />)
  // Spans around tags shown as text, automatic directions and line breaks are removed first, so
  // that the rows hold structure only.
  expect(container.firstElementChild?.innerHTML.replace(/<\/?span[^>]*>| dir="auto"|\n/g, '')).toBe(html)
})

// A "<" followed by a space can't begin a tag and stays. So does a closed comment, and so does
// everything in a text with a code fence, where a tag may be code.
test.each([
  ['a<b', 'a'],
  ['a</summ', 'a'],
  ['a<!-- b <i> c', 'a'],
  ['a < b', 'a < b'],
  ['a<!-- b --> c', 'a<!-- b --> c'],
  ['```html\n<!-- b', '```html\n<!-- b'],
])('while "%s" is being written, it is "%s"', (text, shown) => {
  expect(withoutHalfTag(text)).toBe(shown)
})
