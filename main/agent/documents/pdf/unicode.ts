/*
 * Turns prepared lines into the bytes of a PDF. One pen serves the whole document and holds both
 * the place on the page and the characters without a font, so the lines are drawn in order and the
 * pen is finished last. Neighbouring table rows are gathered and drawn as one table; other lines
 * are drawn one by one, each by its kind.
 */
import type { PdfLineSpec } from '../markdown/pdfLines.ts'
import { type Direction, directionOf } from '../text.ts'
import { HANG, LEADING, Pen, WIDTH } from './pen.ts'
import { drawTable } from './table.ts'

/* A PDF in Arabic and in every language of Latin letters, typeset without a browser. */

const QUIET = '#444444'
const QUOTE = '#a7c080'
const CODE = '#f6f4ec'

export interface UnicodePdf {
  bytes: Uint8Array
  /** The characters that no font has. In the document they are empty boxes. */
  missing: string[]
}

export async function renderUnicodePdf(
  title: string,
  lines: readonly PdfLineSpec[],
  direction: Direction,
  name = title,
): Promise<UnicodePdf> {
  const pen = new Pen(direction, name)
  if (title.trim()) {
    pen.write({ text: title, size: 18, weight: 'bold', direction: directionOf(title, direction) })
    pen.y += 6
  }
  for (let at = 0; at < lines.length; at++) {
    const line = lines[at]
    if (line?.block?.kind !== 'row') {
      if (line) drawLine(pen, line)
      continue
    }
    const rows: string[][] = []
    // This moves the outer index too: with rows at 3, 4 and 5 it stops at 6, and the step back to
    // 5 lets the outer loop go on with 6 instead of skipping it.
    for (let row = line.block; row?.kind === 'row'; row = lines[++at]?.block as typeof row)
      rows.push(row.cells)
    at--
    drawTable(pen, rows)
  }
  return { bytes: await pen.finish(), missing: [...pen.missing] }
}

function drawLine(pen: Pen, { text, size, bold, gapBefore, indent = 0, block }: PdfLineSpec): void {
  const { direction } = pen
  const line = { text, size, indent, direction: directionOf(text, direction) }
  pen.y += gapBefore
  // An empty line without a block leaves just its gap.
  if (text === '' && !block) return
  switch (block?.kind) {
    case 'heading':
      // Not at the foot of a page, away from its text.
      pen.need(size * LEADING + 40)
      pen.write({ ...line, weight: 'bold' })
      if (block.level === 1) pen.rule(pen.y - size * 1.05)
      break
    case 'item':
      pen.need(size * 1.6)
      pen.mark(block.marker, size, indent)
      pen.write({ ...line, text: block.text, ...pen.readingOf(block.text), indent: indent + HANG })
      break
    case 'quote':
      pen.write({
        ...line,
        side: direction,
        color: QUIET,
        // The bar follows the document's direction, not the quote's own: 4 to 6 from the left, or
        // the mirrored place at the right.
        behind: (top, height) => pen.fill(QUOTE, direction === 'rtl' ? WIDTH - 6 : 4, top, 2, height),
      })
      break
    case 'code': {
      // Each blank in front adds half the size to the indent: four at size 10 give 20.
      const blanks = text.length - text.trimStart().length
      pen.write({
        ...line,
        direction: 'ltr',
        indent: indent + (blanks * size) / 2,
        behind: (top, height) => pen.fill(CODE, 0, top, WIDTH, height),
      })
      break
    }
    case 'rule':
      pen.rule(pen.y)
      pen.y += size
      break
    default:
      pen.write({ ...line, weight: bold ? 'bold' : 'regular' })
  }
}
