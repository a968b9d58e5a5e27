import { expect, test } from 'vitest'
import { pdfLinesFromMarkdown } from '../markdown/pdfLines.ts'
import { renderMiniPdf } from './latin.ts'

const made = (markdown: string, title = '') =>
  renderMiniPdf(title, pdfLinesFromMarkdown(markdown)).toString('latin1')

test('every object stands where the table at the end says, and every stream is as long as it says', () => {
  const file = made(`${'A line of (text) \\ é\n'.repeat(120)}`, 'Offer')
  const [, table = ''] = /xref\n0 \d+\n0{10} 65535 f \n((?:\d{10} 00000 n \n)+)trailer/.exec(file) ?? []
  const places = [...table.matchAll(/\d{10}/g)].map(([place]) => Number(place))
  expect(places).toHaveLength(5 + 2 * 4)
  for (const [index, place] of places.entries())
    expect(file.slice(place).startsWith(`${index + 1} 0 obj\n`)).toBe(true)
  expect(file.slice(Number(/startxref\n(\d+)/.exec(file)?.[1])).startsWith('xref\n')).toBe(true)
  for (const [, length, content] of file.matchAll(/Length (\d+) >>\nstream\n(.*?)\nendstream/gs))
    expect(content).toHaveLength(Number(length))
})

test.each([
  ['Hello', 'BT /F1 10.5 Tf 56.00 783.89 Td (Hello) Tj ET'],
  ['# Top', 'BT /F2 18 Tf 56.00 773.89 Td (Top) Tj ET'],
  ['  - a **b**', 'BT /F1 10.5 Tf 70.00 784.89 Td (- a b) Tj ET'],
  ['3) third', 'BT /F1 10.5 Tf 56.00 784.89 Td (3. third) Tj ET'],
  ['| a | b |', 'BT /F3 8.5 Tf 56.00 785.89 Td (a | b) Tj ET'],
  ['```\n  x(y)', 'BT /F3 8.5 Tf 66.00 785.89 Td (x\\(y\\)) Tj ET'],
  ['“it’s” — 漢', 'BT /F1 10.5 Tf 56.00 783.89 Td ("it\'s" -- ?) Tj ET'],
])('%j', (markdown, line) => expect(made(markdown)).toContain(line))

test('a line of code ends before the edge of the page', () => {
  const widths = [...made(`\`\`\`\n${'i'.repeat(300)}`).matchAll(/\((i+)\) Tj/g)].map(
    ([, text = '']) => text.length * 0.6 * 8.5,
  )
  expect(widths.length).toBeGreaterThan(3)
  expect(Math.max(...widths)).toBeLessThanOrEqual(595.28 - 2 * 56 - 10)
})
