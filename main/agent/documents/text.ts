/** What every format asks about a text before it sets it. */

export type Direction = 'ltr' | 'rtl'

const RTL_LETTER = /[\p{Script=Arabic}\p{Script=Hebrew}]/u
const RTL_LETTERS = /(?:(?=\p{L})[\p{Script=Arabic}\p{Script=Hebrew}])+/gu
const LETTERS = /\p{L}+/gu
const FIRST_LETTER = /\p{L}/u
/** Its words are English in every language. */
const CODE = /^(```|~~~).*?^\1|`[^`\n]*`/gms

// biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is looked for
const FORBIDDEN = /[\0-\x08\x0B\x0C\x0E-\x1F\uFFFE\uFFFF]|\p{Surrogate}/gu

/** Without the characters that no XML file may hold: with one of them, the whole document doesn't open. */
export const xmlSafe = (text: string): string => text.replace(FORBIDDEN, '')

/** The direction of a block: that of its first letter. Digits and signs go with the document. */
export function directionOf(text: string, document: Direction): Direction {
  const [letter] = FIRST_LETTER.exec(text) ?? []
  if (letter === undefined) return document
  return RTL_LETTER.test(letter) ? 'rtl' : 'ltr'
}

/** A document runs from the right when a good part of its words does; one name in a report does not turn it round. */
export function documentDirection(text: string, isRtl = false): Direction {
  if (isRtl) return 'rtl'
  const prose = text.replace(CODE, ' ')
  const fromRight = lengthOf(prose.match(RTL_LETTERS))
  return fromRight > 0 && fromRight * 3 >= lengthOf(prose.match(LETTERS)) ? 'rtl' : 'ltr'
}

const lengthOf = (words: string[] | null): number => words?.reduce((sum, { length }) => sum + length, 0) ?? 0
