import { deflateRawSync, deflateSync } from 'node:zlib'
import { expect, test } from 'vitest'
import { toolWorkspace } from '../../../../test/support/toolWorkspace.ts'
import { readingLines } from './lineOrder.ts'
import { mendArabic } from './mendArabic.ts'
import { answerOf } from './pdfRead.ts'
import { pdfTextFromContent, pdfUnescape } from './scan.ts'

interface Parts {
  content: Buffer | string
  /** What the description of the content says besides its length. */
  filter?: string
  /** Without it, nothing leads to the page. */
  root?: string
}

/** A PDF of one page. */
function pdf({ content, filter = '', root = '/Root 1 0 R' }: Parts): Buffer {
  const body = Buffer.from(content)
  return Buffer.concat([
    Buffer.from(`%PDF-1.4
1 0 obj <</Type/Catalog/Pages 2 0 R>> endobj
2 0 obj <</Type/Pages/Kids[3 0 R]/Count 1>> endobj
3 0 obj <</Type/Page/Parent 2 0 R/MediaBox[0 0 600 800]/Contents 5 0 R/Resources<</Font<</F1 4 0 R>>>>>> endobj
4 0 obj <</Type/Font/Subtype/Type1/BaseFont/Helvetica>> endobj
5 0 obj <</Length ${body.length}${filter}>>
stream
`),
    body,
    Buffer.from(`\nendstream endobj\ntrailer <</Size 6${root}>>\n%%EOF`),
  ])
}

const read = async (file: Buffer, more = {}) =>
  (await toolWorkspace({ 'a.pdf': file }).call('pdf_read', { path: 'a.pdf', ...more })).output

const HELLO = 'BT /F1 12 Tf 50 700 Td (Hello \\(world\\)) Tj ET'

test('the text comes with what was found', async () => {
  const answer = 'pdf_read: a.pdf — 1 content stream(s) parsed, 0 skipped, 13 chars extracted\nHello (world)'
  expect(await read(pdf({ content: HELLO }))).toBe(answer)
  expect(await read(pdf({ content: deflateSync(HELLO), filter: '/Filter/FlateDecode' }))).toBe(answer)
})

test('a long text is cut, and the answer says so', async () => {
  const long = pdf({ content: `BT /F1 1 Tf 50 700 Td (${'a'.repeat(300)}) Tj ET` })
  expect(await read(long, { max_chars: 50 })).toMatch(
    /300 chars extracted\n\[showing first 200 of 300 chars — raise max_chars to see more\]\na{200}$/,
  )
})

test.each([
  ['no PDF', Buffer.from(' %PDF-1.4'), /^not a PDF \(missing %PDF- header\): /],
  ['encrypted', pdf({ content: HELLO, root: '/Root 1 0 R/Encrypt 9 0 R' }), /a\.pdf is ENCRYPTED/],
  ['without text', pdf({ content: '0 0 m 9 9 l S' }), /^pdf_read: no extractable text in a\.pdf \(1 stream/],
  ['cut off', pdf({ content: HELLO }).subarray(0, 200), /^pdf_read: a\.pdf is damaged: /],
  ['glyphs of a lost font', Buffer.from('%PDF-\n<<>>stream\nBT (\\)\\n\\() Tj ET endstream'), /is damaged: /],
])('a file that gives no text: %s', async (_, file, answer) => {
  expect(await read(file)).toMatch(answer)
})

test('of a damaged file, what can be found is told as that', async () => {
  const filter = '/Filter/FlateDecode'
  const lost = Buffer.from(`%PDF-1.4\n<<${filter}>>stream\n`)
  const file = Buffer.concat([lost, deflateRawSync(HELLO), Buffer.from('\nendstream')])
  expect(await read(file)).toMatch(/13 chars extracted\n\[the file is damaged: .*\]\nHello \(world\)$/)
})

test('when the time is up, the pages that were read are there', () => {
  const heard = [{ streams: 9, skipped: 0 }, ...['one', null, 'three'].map((text) => ({ text, pages: 500 }))]
  expect(answerOf('a.pdf', heard, 'late', 8000).output.split('\n').slice(1)).toEqual([
    '[stopped after 20 s: 3 of 500 page(s) were read]',
    '[1 of 3 page(s) are damaged and could not be read]',
    'one',
    'three',
  ])
})

test('the scan takes literal texts, a line for each block', () => {
  expect(pdfTextFromContent(['BT [(Hel) -250 (lo)] TJ ET BT ( ) Tj ET BT (you) Tj ET BT (open'])).toBe(
    'Hello\nyou',
  )
  expect(pdfUnescape('\\101\\1018\\8\\(\\n')).toBe('AA88(\n')
})

/** Pieces of a line, each where the one before ends. */
function line(...texts: (string | number)[]) {
  let x = 50
  return texts.flatMap((str) => {
    if (typeof str === 'number') {
      x += str
      return []
    }
    const width = /^\p{M}$/u.test(str) ? 0 : str.length * 5
    x += width
    return [
      {
        str,
        dir: /\p{Script=Arabic}/u.test(str) ? 'rtl' : 'ltr',
        width,
        transform: [10, 0, 0, 10, x - width, 700],
      },
    ]
  })
}

test.each([
  // A browser draws letter by letter, from the left, in the forms that they take.
  [line('%', '12', 3, '(', 'ض', 'ﺎ', 'ﻳ', 'ﺮ', 'ﻟ', 'ا', ')', 3, 'ول', 'ﻷ', 'ا'), 'الأول (الرياض) 12%'],
  [line('word', 1, 's', 3, 'عربي', 3, 'end 😀 m²'), 'words عربي end 😀 m²'],
  [line('الآن', 3, 'https://example.com', 3, 'زر'), 'زر https://example.com الآن'],
  [line('ﺐ', 'ُ', 'ﺘ', 'ﻛ'), 'كتُب'],
])('a line in the order of reading (%#)', (pieces, text) => {
  expect(readingLines(pieces)).toEqual([text])
  expect(readingLines(pieces.toReversed())).toEqual([text])
})

test('what word processors turn round is turned back, on Arabic pages alone', () => {
  expect(mendArabic(['واألول )الرياض(', 'ال شيء', 'a) b'])).toEqual(['والأول (الرياض)', 'لا شيء', 'a) b'])
  expect(mendArabic(['ال API', 'سأل'])).toEqual(['ال API', 'سأل'])
  expect(mendArabic(['b) and (c'])).toEqual(['b) and (c'])
})
