import arabic400 from '@fontsource/cairo/files/cairo-arabic-400-normal.woff?inline'
import arabic700 from '@fontsource/cairo/files/cairo-arabic-700-normal.woff?inline'
import latin400 from '@fontsource/cairo/files/cairo-latin-400-normal.woff?inline'
import latin700 from '@fontsource/cairo/files/cairo-latin-700-normal.woff?inline'
import latinExt400 from '@fontsource/cairo/files/cairo-latin-ext-400-normal.woff?inline'
import latinExt700 from '@fontsource/cairo/files/cairo-latin-ext-700-normal.woff?inline'
import type { Direction } from '../text.ts'

/** One file of the typeface, which holds one script. */
export interface Face {
  /** What the PDF library takes for it. */
  source: Uint8Array
  has(char: string): boolean
  /** The width of a text at size 1. */
  widthOf(text: string, direction: Direction): number
  /** The library asks the font itself for its letters, and knows no direction. */
  turn(direction: Direction): void
}

/** What we use of the library's font. */
interface Font {
  unitsPerEm: number
  hasGlyphForCodePoint(code: number): boolean
  layout(text: string, features: string[], script?: null, language?: null, direction?: Direction): Letters
}
interface Letters {
  glyphs: { id: number; advanceWidth: number; codePoints: number[] }[]
  positions: object[]
  advanceWidth: number
}

const FILES = {
  regular: [latin400, arabic400, latinExt400],
  bold: [latin700, arabic700, latinExt700],
}
export type Weight = keyof typeof FILES

/** Words come again and again. */
const MAX_REMEMBERED = 50_000

/** Opens a font when the first text needs it, and only then it becomes part of the document. */
export function typeface(open: (source: Uint8Array) => unknown) {
  const faces: Record<Weight, Face[]> = { regular: [], bold: [] }
  return function faceFor(char: string, weight: Weight): Face | null {
    const opened = faces[weight]
    for (const [index, file] of FILES[weight].entries()) {
      opened[index] ??= faceOf(Buffer.from(file.slice(file.indexOf(',') + 1), 'base64'), open)
      if (opened[index].has(char)) return opened[index]
    }
    return null
  }
}

function faceOf(source: Uint8Array, open: (source: Uint8Array) => unknown): Face {
  const font = open(source) as Font
  const shape = font.layout.bind(font)
  const known = new Map<string, Letters>()
  let current: Direction = 'ltr'

  function lettersOf(text: string, direction: Direction): Letters {
    const key = direction + text
    const before = known.get(key)
    if (before) return before
    const { glyphs, positions, advanceWidth } = shape(text, [], null, null, direction)
    const letters = {
      // The letters of a ligature stand like all others from left to right, or whoever copies the text gets them turned.
      glyphs: glyphs.map(({ id, advanceWidth, codePoints }) => ({
        id,
        advanceWidth,
        codePoints: direction === 'rtl' ? codePoints.toReversed() : codePoints,
      })),
      positions,
      advanceWidth,
    }
    if (known.size >= MAX_REMEMBERED) known.clear()
    known.set(key, letters)
    return letters
  }

  // The library scales what it gets in place. This typeface has the library's own scale, so that nothing changes.
  font.layout = (text) => lettersOf(text, current)
  return {
    source,
    has: (char) => font.hasGlyphForCodePoint(char.codePointAt(0) ?? 0),
    widthOf: (text, direction) => lettersOf(text, direction).advanceWidth / font.unitsPerEm,
    turn(direction) {
      current = direction
    },
  }
}
