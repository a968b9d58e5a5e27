import { distance } from 'fastest-levenshtein'

/** An old line as it was sent, and as the file has it. */
export interface LinePair {
  sent: string
  found: string
}

export const isFilled = (line: string | undefined): boolean => line !== undefined && line.trim() !== ''

/** Models write typographic quotation marks for plain ones and the other way round. */
export const plainQuotes = (text: string): string =>
  text.replace(/[“”‘’]/g, (quote) => ('“”'.includes(quote) ? '"' : "'"))

/** Runs of blanks count as one, at the ends as none, and every quotation mark as the plain one. */
export const comparable = (line: string): string => plainQuotes(line.replace(/\s+/g, ' ').trim())

/** From 0 to 1, by the characters that would have to change. What can't reach `least` counts as 0. */
export function similarity(a: string, b: string, least = 0): number {
  const longer = Math.max(a.length, b.length)
  if (longer === 0 || Math.min(a.length, b.length) < least * longer) return 0
  const score = 1 - distance(a, b) / longer
  return score < least ? 0 : score
}
