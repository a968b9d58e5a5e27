/*
 * Drives the document tools by name in a workspace made for each test, and checks the files, the
 * answers and what the user was asked. PDFs are mostly read back with pdf_read, so writer and
 * reader are tested against each other. The last tests call pageOf directly, for the title and the
 * direction of the text.
 */
import { existsSync } from 'node:fs'
import { expect, test } from 'vitest'
import { toolWorkspace } from '../../../test/support/toolWorkspace.ts'
import { pageOf } from './pdf/page.ts'

/**
 * Has brackets, a percentage, a table and a list within right-to-left text, where a wrong order of
 * letters shows at once.
 */
const REPORT = `# التقرير الربعي الأول

نمت المبيعات في مدينة (الرياض) بنسبة 12% هذا الربع.

| المدينة | النمو |
|---|---|
| جدة | 7% |

- بند أول
`

test('an Arabic report without a window can be read back letter by letter', async () => {
  const { call } = toolWorkspace()
  const made = await call('make_document', { path: 'report.pdf', content: REPORT })
  expect(made.output).toContain('offline Unicode PDF')
  const { output } = await call('pdf_read', { path: 'report.pdf' })
  expect(output).toContain('التقرير الربعي الأول')
  expect(output).toContain('(الرياض) بنسبة 12% هذا الربع.')
  // The two header cells have to come back as one line, in reading order.
  expect(output).toContain('المدينة النمو')
})

test('plain English goes through the plain writer, with the extension that the file has to have', async () => {
  const { call, text } = toolWorkspace()
  // Uses other names for path and content, and an extension that pdf_make has to replace.
  const made = await call('pdf_make', { file: 'hello.md', text: 'Hello' })
  expect(made.output).toContain('hello.pdf (')
  // Found in the raw file, so this writer's page content has to stay uncompressed.
  expect(text('hello.pdf')).toContain('BT /F1 10.5 Tf 56.00 783.89 Td (Hello) Tj ET')
  expect((await call('pdf_read', { path: 'hello.pdf' })).output).toContain(
    'pdf_read: hello.pdf — 1 content stream(s) parsed, 0 skipped, 5 chars extracted',
  )
})

test('characters that no font has are named', async () => {
  const { call } = toolWorkspace()
  const made = await call('make_document', { path: 'a.pdf', content: 'Name: 漢字' })
  expect(made.output).toContain('2 character(s) such as "漢" have no glyph in the built-in font')
})

test('a word over many pages, such as an embedded picture, is cut and whole', async () => {
  const { call } = toolWorkspace()
  // 100,000 characters without a place to break.
  const word = '0123456789'.repeat(10_000)
  await call('pdf_make', { path: 'a.pdf', content: `صورة\n${word}` })
  const { output } = await call('pdf_read', { path: 'a.pdf', max_chars: 12_000 })
  // The cuts come back as line breaks, so these are taken out before comparing. The limit of
  // 12,000 leaves room for them beside the 10,000 digits looked for.
  expect(output.replaceAll('\n', '')).toContain(word.slice(0, 10_000))
})

test('markup without a window loses its style sheet, not its table', async () => {
  const { call, text } = toolWorkspace()
  const content = '<style>td { color: red }</style><table><tr><td>Price</td><td>5</td></tr></table>'
  await call('make_document', { path: 'a.pdf', content, contentIsHtml: true })
  // Both cells have to be in one drawn string, as a row of the table.
  expect(text('a.pdf')).toMatch(/\(Price.*5\) Tj/)
  expect(text('a.pdf')).not.toContain('color')
})

// In turn: no extension means Markdown; a format argument counts before the extension, in capitals
// too, and a list is joined by line breaks; "true" as a string marks the content as HTML, which is
// written untouched.
test.each([
  [{ path: 'notes', content: '# A' }, 'notes', '# A'],
  [{ path: 'a.txt', fmt: 'MD', input: ['x', 'y'] }, 'a.txt', 'x\ny'],
  [{ path: 'a.html', content: '<p>x', rawHtml: 'true' }, 'a.html', '<p>x'],
])('%j', async (args, name, content) => {
  const { call, text } = toolWorkspace()
  expect((await call('make_document', args)).ok).toBe(true)
  expect(text(name)).toBe(content)
})

test('the card shows what the document is, and a refusal leaves the old one', async () => {
  const { call, asked, text } = toolWorkspace({ 'a.md': 'old' }, { allow: false })
  expect(await call('make_document', { path: 'a.md', content: 'new' })).toMatchObject({ refused: true })
  // The 3 bytes are those of "new"; the old content is not shown, only that there is some.
  expect(asked).toMatchObject([
    {
      kind: 'write',
      title: 'Replace document',
      detail: expect.stringContaining('format: md · 3 bytes · via plain write'),
      payload: { oldText: '(existing file)', newText: '[md document, 3 bytes]' },
    },
  ])
  expect(text('a.md')).toBe('old')
})

// Folders may be made only after the user has agreed.
test('a refused new document leaves no file and no folder', async () => {
  const { call, at } = toolWorkspace({}, { allow: false })
  await call('pdf_make', { path: 'new/a.pdf', content: 'x' })
  expect(existsSync(at('new'))).toBe(false)
})

// The second case shows that an empty content is not made up for by a filled alias. The last is
// one character over the cap of 12 * 1024 * 1024 = 12,582,912. None of them may reach the user as
// a question.
test.each([
  ['make_document', {}, 'make_document: missing destination. Fix: pass the destination as "path"'],
  [
    'make_document',
    { path: 'a.md', content: '', text: 'x' },
    'make_document: missing content. Fix: pass the',
  ],
  ['make_document', { path: 'a.htm', content: 'x' }, 'Unsupported format "htm". Use pdf | docx'],
  ['pdf_make', { path: 'a.pdf', content: ' ' }, 'pdf_make: missing content. Fix: pass markdown as "content"'],
  [
    'pdf_make',
    { path: 'a.pdf', content: 'x'.repeat(12_582_913) },
    'content too large (12582913 chars; cap 12582912).',
  ],
])('%s refuses before it asks: %#', async (tool, args, answer) => {
  const { call, asked } = toolWorkspace()
  const { ok, output } = await call(tool, args)
  expect(ok).toBe(false)
  expect(output).toContain(answer)
  expect(asked).toEqual([])
})

test('a file that cannot be written is told with what helps', async () => {
  // An ordinary file stands where the parent folder would have to be.
  const { call } = toolWorkspace({ file: 'x' })
  const { output } = await call('pdf_make', { path: 'file/a.pdf', content: 'x' })
  expect(output).toContain('pdf_make: could not write')
})

const page = (body: string, title = '', isHtml = false) => pageOf({ body, title, isHtml, isRtl: false }, true)

test('the title stands once, and as it was typed', () => {
  // The head is cut off first, as only the body shows whether the heading was doubled.
  const [, offer] = page('# Offer\n\nText', 'Offer').split('<body>')
  expect(offer).toBe('<h1>Offer</h1>\n<p>Text</p></body></html>')
  expect(page('Text', '</title><b>x')).not.toContain('<b>')
})

test('one name in another script does not turn a report round', () => {
  expect(page('The report of محمد covers the whole quarter.')).toContain('<html><head>')
  expect(page(REPORT)).toContain('<html dir="rtl" lang="ar">')
  // The Latin letters of tags and attributes outnumber the five Arabic ones, so markup must not
  // count towards the direction.
  expect(page('<table class="wide striped centered">مرحبا</table>', '', true)).toContain('dir="rtl"')
})
