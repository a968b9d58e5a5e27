const FENCE = /^\s*(`{3,}|~{3,})/
/** What gives a link or a note its target, from anywhere in the text. */
const DEFINITION = /^ {0,3}\[[^\]\n]+\]:/m

const COMMENT = /^ {0,3}<!--/
const FOLD = /^ {0,3}<details\b/i

/** From so many on, blocks are joined up to a size: a thousand small ones take longer than their text. */
const SMALL_ONES = 300
const JOINED = 1000

/**
 * Cuts Markdown where its parts don't depend on each other. While a reply grows, only its last part is drawn anew.
 * Lists stay whole, so that their numbers go on.
 */
export function markdownBlocks(text: string): string[] {
  if (DEFINITION.test(text)) return [text]
  const blocks: string[] = []
  let start = 0
  let fence = ''
  let folds = 0
  let isAfterBlank = false
  const lineEnd = (at: number) => text.indexOf('\n', at) + 1 || text.length
  for (let at = 0, next = 0; at < text.length; at = next) {
    next = lineEnd(at)
    const line = text.slice(at, next)
    if (isAfterBlank && !fence && !folds && /^(?![-*+\s]|\d+[.)])/.test(line)) {
      if (blocks.length < SMALL_ONES || at - start >= JOINED) {
        blocks.push(text.slice(start, at))
        start = at
      }
    }
    isAfterBlank = line.trim() === ''
    const mark = line.match(FENCE)?.[1] ?? ''
    if (!fence) fence = mark
    else if (mark.startsWith(fence) && line.trim() === mark) fence = ''
    if (fence) continue
    if (COMMENT.test(line)) next = lineEnd(Math.max(text.indexOf('-->', at), at))
    // Folds inside a fold are counted, however they are written.
    if (folds || FOLD.test(line))
      for (const [tag] of line.matchAll(/<\/?details\b/gi))
        folds = Math.max(0, folds + (tag[1] === '/' ? -1 : 1))
  }
  return [...blocks, text.slice(start)]
}
