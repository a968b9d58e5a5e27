/*
 * Converts small pieces of HTML with `markdownFromHtml` and compares the complete Markdown, blank
 * lines between blocks included.
 */
import { expect, test } from 'vitest'
import { markdownFromHtml } from './fromHtml.ts'

// Blanks inside a bold element move outside its marks. Brackets in an address are written as %28
// and %29, and a bar in a cell becomes "¦", so that it does not split the cell. A table with
// another one inside dissolves into the blocks of its cells, and only the inner one is written as
// a table.
test.each([
  ['a style sheet is no text', '<head><title>T</title><style>p { color: red }</style></head><p>Hi</p>', 'Hi'],
  ['a heading', '<h2>Our <b>offer</b>\n now</h2>text', '## Our **offer** now\n\ntext'],
  ['signs as they are read', '<p>a &lt; b &amp;&nbsp;c</p>', 'a < b & c'],
  [
    'marks stay close to the words',
    '<p>an<b> urgent </b>matter<br>of <i></i>mine</p>',
    'an **urgent** matter\n\nof mine',
  ],
  ['a link', '<a href="https://a.b/c(d)">site</a>', '[site](https://a.b/c%28d%29)'],
  ['a link that runs something', '<a href="javascript:x()">site</a>', 'site'],
  [
    'lists in one another',
    '<ol start="3"><li><p>a</p><ul><li>b</li></ul></li><li>c</li></ol>',
    '3. a\n   - b\n4. c',
  ],
  [
    'a table',
    '<table><thead><tr><th>x<th>y</thead><tr><td>1 | 2</td></tr></table>',
    '| x | y |\n| --- | --- |\n| 1 ¦ 2 |  |',
  ],
  [
    'a table that only lays out the page',
    '<table><tr><td><header>Sender</header></td><td><table><tr><td>No.</td><td>7</td></tr></table></td></tr></table>',
    'Sender\n\n| No. | 7 |\n| --- | --- |',
  ],
  ['code', '<pre><code>if (a &lt; b)\n  go()</code></pre>', '```\nif (a < b)\n  go()\n```'],
])('%s', (_, html, markdown) => {
  expect(markdownFromHtml(html)).toBe(markdown)
})
