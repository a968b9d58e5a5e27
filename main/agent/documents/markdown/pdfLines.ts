/*
 * Turns Markdown into a flat list of lines with size, weight, gap and indent, for typesetting
 * without a browser. `pdfLinesFromMarkdown` carries one state from line to line, whether a code
 * fence is open, and hands lines outside code to `proseLine`, which tries one form after another
 * and ends with the paragraph. `text` can be printed as it is, while `block` tells a richer writer
 * what the line was. `simplePdfLines` is a separate way that knows no fences, tables or blocks.
 */
import { cellsOf } from './html.ts'
import { LINK } from './link.ts'

/** One line of a document that is typeset without a browser. Sizes and distances are points. */
export interface PdfLineSpec {
  text: string
  size: number
  bold: boolean
  gapBefore: number
  mono?: boolean
  indent?: number
  /** What the line is, for a writer that can draw more than letters. */
  block?: PdfBlock
}

export type PdfBlock =
  | { kind: 'heading'; level: number }
  | { kind: 'item'; marker: string; text: string }
  | { kind: 'row'; cells: string[] }
  | { kind: 'quote' | 'rule' | 'code' }

type Line = Omit<PdfLineSpec, 'bold'>
const plain = (line: Line): PdfLineSpec => ({ bold: false, ...line })

/** With everything that a report has. */
export function pdfLinesFromMarkdown(markdown: string): PdfLineSpec[] {
  const lines: PdfLineSpec[] = []
  let isCode = false
  for (const source of markdown.split(/\r?\n/)) {
    const line = source.replaceAll('\t', '  ')
    // The fence itself yields no line. One that is never closed makes code of all that follows.
    if (line.trimStart().startsWith('```')) isCode = !isCode
    else if (isCode)
      lines.push(
        plain({ text: line, size: 8.5, gapBefore: 0, mono: true, indent: 10, block: { kind: 'code' } }),
      )
    else lines.push(...proseLine(line))
  }
  // An empty text already yields one blank line. This is for input that yields none, such as a
  // lone fence or a lone table separator.
  return lines.length > 0 ? lines : [plain({ text: '', size: 10, gapBefore: 0 })]
}

function proseLine(line: string): PdfLineSpec[] {
  const text = line.trim()
  if (text === '') return [plain({ text, size: 10, gapBefore: 6 })]
  if (/^(?:-{3,}|_{3,}|\*{3,})$/.test(text))
    return [plain({ text: '', size: 10, gapBefore: 10, block: { kind: 'rule' } })]

  const [, signs, heading] = /^(#{1,6})\s+(.+)$/.exec(text) ?? []
  if (signs && heading) {
    const level = signs.length
    const block = { kind: 'heading', level } as const
    // From 18 points for one sign down to 8 for six.
    return [{ text: unmarked(heading), size: 20 - 2 * level, bold: true, gapBefore: 12, block }]
  }

  if (text.startsWith('>')) {
    const quote = unmarked(text.replace(/^>\s?/, ''))
    return [plain({ text: quote, size: 10, gapBefore: 2, indent: 16, block: { kind: 'quote' } })]
  }

  if (/^\|.*\|$/.test(text)) {
    const cells = cellsOf(text)
    // The separator yields no line. Rows are handled one by one, so none is marked as the head.
    if (cells.every((cell) => /^:?-{2,}:?$/.test(cell))) return []
    const block = { kind: 'row', cells: cells.map(unmarked) } as const
    return [plain({ text: cells.join('  |  '), size: 8.5, gapBefore: 0, mono: true, block })]
  }

  // Matched against the line with its leading blanks, which set the indent. They may be an empty
  // string, hence the comparison with undefined below.
  const [, blanks, sign, item] = /^(\s*)([-*+]|\d+[.)])\s+(.+)$/.exec(line.trimEnd()) ?? []
  if (blanks === undefined || !sign || !item)
    return [plain({ text: unmarked(text), size: 10.5, gapBefore: 2 })]
  // An ordered item keeps the number that was typed, "2)" as "2."; the other signs become a dot.
  const marker = /\d/.test(sign) ? sign.replace(')', '.') : '•'
  const words = unmarked(item)
  // Two blanks make a level of 14 points, up to three levels: five blanks give 28, eight give 42.
  // The caller has turned each tab into two blanks, so a tab is one level.
  const indent = 14 * Math.min(3, Math.floor(blanks.length / 2))
  const block = { kind: 'item', marker, text: words } as const
  return [plain({ text: `${marker} ${words}`, size: 10.5, gapBefore: 1, indent, block })]
}

/** Without the marks for bold, italics and code; of a link its label. */
const unmarked = (text: string): string =>
  text
    .replace(/\*\*([^*]+)\*\*/g, '$1')
    .replace(/(^|\W)\*([^*\s][^*]*)\*/g, '$1$2')
    .replace(/`([^`]+)`/g, '$1')
    .replace(LINK, '$1')

/** Headings, bullets and paragraphs alone, with all marks as they were typed. */
export const simplePdfLines = (markdown: string): PdfLineSpec[] =>
  markdown.split('\n').map((source) => {
    // Trimming also removes the carriage return that the split leaves, and the indent, so inner
    // items come out flat.
    const text = source.trim()
    if (text === '') return plain({ text, size: 10, gapBefore: 6 })
    const [, signs, heading] = /^(#{1,6})\s+(.+)$/.exec(text) ?? []
    // From 16 points for one sign down to 6 for six.
    if (signs && heading) return { text: heading, size: 18 - 2 * signs.length, bold: true, gapBefore: 10 }
    const [, item] = /^[-*+]\s+(.+)$/.exec(text) ?? []
    return item
      ? plain({ text: `• ${item}`, size: 10.5, gapBefore: 1 })
      : plain({ text, size: 10.5, gapBefore: 2 })
  })
