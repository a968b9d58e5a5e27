import { LETTER_TAGS, TAG_OR_COMMENT } from '../drawnTags.ts'

/** The words of a Markdown text, in one line. For places that show no more than that. */
export const plainText = (markdown: string): string =>
  markdown
    .split(/(`+.+?`+)/s)
    // Every second piece is code, where the other marks mean themselves.
    .map((piece, at) => (at % 2 === 1 ? piece.replace(/^`{3,}.*\n|^`+|`+$/g, '') : withoutMarks(piece)))
    .join('')
    .replace(/\s+/g, ' ')
    .trim()

const withoutMarks = (text: string): string =>
  text
    .replace(TAG_OR_COMMENT, (_tag, _slash, name = '') => (LETTER_TAGS.has(name.toLowerCase()) ? '' : ' '))
    .replace(/^\s*(?:#{1,6}|>|[-*+]|\d+[.)])\s+/gm, ' ')
    // A report puts a sentence of its own before an answer that begins with a heading.
    .replace(/(?<=[.!?] )#{1,6} /g, '')
    .replace(/!?\[([^\]]*)\]\([^)]*\)/g, '$1')
    .replace(/(\*\*|__|~~)(.+?)\1/gs, '$2')
    .replace(/(?<![\w*])([*_])(?=\S)(.+?)(?<=\S)\1(?![\w*])/gs, '$2')

/** At most so many letters, cut between two words where there are any. */
export function clipWords(text: string, length: number): string {
  if (text.length <= length) return text
  const cut = text.slice(0, length)
  const end = cut.lastIndexOf(' ')
  return `${end > length / 2 ? cut.slice(0, end) : cut}…`
}
