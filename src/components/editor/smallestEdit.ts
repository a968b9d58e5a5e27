/** What must be done to one text so that it becomes another. */
export interface TextEdit {
  /** The first character that goes, and the first behind it that stays. */
  from: number
  to: number
  text: string
}

/** The texts without the beginning and the end that they share, so that a cursor elsewhere stays where it is. */
export function smallestEdit(before: string, after: string): TextEdit | null {
  if (before === after) return null
  const shorter = Math.min(before.length, after.length)
  let start = 0
  while (start < shorter && before[start] === after[start]) start += 1
  if (splitsLetter(before, start) || splitsLetter(after, start)) start -= 1

  let end = 0
  while (end < shorter - start && before.at(-1 - end) === after.at(-1 - end)) end += 1
  if (splitsLetter(before, before.length - end) || splitsLetter(after, after.length - end)) end -= 1
  return { from: start, to: before.length - end, text: after.slice(start, after.length - end) }
}

/** Letters such as "😀" consist of two characters, and many of them share the first. */
const splitsLetter = (text: string, at: number): boolean =>
  /^[\uD800-\uDBFF][\uDC00-\uDFFF]$/.test(text.slice(Math.max(0, at - 1), at + 1))
