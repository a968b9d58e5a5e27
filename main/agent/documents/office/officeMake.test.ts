/*
 * Calls the document tools in a temporary workspace and looks into the XML parts of the files they
 * make. The cases cover the limits, right-to-left text, cell types and sheet names, and that a
 * refusal or unusable arguments leave the disk as it was. What the user was asked is recorded, so
 * the tests can also tell when nobody should have been asked.
 */
import { existsSync } from 'node:fs'
import { expect, test } from 'vitest'
import { officeParts } from '../../../../test/support/officeParts.ts'
import { toolWorkspace } from '../../../../test/support/toolWorkspace.ts'
import { sheetNames } from './workbook.ts'

const slide = (more: object = {}) => ({ title: 'Plan', bullets: ['one'], ...more })

test('a deck has a title slide, and each paragraph its own side', async () => {
  const { call, at, asked } = toolWorkspace()
  // Of these 16 bullets the blank one is dropped first, which leaves 15. A slide holds 12, hence
  // the 3 that the answer reports as left out.
  const bullets = ['ارتفعت المبيعات', '', 'Sales\u0001 & <more>', '12%', ...Array(12).fill('more')]
  // The list comes under its alias "deck", and the .txt ending must give way to .pptx.
  const { ok, output } = await call('pptx_make', {
    dest: 'out/deck.txt',
    deck: [{ heading: 'Intro', bullets, notes: 'Say hello' }, ...Array(39).fill(slide())],
  })
  expect(output).toMatch(
    /^PPTX created: .*out\/deck\.pptx \([\d.]+KB, via native OOXML writer\)\. RTL\/Arabic: enabled\.\nLeft out: 3 bullet\(s\) .*\nNext: open_path to view it\.$/,
  )
  expect(ok).toBe(true)
  expect(asked).toMatchObject([
    { title: 'Create PPTX', payload: { oldText: '', newText: '[pptx document]' } },
  ])
  const parts = officeParts(at('out/deck.pptx'))
  expect(parts['ppt/slides/slide1.xml']).toContain('<a:t>Intro</a:t>')
  // The title slide comes first, so the 40 given slides are numbers 2 to 41, and the first of them
  // is read from slide2.xml below.
  expect(parts['ppt/slides/slide41.xml']).toContain('<a:t>Plan</a:t>')
  const first = parts['ppt/slides/slide2.xml'] ?? ''
  // Twelve bullets and the heading make 13 paragraphs.
  expect(first.match(/<a:p>/g)).toHaveLength(13)
  expect(first).toMatch(/rtl="1"\s+algn="r"[\s\S]*?lang="ar-EG"[\s\S]*?ارتفعت المبيعات/)
  // The control character must be gone, since XML 1.0 cannot hold it, and the markup signs must be
  // escaped.
  expect(first).toContain('<a:t>Sales &amp; &lt;more&gt;</a:t>')
  expect(parts['ppt/notesSlides/notesSlide2.xml']).toContain('Say hello')
})

test('sheets are sheets, numbers are numbers, and a formula is text', async () => {
  const { call, at } = toolWorkspace()
  const sheets = [
    {
      name: 'المبيعات',
      rows: [
        ['المنتج', 'السعر'],
        ['قلم\u0001', 1.5],
      ],
    },
    { name: 'a/b', rows: [['=1+1', 7, true, null, '8']] },
  ]
  expect((await call('xlsx_make', { path: 'data', sheets })).ok).toBe(true)
  const parts = officeParts(at('data.xlsx'))
  expect(parts['xl/worksheets/sheet1.xml']).toMatch(/rightToLeft="1".*state="frozen".*<v>1\.5<\/v>/)
  // The formula and the "8" given as a string are both stored as shared strings, while 7 stays a
  // number and true a boolean. C1 is followed directly by E1 because null writes no cell.
  expect(parts['xl/worksheets/sheet2.xml']).toMatch(
    /t="s"><v>\d<\/v><\/c><c r="B1" s="0"><v>7<\/v><\/c><c r="C1" s="0" t="b"><v>1<\/v><\/c><c r="E1" s="0" t="s">/,
  )
  expect(parts['xl/sharedStrings.xml']).toMatch(/<t>قلم<\/t>.*<t>=1\+1<\/t>/)

  expect((await call('xlsx_make', { path: 'csv.xlsx', csv: 'id,price\n007,5.5' })).ok).toBe(true)
  expect(officeParts(at('csv.xlsx'))['xl/worksheets/sheet1.xml']).toContain('<v>5.5</v>')
})

test('no two sheets have one name, and none a name that Excel refuses', () => {
  const long = 'x'.repeat(40)
  // Names are compared without regard to case, so "A b" clashes with "a b". The second long name
  // is cut to 29 characters to leave room for " 2" within the 31 that Excel allows.
  expect(sheetNames(['a/b', 'A b', '', "'Sheet'", long, long])).toEqual([
    'a b',
    'A b 2',
    'Sheet',
    'Sheet 2',
    long.slice(0, 31),
    `${long.slice(0, 29)} 2`,
  ])
})

test('a Word document needs no Python', async () => {
  const { call, at } = toolWorkspace()
  const { output } = await call('docx_make', { path: 'offer.md', title: 'Offer', content: '## Price\n- 5' })
  expect(output).toMatch(
    /^DOCX created: .*offer\.docx .*RTL\/Arabic: not needed\.\nNext: open_path to view it\.$/,
  )
  expect(officeParts(at('offer.docx'))['word/document.xml']).toMatch(/Offer.*Price/s)
})

test('a refusal leaves the file as it was', async () => {
  const { call, text, asked } = toolWorkspace({ 'a.xlsx': 'old' }, { allow: false })
  expect((await call('xlsx_make', { path: 'a.xlsx', csv: '1' })).ok).toBe(false)
  // The title says "Replace" because the file is already there, and the card shows a placeholder
  // for its old content.
  expect(asked).toMatchObject([{ title: 'Replace XLSX', payload: { oldText: '(existing file)' } }])
  expect(text('a.xlsx')).toBe('old')
})

// In the last case the text alone is exactly at the cap; the JSON around it, {"csv":""}, adds ten
// characters and takes it over.
test.each([
  ['pptx_make', { slides: [] }, 'pptx_make: missing slides. Fix: pass "slides" as an array'],
  ['pptx_make', { slides: Array(41).fill(slide()) }, 'Too many slides (41; cap 40) — split the deck.'],
  ['pptx_make', { deck: [slide(), {}] }, 'slide 2 is missing its title.'],
  ['docx_make', { content: ' \n' }, 'docx_make: missing content.'],
  ['xlsx_make', {}, 'xlsx_make: provide sheets:[{name, rows}] or csv text'],
  [
    'xlsx_make',
    { tables: [{ rows: [{ a: 1 }] }] },
    'Each sheet needs a non-empty rows grid ("rows" or "data").',
  ],
  ['xlsx_make', { csv: '[]' }, 'xlsx_make: No rows detected in content.'],
  [
    'xlsx_make',
    { csv: 'x'.repeat(4 * 1024 * 1024) },
    'payload too large (4.0MB; cap 4.0MB) — split the document.',
  ],
])('%s of what makes no document asks nobody: %#', async (tool, args, answer) => {
  const { call, asked, at } = toolWorkspace()
  const outcome = await call(tool, { path: 'out', ...args })
  expect(outcome).toMatchObject({ ok: false, output: expect.stringContaining(answer) })
  expect(asked).toEqual([])
  // The first four letters of the tool's name are also the file's ending.
  expect(existsSync(at(`out.${tool.slice(0, 4)}`))).toBe(false)
})
