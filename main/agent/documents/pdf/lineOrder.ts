import bidiFactory from 'bidi-js'
import type { TextItem } from 'pdfjs-dist/types/src/display/api.d.ts'

export type Piece = Pick<TextItem, 'str' | 'dir' | 'transform' | 'width'>

const bidi = bidiFactory()

/** Between words there is often no blank but a gap: this much of the letters' height. */
const GAP = 0.18
/** What stands higher or lower by more than this is on another line; less, and it is a raised figure or a vowel sign. */
const RISE = 0.5

const ALEF = 'ا'
/** Letters and figures of scripts that run from the right. */
const FROM_RIGHT = /[\u0590-\u08FF\uFB1D-\uFDFF\uFE70-\uFEFC]/
const MARKS = /^\p{M}+$/u
// biome-ignore lint/suspicious/noControlCharactersInRegex: glyphs without a letter have them
const NO_LETTER = /[\0-\x08\x0E-\x1F]/g

/**
 * The lines of a page in the order of reading. Most files place their letters from left to right, whatever the script,
 * and each piece stands for itself.
 */
export function readingLines(pieces: readonly Piece[]): string[] {
  const lines: Placed[][] = []
  for (const piece of pieces.map(placed)) {
    // The package marks gaps that it sees. We look for them ourselves, when the pieces are in order.
    if (piece.text.trim() === '' && piece.width < GAP * piece.size) continue
    const line = lines.at(-1)
    const first = line?.[0]
    if (line && first && Math.abs(piece.base - first.base) <= RISE * Math.max(piece.size, first.size))
      line.push(piece)
    else lines.push([piece])
  }
  const seen = lines.map(asDrawn)
  const page = wordsFromRight(seen.join(' '))
  return seen.map((line) => asRead(line, page > 0).trimEnd()).filter((line) => line !== '')
}

interface Placed {
  text: string
  /** Where it begins along its line, and where the line stands. Both hold for text that runs up a page too. */
  left: number
  base: number
  width: number
  /** Of its letters. */
  size: number
}

function placed({ str, dir, transform, width }: Piece): Placed {
  const [a = 1, b = 0, , , x = 0, y = 0] = transform as number[]
  const size = Math.hypot(a, b) || 1
  const text = str.replace(NO_LETTER, '')
  return {
    text: MARKS.test(text.trim()) ? text.trim() : asSeen(text, dir),
    left: (a * x + b * y) / size,
    base: (a * y - b * x) / size,
    width,
    size,
  }
}

/** A piece from left to right again: the package has turned round what it took for Arabic, but not its brackets. */
const asSeen = (text: string, dir: string): string =>
  FROM_RIGHT.test(text) ? reorder(text, dir === 'rtl' ? 'rtl' : 'ltr', { mirror: false }) : text

/** A line as the eye meets it from left to right. */
const asDrawn = (line: readonly Placed[]): string =>
  withMarks(line.toSorted((a, b) => a.left - b.left))
    .map((piece, at, all) => blankBefore(piece, all[at - 1]) + piece.text)
    .join('')

function asRead(line: string, isPageRtl: boolean): string {
  if (!FROM_RIGHT.test(line)) return plainLetters(line)
  const words = wordsFromRight(line)
  if (words < 0 || (words === 0 && !isPageRtl)) return plainLetters(reorder(line, 'ltr', { mirror: true }))
  // Signs beside a number follow the letter before it. Read from the left, the last number has none.
  return plainLetters(reorder(ALEF + line, 'rtl', { mirror: true }).slice(0, -1))
}

/** How many more words run from the right than from the left. An address is one word, however long. */
function wordsFromRight(text: string): number {
  const words = text.split(/\s+/).filter((word) => /\p{L}/u.test(word))
  return 2 * words.filter((word) => FROM_RIGHT.test(word)).length - words.length
}

/** Vowel signs are drawn by themselves, over or under their letter. */
function withMarks(line: readonly Placed[]): Placed[] {
  const letters = line.filter(({ text }) => !MARKS.test(text)).map((piece) => ({ ...piece }))
  for (const mark of line.filter(({ text }) => MARKS.test(text))) {
    const letter =
      letters.findLast(({ left, width }) => left <= mark.left && mark.left < left + width) ??
      letters.find(({ left }) => left > mark.left) ??
      letters.at(-1)
    if (!letter) continue
    letter.text = FROM_RIGHT.test(letter.text) ? mark.text + letter.text : letter.text + mark.text
  }
  return letters
}

function blankBefore(piece: Placed, before: Placed | undefined): string {
  if (!before || /\s$/.test(before.text) || /^\s/.test(piece.text)) return ''
  return piece.left - before.left - before.width > GAP * piece.size ? ' ' : ''
}

/** What stands in the order of reading comes out as it is seen, and the other way round. */
function reorder(text: string, direction: 'ltr' | 'rtl', { mirror }: { mirror: boolean }): string {
  const levels = bidi.getEmbeddingLevels(text, direction)
  const mirrored = mirror ? bidi.getMirroredCharactersMap(text, levels.levels) : new Map<number, string>()
  return (
    bidi
      .getReorderedIndices(text, levels)
      .map((at) => mirrored.get(at) ?? text.charAt(at))
      .join('')
      // The halves of an emoji have changed their places too.
      .replace(/([\uDC00-\uDFFF])([\uD800-\uDBFF])/g, '$2$1')
  )
}

/** Letters in place of the forms that they take in a word, and of several in one. */
const plainLetters = (text: string): string =>
  text.replace(/[\uFB00-\uFDFF\uFE70-\uFEFC]+/g, (forms) =>
    // A vowel sign without a letter is written on a blank.
    forms.normalize('NFKC').replace(/ (?=\p{M})/gu, ''),
  )
