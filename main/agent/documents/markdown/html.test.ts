/*
 * Compares the markup that `markdownToHtmlHtml` makes of short texts, piece by piece with the line
 * breaks between them. A second group looks at link targets alone.
 */
import { expect, test } from 'vitest'
import { markdownToHtmlHtml } from './html.ts'

// Headings move down one level and stop at h6, while seven signs are no heading. The blank line
// ends the lists, so "2. Build" opens a new one that starts at 2.
test.each([
  ['# Plan', '<h2>Plan</h2>'],
  ['###### Deep', '<h6>Deep</h6>'],
  ['####### Seven', '<p>####### Seven</p>'],
  ['one\ntwo', '<p>one</p>\n<p>two</p>'],
  ['> said', '<blockquote>said</blockquote>'],
  ['---', '<hr/>'],
  ['a <b> & **c** *d* `e`', '<p>a &lt;b&gt; &amp; <strong>c</strong> <em>d</em> <code>e</code></p>'],
  ['1. a\r\n2) b\r\n- c', '<ol>\n<li>a</li>\n<li>b</li>\n</ol>\n<ul>\n<li>c</li>\n</ul>'],
  [
    '1. Plan\n- a\n\n2. Build',
    '<ol>\n<li>Plan</li>\n</ol>\n<ul>\n<li>a</li>\n</ul>\n<ol start="2">\n<li>Build</li>\n</ol>',
  ],
  ['- a\n  1. b\n- c', '<ul>\n<li>a\n<ol>\n<li>b</li>\n</ol></li>\n<li>c</li>\n</ul>'],
  ['```js\n  a < b\n', '<pre><code>\n  a &lt; b\n\n</code></pre>'],
  [
    '|a|b|\n|:--|--:|\n|1|2|',
    '<table><thead><tr><th>a</th><th>b</th></tr></thead><tbody>\n<tr><td>1</td><td>2</td></tr>\n</tbody></table>',
  ],
])('%j', (markdown, html) => expect(markdownToHtmlHtml(markdown)).toBe(html))

// The label remains when the target is dropped. Blanks, tabs and capitals in the scheme make no
// difference.
test.each([
  ['[x](https://a.b/?c=1&d="e")', '<p><a href="https://a.b/?c=1&amp;d=&quot;e&quot;">x</a></p>'],
  ['[x](/Paris_(Texas)) (y)', '<p><a href="/Paris_(Texas)">x</a> (y)</p>'],
  ['[x](java\tscript:alert`1`)', '<p>x</p>'],
  ['[x]( DATA:text/html,y)', '<p>x</p>'],
])('a link can only lead somewhere: %s', (markdown, html) => {
  expect(markdownToHtmlHtml(markdown)).toBe(html)
})
