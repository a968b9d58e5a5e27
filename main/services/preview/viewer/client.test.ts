// @vitest-environment jsdom
import { expect, test, vi } from 'vitest'
import script from './client.js?raw'

/** Lets the script draw a file, and hands out what stands on its stage then. */
async function show(kind: string, name: string, content: string | null): Promise<HTMLElement> {
  // Null content makes the answer an HTTP 500, which is how a test asks for the failure message.
  vi.stubGlobal('fetch', async () => new Response(content, { status: content === null ? 500 : 200 }))
  const file = { kind, ext: name.replace(/.*\./, ''), raw: `/raw/${name}`, base: '/raw/' }
  // A new, empty stage for each call: the wait below ends at the first child node, so anything
  // left from an earlier drawing would end it too soon.
  document.body.innerHTML = '<main id="stage"></main><script type="application/json" id="file"></script>'
  const [stage, config] = [document.getElementById('stage'), document.getElementById('file')]
  if (!stage || !config) throw new Error('no stage')
  config.textContent = JSON.stringify(file)
  // Run as a function body, the script keeps its top-level names to itself, so a second call in
  // the same document doesn't clash with the first.
  new Function(script)()
  await vi.waitFor(() => expect(stage.childNodes.length).toBeGreaterThan(0))
  return stage
}

const drawn = async (markdown: string) =>
  (await show('markdown', 'a.md', markdown)).querySelector('article')?.innerHTML

test.each([
  ['# One #\ntwo\n  three', '<h1>One</h1><p>two three</p>'],
  ['- a\n- b\n\n1. c', '<ul><li>a</li><li>b</li></ul><ol><li>c</li></ol>'],
  ['> a\n> > b\n---', '<blockquote><p>a</p><blockquote><p>b</p></blockquote></blockquote><hr>'],
  ['~~~ts\n**a**\n```\n~~~\nb', '<pre>**a**\n```</pre><p>b</p>'],
  ['a\n|b|c|\n|:--|--:|\n|1|2|', null],
  ['**a `*b*`** my_own_name _c_', '<p><b>a <code>*b*</code></b> my_own_name <i>c</i></p>'],
  ['![x](./p_1_.png)', '<p><img loading="lazy" alt="x" src="/raw/p_1_.png"></p>'],
  ['[a](https://b.c)', '<p><span class="link" title="https://b.c">a</span></p>'],
  ['<script>alert(1)</script>', '<p>&lt;script&gt;alert(1)&lt;/script&gt;</p>'],
  ['[a](x"onclick="b)', '<p><span class="link" title="x&quot;onclick=&quot;b">a</span></p>'],
])('Markdown %j', async (markdown, html) => {
  // Expected where a row gives null. The table starts right after "a" without a blank line, and
  // the colons that align its columns leave no trace.
  const table =
    '<p>a</p><table><thead><tr><th>b</th><th>c</th></tr></thead><tbody><tr><td>1</td><td>2</td></tr></tbody></table>'
  expect(await drawn(markdown)).toBe(html ?? table)
})

test('code is coloured, and stays what it is', async () => {
  // Holds the hard cases: a closing tag inside a string, a tag in a comment, a hex number, a
  // string that ends with its line for want of a quote, and a template that runs over two lines.
  const code = 'const a = "</script>" // <b>\nlet n = 0x1f\nb = "open\nreturn `x\ny`'
  const stage = await show('code', 'a.ts', code)
  // Had the code been parsed as markup, `<b>` would be missing from the text.
  expect(stage.textContent).toBe(code)
  const marked = [...stage.querySelectorAll('span')].map((span) => [span.className, span.textContent])
  expect(marked).toEqual([
    ['keyword', 'const'],
    ['string', '"</script>"'],
    ['comment', '// <b>'],
    ['keyword', 'let'],
    ['number', '0x1f'],
    ['string', '"open'],
    ['keyword', 'return'],
    ['string', '`x\ny`'],
  ])
})

test('text is shown up to 2 MB, JSON with its lines, and a failure by its reason', async () => {
  expect((await show('text', 'a.json', '{"a":[1]}')).textContent).toBe('{\n  "a": [\n    1\n  ]\n}')
  const long = (await show('text', 'a.log', 'x'.repeat(3_000_000))).textContent ?? ''
  // The run of x is swapped for its length, which keeps a failure readable: 2 * 1024 * 1024 =
  // 2097152 of the 3,000,000 are left, with the notice right behind them.
  expect(long.replace(/x+/, (text) => String(text.length))).toBe(
    '2097152— file truncated for preview (first 2 MB) —',
  )
  expect((await show('text', 'a.txt', null)).textContent).toBe('Could not load the file: HTTP 500')
})
