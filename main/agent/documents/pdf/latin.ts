import type { PdfLineSpec } from '../markdown/pdfLines.ts'

/*
 * A PDF of plain text with nothing but the fonts that every viewer has. They know the letters of western Europe alone.
 */

const PAGE_W = 595.28
const PAGE_H = 841.89
const MARGIN = 56
const TOP = PAGE_H - MARGIN
const WIDTH = PAGE_W - 2 * MARGIN

/** An A4 page or more. The text is cut at blanks; whatever the fonts lack prints as a question mark. */
export function renderMiniPdf(title: string, lines: readonly PdfLineSpec[]): Buffer {
  const pages: string[][] = [[]]
  const write = (font: string, size: number, x: string, y: number, text: string) =>
    pages.at(-1)?.push(`BT ${font} ${size} Tf ${x} ${y.toFixed(2)} Td (${escapePdf(text)}) Tj ET`)

  let y = TOP
  if (title.trim()) {
    y -= 6
    for (const line of wrapText(title, 18, true, WIDTH)) {
      write('/F2', 18, '56', y, line)
      y -= 24
    }
    y -= 6
  }
  for (const { text, size, bold, gapBefore, mono = false, indent = 0 } of lines) {
    y -= gapBefore
    for (const line of wrapText(text, size, bold, WIDTH - indent, mono)) {
      if (y < MARGIN + size * 1.6) {
        pages.push([])
        y = TOP
      }
      write(mono ? '/F3' : bold ? '/F2' : '/F1', size, (MARGIN + indent).toFixed(2), y, line)
      y -= size * 1.55
    }
  }
  return assemble(pages.map((page) => page.join('\n')))
}

/** The file around the pages: numbered objects, then the place where each begins. */
function assemble(pages: string[]): Buffer {
  const font = (name: string) =>
    `<< /Type /Font /Subtype /Type1 /BaseFont /${name} /Encoding /WinAnsiEncoding >>`
  const kids = pages.map((_, index) => `${6 + 2 * index} 0 R`).join(' ')
  const objects = [
    '<< /Type /Catalog /Pages 2 0 R >>',
    `<< /Type /Pages /Kids [${kids}] /Count ${pages.length} >>`,
    font('Helvetica'),
    font('Helvetica-Bold'),
    font('Courier'),
    ...pages.flatMap((content, index) => [
      `<< /Type /Page /Parent 2 0 R /MediaBox [0 0 ${PAGE_W} ${PAGE_H}] /Resources << /Font << /F1 3 0 R /F2 4 0 R /F3 5 0 R >> >> /Contents ${7 + 2 * index} 0 R >>`,
      `<< /Length ${content.length} >>\nstream\n${content}\nendstream`,
    ]),
  ]

  // One byte a character, so that lengths and places in the text are those in the file.
  const parts = ['%PDF-1.4\n%\xE2\xE3\xCF\xD3\n']
  const places: number[] = []
  let length = parts[0]?.length ?? 0
  for (const [index, object] of objects.entries()) {
    const part = `${index + 1} 0 obj\n${object}\nendobj\n`
    places.push(length)
    parts.push(part)
    length += part.length
  }
  const size = objects.length + 1
  const entries = places.map((place) => `${String(place).padStart(10, '0')} 00000 n \n`).join('')
  parts.push(
    `xref\n0 ${size}\n0000000000 65535 f \n${entries}`,
    `trailer\n<< /Size ${size} /Root 1 0 R >>\nstartxref\n${length}\n%%EOF\n`,
  )
  return Buffer.from(parts.join(''), 'latin1')
}

/** The text in lines of at most this width. A word that is wider is cut wherever the line ends. */
function wrapText(text: string, size: number, bold: boolean, max: number, mono = false): string[] {
  const widthOf = (part: string) =>
    [...part].reduce((sum, char) => sum + (mono ? 600 : charWidth(char, bold)), 0) * (size / 1000)
  const lines: string[] = []
  let current = ''
  const words = toWinAnsi(text.replaceAll('\t', '  ')).split(/\s+/).filter(Boolean)
  for (const word of words) {
    const longer = current ? `${current} ${word}` : word
    if (widthOf(longer) <= max) {
      current = longer
      continue
    }
    if (current) lines.push(current)
    current = ''
    if (widthOf(word) <= max) current = word
    else
      for (const char of word) {
        if (current && widthOf(current + char) > max) {
          lines.push(current)
          current = ''
        }
        current += char
      }
  }
  if (current || lines.length === 0) lines.push(current)
  return lines
}

/** In thousandths of the size. */
function charWidth(char: string, bold: boolean): number {
  if (char === ' ') return 278
  if ('mwMW@'.includes(char)) return bold ? 889 : 833
  if ('iljtfrI.,;:!\'"|()[]{}'.includes(char)) return bold ? 333 : 278
  if (/[A-Z]/.test(char)) return bold ? 722 : 667
  if (/[a-z]/.test(char)) return bold ? 611 : 556
  return 556
}

const SPELLED: Record<string, string> = {
  '\u2018': "'",
  '\u2019': "'",
  '\u201C': '"',
  '\u201D': '"',
  '\u2013': '-',
  '\u2014': '--',
  '\u2026': '...',
  '\u00A0': ' ',
  '\u2022': '-',
  '\u2192': '->',
  '\u00AB': '<<',
  '\u00BB': '>>',
}

const toWinAnsi = (text: string): string =>
  text.replace(/[^\0-\x9F\xA1-\xAA\xAC-\xBA\xBC-\xFF]/gu, (char) => SPELLED[char] ?? '?')

const escapePdf = (text: string): string => text.replace(/[\\()]/g, '\\$&')
