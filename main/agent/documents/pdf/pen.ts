import PDFDocument from 'pdfkit'
import { type Direction, directionOf } from '../text.ts'
import { type Face, typeface, type Weight } from './fonts.ts'
import { runsOf } from './runs.ts'

const PAGE_H = 841.89
const MARGIN = 56
const BOTTOM = PAGE_H - MARGIN
export const WIDTH = 595.28 - 2 * MARGIN
export const LEADING = 1.55
/** Between the marker of a list and its text. */
export const HANG = 16
/** In characters. Measuring the whole rest of a long word again for each of its lines would take minutes. */
const MORE_THAN_A_LINE = 500

const INK = '#1a1a1a'
const HAIRLINE = '#d8d2c4'

interface Written {
  text: string
  size: number
  weight?: Weight
  /** How the text reads, and where it stands unless `side` says otherwise. */
  direction: Direction
  side?: Direction
  indent?: number
  color?: string
  /** Draws what lies behind each line. */
  behind?(top: number, height: number): void
}

/** Writes down the pages. `y` is the distance of the next baseline from the top of the page. */
export class Pen {
  readonly missing = new Set<string>()
  y = MARGIN
  readonly #document
  readonly #faceFor: (char: string, weight: Weight) => Face | null
  readonly #chunks: Buffer[] = []
  readonly #widths = new Map<string, number>()

  constructor(
    readonly direction: Direction,
    title: string,
  ) {
    this.#document = new PDFDocument({
      size: 'A4',
      margin: 0,
      // Else the library looks for the measures of a font of its own on the disk.
      font: '',
      lang: direction === 'rtl' ? 'ar' : 'en',
      displayTitle: title !== '',
      info: title ? { Title: title } : {},
    })
    this.#document.on('data', (chunk: Buffer) => this.#chunks.push(chunk))
    this.#faceFor = typeface((source) => {
      this.#document.font(source as Buffer)
      return (this.#document as unknown as { _font: { font: unknown } })._font.font
    })
  }

  /** Begins a new page when this much doesn't fit any more. */
  need(height: number): boolean {
    if (this.y + height <= BOTTOM || this.y === MARGIN) return false
    this.#document.addPage()
    this.y = MARGIN
    return true
  }

  get room(): number {
    return BOTTOM - this.y
  }

  write({ text, size, weight = 'regular', direction, side = direction, indent = 0, ...look }: Written) {
    for (const line of this.wrap(text, size, weight, WIDTH - indent)) {
      this.need(size * 1.6)
      look.behind?.(this.y - size * 1.1, size * LEADING)
      this.draw(line, { size, weight, direction, side, from: indent, to: WIDTH - indent, color: look.color })
      this.y += size * LEADING
    }
  }

  /** The bullet or number of an item, on the side where its list begins. */
  mark(marker: string, size: number, indent: number): void {
    const { direction } = this
    const width = this.#widthOf(marker, 'regular') * size
    // Long numbers grow away from the text.
    const from = Math.min(indent, indent + HANG - 4 - width)
    this.draw(marker, { size, weight: 'regular', direction, side: direction, from, to: WIDTH - from })
  }

  /** One line at the height of the pen, between two distances from the margin: the left one, or from the right. */
  draw(
    line: string,
    at: {
      size: number
      weight: Weight
      direction: Direction
      side: Direction
      from: number
      to: number
      color?: string | undefined
    },
  ): void {
    const { size, weight } = at
    const runs = runsOf(line, at.direction, weight, this.#faceFor)
    const width = runs.reduce((sum, run) => sum + run.width, 0) * size
    const left = MARGIN + (at.side === 'rtl' ? at.to - width : at.from)
    this.#document.fillColor(at.color ?? INK)
    // In the order of reading, so that whoever copies the text gets it in that order.
    for (const { text, face, direction, x, width } of runs) {
      if (face) {
        face.turn(direction)
        this.#document.font(face.source as Buffer).fontSize(size)
        this.#document.text(text, left + x * size, this.y, {
          lineBreak: false,
          baseline: 'alphabetic',
          features: [],
        })
      } else this.#boxes([...text], left + x * size, (width * size) / [...text].length)
    }
  }

  #boxes(chars: string[], x: number, width: number): void {
    for (const [index, char] of chars.entries()) {
      this.missing.add(char)
      this.#document
        .lineWidth(0.6)
        .rect(x + index * width + 1, this.y - width * 1.2, width - 2, width * 1.2)
        .stroke(INK)
    }
  }

  fill(color: string, x: number, top: number, width: number, height: number): void {
    this.#document.rect(MARGIN + x, top, width, height).fill(color)
  }

  /** How a text reads that stands where the document begins its lines, as in a list or a table. */
  readingOf(text: string): { direction: Direction; side: Direction } {
    return { direction: directionOf(text, this.direction), side: this.direction }
  }

  frame(color: string, x: number, top: number, width: number, height: number): void {
    this.#document
      .lineWidth(0.75)
      .rect(MARGIN + x, top, width, height)
      .stroke(color)
  }

  rule(y: number): void {
    this.fill(HAIRLINE, 0, y, WIDTH, 1)
  }

  /** The text in lines that fit, cut at blanks; within a word only when the word alone is too wide. */
  wrap(text: string, size: number, weight: Weight, width: number): string[] {
    const max = width / size
    const blank = this.#widthOf(' ', weight)
    const lines: string[] = []
    let line = ''
    let used = 0
    for (const word of drawable(text).split(/\s+/).filter(Boolean)) {
      let rest = word
      let needed = this.#widthOf(word.slice(0, MORE_THAN_A_LINE), weight)
      if (line && used + blank + needed <= max) {
        line += ` ${word}`
        used += blank + needed
        continue
      }
      if (line) lines.push(line)
      while (needed > max && rest.length > 1) {
        const part = this.#beginning(rest, weight, max)
        lines.push(part)
        rest = rest.slice(part.length)
        needed = this.#widthOf(rest.slice(0, MORE_THAN_A_LINE), weight)
      }
      line = rest
      used = needed
    }
    return line || lines.length === 0 ? [...lines, line] : lines
  }

  /** As much of a word as fits, and at least one character. */
  #beginning(word: string, weight: Weight, max: number): string {
    let part = ''
    let used = 0
    for (const char of word) {
      used += this.#widthOf(char, weight)
      if (part && used > max) break
      part += char
    }
    return part
  }

  widest(text: string, size: number, weight: Weight): number {
    const words = drawable(text).trim()
    return this.#widthOf(words, weight) * size
  }

  #widthOf(text: string, weight: Weight): number {
    const key = weight + text
    let width = this.#widths.get(key)
    if (width === undefined) {
      width = runsOf(text, 'ltr', weight, this.#faceFor).reduce((sum, run) => sum + run.width, 0)
      this.#widths.set(key, width)
    }
    return width
  }

  async finish(): Promise<Uint8Array> {
    const ended = new Promise((resolve, reject) => {
      this.#document.on('end', resolve)
      this.#document.on('error', reject)
    })
    this.#document.end()
    await ended
    return Buffer.concat(this.#chunks)
  }
}

/** Signs that the typeface lacks and that can be written with others. */
const SPELLED: Record<string, string> = {
  '→': '->',
  '←': '<-',
  '⇒': '=>',
  '≥': '>=',
  '≤': '<=',
  '\u2010': '-',
  '\u2011': '-',
}

/** Without what nobody sees, such as the marks that join the parts of a picture letter. */
const drawable = (text: string): string =>
  text
    .replace(/[\p{Default_Ignorable_Code_Point}\p{Cc}]/gu, (char) => (/\s/.test(char) ? ' ' : ''))
    .replace(/[→←⇒≥≤\u2010\u2011]/g, (sign) => SPELLED[sign] ?? sign)
