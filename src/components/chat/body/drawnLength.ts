/** What a parser weighs against each other: brackets, stars, tags, cells, items of a list, lines below a heading. */
const MARK = /[[\]*_`~<>|]|^[ \t]*(?:(=+|-+)[ \t]*$|[-+]|\d+[.)])/gm
/** Whatever stands in code is only code. */
const CODE = /^[ \t>]*(`{3,}|~{3,}).*\n[\s\S]*?(?:^[ \t>]*\1.*$|(?![\s\S]))/gm
/** A table of five hundred lines. */
const MARKS = 3000
/** What a line below a heading weighs. */
const HEADING = 4
/** At each of these in an address, a parser looks ahead for whether it ends there. */
const ENDLESS = /(?:[!"')*,.:;<?_~\]]|&[a-zA-Z\d]{0,8}){500}/

/** How much of a block is drawn as Markdown. The work grows with the square of its marks, and would stop the window. */
export function drawnLength(block: string): number {
  if (block.length < MARKS) return block.length
  const text = block.replace(CODE, (code) => ' '.repeat(code.length))
  const most = text.match(ENDLESS)?.index ?? block.length
  let marks = 0
  for (const { index, 1: underline } of text.slice(0, most).matchAll(MARK)) {
    marks += underline ? HEADING : 1
    if (marks > MARKS) return block.lastIndexOf('\n', index) + 1 || index
  }
  return most
}
