/*
 * Checks makeWord by unpacking the file it returns and reading the XML inside. The word helper
 * writes the bytes to a temporary folder, takes the parts out of the archive and boils each
 * paragraph down to a short string. The tests compare those strings, and search the raw body and
 * other parts for what the strings leave out, such as runs, tables, list numbers and links.
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { officeParts } from '../../../../test/support/officeParts.ts'
import { tempFolder } from '../../../../test/support/tempFolder.ts'
import { makeWord } from './word.ts'

/** Each paragraph with its style or its place in a list, and "<" before those that run from the right. */
async function word(text: string, title = '', isRtl = false) {
  const file = join(tempFolder(), 'a.docx')
  writeFileSync(file, await makeWord({ text, title, isRtl }))
  const parts = officeParts(file)
  const body = parts['word/document.xml'] ?? ''
  const paragraphs = body.match(/<w:p>.*?<\/w:p>|<w:p\/>/g) ?? []
  const shown = paragraphs.map((paragraph) => {
    const [, style = ''] = /<w:pStyle w:val="(\w+)"/.exec(paragraph) ?? []
    // Entities are not decoded, which is why the last title below is expected with its angle
    // brackets still escaped.
    const words = [...paragraph.matchAll(/<w:t[ >].*?<\/w:t>/g)].map(([run]) => run.replace(/<.*?>/g, ''))
    return `${/<w:bidi\/>/.test(paragraph) ? '<' : ''}${style} ${words.join('')}`.trim()
  })
  return { body, shown, parts }
}

test.each([
  ['# Offer\n## Plan', 'Offer', ['Title Offer', 'Heading1 Plan']],
  ['# Offer\n# Plan', 'Offer', ['Title Offer', 'Heading1 Plan']],
  ['# Offer\n## Plan', '', ['Title Offer', 'Heading1 Plan']],
  ['# Offer\n# Plan', '', ['Heading1 Offer', 'Heading1 Plan']],
  ['# Plan', '</title><b>x', ['Title &lt;/title&gt;&lt;b&gt;x', 'Heading1 Plan']],
])('%j with the title %j', async (text, title, shown) => {
  expect((await word(text, title)).shown).toEqual(shown)
})

test('each paragraph runs from its own side', async () => {
  const report = 'A report for أحمد علي in English.\n\n12%'
  expect((await word(report)).shown).toEqual(['A report for أحمد علي in English.', '12%'])
  // The name is one run: by itself each word would stand in the other's place.
  expect((await word(report)).body).toMatch(/<w:rtl\/><\/w:rPr><w:t xml:space="preserve">أحمد علي</)
  // isRtl stays false here, so the right-hand side comes from the Arabic text; 12% has no letters
  // and follows the document.
  const { shown, body } = await word('التقرير الأول عن المبيعات\nWell done.\n12%\n|أ|ب|\n|1|2|')
  expect(shown.slice(0, 3)).toEqual(['< التقرير الأول عن المبيعات', 'Well done.', '< 12%'])
  expect(body).toContain('<w:bidiVisual/>')
  expect(body).not.toContain('<w:jc')
})

test('lists count, the head of a table comes again, and nothing keeps the file from opening', async () => {
  const { body, parts } = await word(
    '3. Plan\u0001\n\n- x\n\n4. Build\n\n|a|b|\n|1|2|\n[x](https://a.b/?c=1&d=2) [y](http://a b:c) [z](javascript:x)',
  )
  // One id for each list item in order: Plan, x, Build. The bullet in between must not split the
  // numbered list in two.
  const lists = [...body.matchAll(/<w:numId w:val="(\d+)"/g)].map(([, id]) => id)
  expect(lists[0]).toBe(lists[2])
  expect(lists[0]).not.toBe(lists[1])
  expect(parts['word/numbering.xml']).toContain('<w:startOverride w:val="3"/>')
  expect(body.match(/<w:tblHeader\/>/g)).toHaveLength(1)
  expect(body).not.toContain('\u0001')
  // Of the three targets only the first is a web address that parses.
  expect(body.match(/<w:hyperlink /g)).toHaveLength(1)
  expect(parts['word/_rels/document.xml.rels']).toContain('https://a.b/?c=1&amp;d=2')
})
