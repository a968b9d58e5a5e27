/*
 * Turns Markdown and an optional title into the bytes of a Word file. The text is parsed into
 * blocks, withTitle settles what stands as the title on page 1, and the blocks are then drawn in
 * order as paragraphs and tables. One direction is reckoned for the whole document and handed
 * down; a paragraph may still choose its own, and its text is cut into runs where the direction
 * changes. Blocks refer to styles and lists by name, so those names must match the ones in STYLES
 * and numberingOf.
 */
import {
  AlignmentType,
  BorderStyle,
  Document,
  ExternalHyperlink,
  HeadingLevel,
  type IParagraphOptions,
  type IParagraphStyleOptions,
  type IStylesOptions,
  LevelFormat,
  LineRuleType,
  Packer,
  Paragraph,
  ShadingType,
  Table,
  TableCell,
  TableLayoutType,
  TableRow,
  TextRun,
  WidthType,
} from 'docx'
import { type Block, blocksFromMarkdown, type Span, spansOf } from '../markdown/blocks.ts'
import { withoutTitle } from '../markdown/title.ts'
import { type Direction, directionOf, documentDirection, xmlSafe } from '../text.ts'

export interface WordInput {
  /** In Markdown. */
  text: string
  /** Stands above the text and among the file's properties. Without one, a single top heading takes its place. */
  title: string
  isRtl: boolean
}

/* Lengths are in twentieths of a point, letters in half points. */
const PAGE = { width: 11_906, height: 16_838, margin: 1417 }
/**
 * 9072, or 6.3 inches: what the side margins leave, and what the columns of a table share.
 */
const TEXT_WIDTH = PAGE.width - 2 * PAGE.margin
const INDENT = 360

const INK = '1F2933'
const MUTED = '5B6673'
const LINE = 'C9D1D9'
const SHADE = 'F1F4F7'

const BODY_FONT = { ascii: 'Calibri', hAnsi: 'Calibri', eastAsia: 'Calibri', cs: 'Arial' }
const CODE_FONT = { ascii: 'Consolas', hAnsi: 'Consolas', eastAsia: 'Consolas', cs: 'Courier New' }

export async function makeWord({ text, title, isRtl }: WordInput): Promise<Uint8Array> {
  // A title of blanks alone is trimmed to nothing and so counts as none.
  const { heading, blocks } = withTitle(blocksFromMarkdown(xmlSafe(text)), xmlSafe(title).trim())
  const direction = documentDirection(`${heading}\n${text}`, isRtl)
  const file = new Document({
    title: heading || 'Document',
    creator: 'VAVEDI',
    styles: STYLES,
    numbering: { config: numberingOf(blocks) },
    sections: [
      {
        properties: {
          page: {
            size: { width: PAGE.width, height: PAGE.height },
            margin: { top: PAGE.margin, right: PAGE.margin, bottom: PAGE.margin, left: PAGE.margin },
          },
        },
        children: [
          ...(heading ? [paragraph(heading, direction, { heading: HeadingLevel.TITLE })] : []),
          ...blocks.flatMap((block) => drawn(block, direction)),
        ],
      },
    ],
  })
  return new Uint8Array(await Packer.toArrayBuffer(file))
}

/** The heading of page 1, which stands there once. When the text brings it along, all below it move up a level. */
function withTitle(blocks: Block[], title: string): { heading: string; blocks: Block[] } {
  const [first, ...rest] = blocks
  // An empty text has no first block and leaves here too, with its title and blocks as they came.
  if (first?.kind !== 'heading') return { heading: title, blocks }
  const isSame = withoutTitle(`# ${first.text}`, title) === ''
  // No second heading of level 1 may follow; only then is that level free for those below to move
  // into.
  const isOnly = first.level === 1 && !rest.some((block) => block.kind === 'heading' && block.level === 1)
  // With a title, the first heading goes only if it says the same; without one, only if it is the
  // single top heading. Otherwise the text keeps all its blocks.
  if (title ? !isSame : !isOnly) return { heading: title, blocks }
  // The title is already said, but its heading was not the single top one: the title Offer over "#
  // Offer" and "# Plan" drops the first and leaves Plan at level 1.
  if (!isOnly) return { heading: title, blocks: rest }
  // No level 1 is left in the rest, so the subtraction can't go below 1: a heading of level 2
  // becomes 1.
  const moved = rest.map((block) => (block.kind === 'heading' ? { ...block, level: block.level - 1 } : block))
  return { heading: title || plain(first.text), blocks: moved }
}

const plain = (text: string): string =>
  spansOf(text)
    .map((span) => span.text)
    .join('')
    .trim()

const HEADINGS = [
  HeadingLevel.HEADING_1,
  HeadingLevel.HEADING_2,
  HeadingLevel.HEADING_3,
  HeadingLevel.HEADING_4,
  HeadingLevel.HEADING_5,
  HeadingLevel.HEADING_6,
]

function drawn(block: Block, document: Direction): (Paragraph | Table)[] {
  switch (block.kind) {
    case 'heading':
      return [
        paragraph(block.text, document, { heading: HEADINGS[block.level - 1] ?? HeadingLevel.HEADING_6 }),
      ]
    case 'paragraph':
      return [paragraph(block.text, document)]
    case 'quote':
      return [paragraph(block.text, document, { style: 'Quote' })]
    case 'bullet':
      return [
        paragraph(block.text, document, {
          style: 'ListParagraph',
          numbering: { reference: 'bullets', level: block.depth },
        }),
      ]
    case 'number':
      // The reference is spelled as in numberingOf. All items of one list share it, and so they
      // count on across other blocks between them.
      return [
        paragraph(block.text, document, {
          style: 'ListParagraph',
          numbering: { reference: `list ${block.list}`, level: block.depth },
        }),
      ]
    case 'rule':
      return [
        new Paragraph({ border: { bottom: { style: BorderStyle.SINGLE, size: 6, color: LINE, space: 1 } } }),
      ]
    case 'code': {
      // All lines share one paragraph, so that ground and border form a single box. They skip
      // spansOf, and Markdown marks inside code stay as typed.
      const lines = block.lines.map((text, line) => new TextRun({ text, break: line > 0 ? 1 : 0 }))
      return [new Paragraph({ style: 'Code', children: lines })]
    }
    case 'table':
      // Two tables in a row would become one, and a text would stand close below.
      return [tableOf(block, document), new Paragraph({ style: 'AfterTable' })]
  }
}

/** Word starts a paragraph on its own side, and so it needs no alignment. */
function paragraph(text: string, document: Direction, options: IParagraphOptions = {}): Paragraph {
  const direction = directionOf(text, document)
  const children = spansOf(text).map((span) => {
    // A link that webAddress turns down keeps its words and loses only its target.
    const link = span.link && webAddress(span.link)
    const runs = runsOf(span, direction, link ? 'Hyperlink' : undefined)
    return link ? [new ExternalHyperlink({ link, children: runs })] : runs
  })
  return new Paragraph({ ...options, bidirectional: direction === 'rtl', children: children.flat() })
}

/** Word doesn't open a file with a broken address, and a path of this machine leads nowhere on another. */
function webAddress(target: string): string | undefined {
  // The scheme is tested first because URL.canParse alone would also take file: addresses and even
  // C:/a.txt, whose drive letter passes for a scheme.
  if (!/^(?:https?|mailto|tel):/i.test(target) || !URL.canParse(target)) return undefined
  return new URL(target).href
}

/**
 * A format that is off is left out, not set to false, so that bold or italics from the paragraph's
 * style still hold.
 */
const runsOf = ({ text, isBold, isItalic, isCode }: Span, direction: Direction, style?: string): TextRun[] =>
  stretches(text, direction).map(
    (stretch) =>
      new TextRun({
        text: stretch.text,
        rightToLeft: stretch.direction === 'rtl',
        ...(isBold && { bold: true }),
        ...(isItalic && { italics: true }),
        ...(isCode && { font: CODE_FONT }),
        ...(style && { style }),
      }),
  )

/** Words of the other direction, with whatever follows before the next word of the paragraph's own. */
const OTHER_WORDS = {
  ltr: /[\p{Script=Arabic}\p{Script=Hebrew}](?:\P{L}|[\p{Script=Arabic}\p{Script=Hebrew}])*/gu,
  rtl: /(?![\p{Script=Arabic}\p{Script=Hebrew}])\p{L}[^\p{Script=Arabic}\p{Script=Hebrew}]*/gu,
}
/**
 * Signs and blanks after the last letter, mark or number, which go back to the paragraph's own
 * direction.
 */
const BEHIND_WORDS = /(?<=[\p{L}\p{M}\p{N}])[^\p{L}\p{M}\p{N}]*$/u

/**
 * A text, cut where its direction changes: Word sets the signs and blanks of a run by the mark of that run, and would
 * turn the words of a name around.
 */
function stretches(text: string, direction: Direction): { text: string; direction: Direction }[] {
  const found: { text: string; direction: Direction }[] = []
  const other = direction === 'rtl' ? 'ltr' : 'rtl'
  let end = 0
  for (const match of text.matchAll(OTHER_WORDS[direction])) {
    // In a paragraph from the left, "Call أحمد علي now" matches the name and the blank behind it.
    // The blank is cut off here, and three stretches result: "Call ", the name and " now".
    const words = match[0].slice(0, match[0].search(BEHIND_WORDS))
    found.push({ text: text.slice(end, match.index), direction }, { text: words, direction: other })
    end = match.index + words.length
  }
  // The rest after the last match, or the whole text when nothing matched. A text that begins or
  // ends with other words leaves an empty stretch, which is dropped.
  return [...found, { text: text.slice(end), direction }].filter((stretch) => stretch.text !== '')
}

function tableOf({ head, rows }: Extract<Block, { kind: 'table' }>, document: Direction): Table {
  const widths = columnWidths([head, ...rows])
  // The head row comes again on each page that the table reaches, and no row is torn across two
  // pages.
  const row = (cells: string[], isHead: boolean) =>
    new TableRow({
      tableHeader: isHead,
      cantSplit: true,
      children: cells.map(
        (cell, column) =>
          new TableCell({
            width: { size: widths[column] ?? 0, type: WidthType.DXA },
            ...(isHead && { shading: { type: ShadingType.CLEAR, color: 'auto', fill: SHADE } }),
            children: [paragraph(cell, document, { style: isHead ? 'TableHead' : 'TableText' })],
          }),
      ),
    })
  const line = { style: BorderStyle.SINGLE, size: 4, color: LINE }
  // The order of the columns follows the document, while each cell still finds the side of its own
  // text.
  return new Table({
    visuallyRightToLeft: document === 'rtl',
    width: { size: TEXT_WIDTH, type: WidthType.DXA },
    columnWidths: widths,
    layout: TableLayoutType.FIXED,
    margins: { top: 60, bottom: 60, left: 110, right: 110 },
    borders: {
      top: line,
      bottom: line,
      left: line,
      right: line,
      insideHorizontal: line,
      insideVertical: line,
    },
    rows: [row(head, true), ...rows.map((cells) => row(cells, false))],
  })
}

/** Shares of the full width by the longest cell, so that neither a number nor a long text takes it all. */
function columnWidths(rows: string[][]): number[] {
  // The first row, the head, sets how many columns there are. Each share is the length of the
  // longest cell, held between 8 and 40, with Markdown marks counted in.
  const shares = (rows[0] ?? []).map((_, column) =>
    rows.reduce((most, cells) => Math.max(most, Math.min(cells[column]?.length ?? 0, 40)), 8),
  )
  const sum = shares.reduce((total, share) => total + share, 0)
  // Longest cells of 2 and 100 characters give shares of 8 and 40, hence widths of 1512 and 7560.
  // Rounding down keeps the sum within the text width.
  return shares.map((share) => Math.floor((share / sum) * TEXT_WIDTH))
}

/** Each numbered list counts by itself, from the number that its first item has in the text. */
function numberingOf(blocks: Block[]) {
  // Level 0 puts the mark at 360 and the text at 720; each deeper level moves both by another 360.
  const place = (level: number) => ({
    // Means the side where the line begins, in both directions.
    alignment: AlignmentType.LEFT,
    style: { paragraph: { indent: { start: INDENT * (level + 2), hanging: INDENT } } },
  })
  // Only the first item of a list is kept, for its number and depth. A list that begins with 3 at
  // depth 0 starts level 0 at 3 and the other levels at 1.
  const numbers = new Map<number, { start: number; depth: number }>()
  for (const block of blocks)
    if (block.kind === 'number' && !numbers.has(block.list)) numbers.set(block.list, block)
  return [
    {
      reference: 'bullets',
      levels: ['•', '◦', '▪'].map((text, level) => ({
        level,
        format: LevelFormat.BULLET,
        text,
        ...place(level),
      })),
    },
    ...[...numbers].map(([list, { start, depth }]) => ({
      reference: `list ${list}`,
      levels: [LevelFormat.DECIMAL, LevelFormat.DECIMAL, LevelFormat.DECIMAL].map((format, level) => ({
        level,
        format,
        text: `%${level + 1}.`,
        start: level === depth ? start : 1,
        ...place(level),
      })),
    })),
  ]
}

/**
 * heading(32, 360, 120) means letters of 16 points, with 18 points before and 6 after. keepNext
 * holds a heading on the page of what follows it.
 */
const heading = (size: number, before: number, after: number) => ({
  run: { size, bold: true, color: INK },
  paragraph: { spacing: { before, after, line: 264 }, keepNext: true, keepLines: true },
})

/**
 * The rest comes last, so that a style may replace basedOn, as TableHead does to build on
 * TableText.
 */
const style = (id: string, name: string, rest: Partial<IParagraphStyleOptions>): IParagraphStyleOptions => ({
  id,
  name,
  basedOn: 'Normal',
  quickFormat: true,
  ...rest,
})

/** A border in the colour of the ground. */
const PADDING = { style: BorderStyle.SINGLE, size: 4, color: SHADE, space: 6 }

const STYLES: IStylesOptions = {
  default: {
    document: {
      run: { font: BODY_FONT, size: 22, language: { value: 'en-US', bidirectional: 'ar-EG' } },
      paragraph: { spacing: { after: 120, line: 276, lineRule: LineRuleType.AUTO } },
    },
    title: heading(48, 0, 240),
    heading1: heading(32, 360, 120),
    heading2: heading(27, 300, 100),
    heading3: heading(24, 240, 80),
    heading4: heading(22, 200, 60),
    heading5: { ...heading(21, 180, 60), run: { size: 21, bold: true, color: MUTED } },
    heading6: { ...heading(20, 160, 60), run: { size: 20, bold: true, color: MUTED } },
    listParagraph: { basedOn: 'Normal', paragraph: { spacing: { after: 60 } } },
    hyperlink: { run: { color: '0B5CAD', underline: {} } },
  },
  paragraphStyles: [
    style('Quote', 'Quote', {
      run: { color: MUTED, italics: true },
      paragraph: { indent: { left: INDENT, right: INDENT }, spacing: { before: 120, after: 160 } },
    }),
    style('Code', 'Code', {
      run: { font: CODE_FONT, size: 19 },
      paragraph: {
        shading: { type: ShadingType.CLEAR, color: 'auto', fill: SHADE },
        border: { top: PADDING, bottom: PADDING, left: PADDING, right: PADDING },
        indent: { left: 140, right: 140 },
        spacing: { before: 160, after: 240, line: 252 },
      },
    }),
    style('TableText', 'Table Text', { paragraph: { spacing: { after: 0, line: 252 } } }),
    style('TableHead', 'Table Head', {
      basedOn: 'TableText',
      run: { bold: true },
      paragraph: { spacing: { after: 0, line: 252 }, keepNext: true },
    }),
    style('AfterTable', 'After Table', { run: { size: 12 }, paragraph: { spacing: { after: 0 } } }),
  ],
}
