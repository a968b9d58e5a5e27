const FENCE = /^\s*(`{3,}|~{3,})/
/** What gives a link or a note its target, from anywhere in the text. */
const DEFINITION = /^ {0,3}\[[^\]\n]+\]:/m

/**
 * Cuts Markdown where its parts don't depend on each other. While a reply grows, only its last part is drawn anew.
 * Lists stay whole, so that their numbers go on.
 */
export function markdownBlocks(text: string): string[] {
  if (DEFINITION.test(text)) return [text]
  const blocks: string[] = []
  let start = 0
  let fence = ''
  let isAfterBlank = false
  for (let at = 0, next = 0; at < text.length; at = next) {
    next = text.indexOf('\n', at) + 1 || text.length
    const line = text.slice(at, next)
    if (isAfterBlank && !fence && /^(?![-*+\s]|\d+[.)])/.test(line)) {
      blocks.push(text.slice(start, at))
      start = at
    }
    isAfterBlank = line.trim() === ''
    const mark = line.match(FENCE)?.[1] ?? ''
    if (!fence) fence = mark
    else if (mark.startsWith(fence) && line.trim() === mark) fence = ''
  }
  return [...blocks, text.slice(start)]
}
