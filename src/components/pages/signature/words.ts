import { oneLine } from '../../../../shared/base/text.ts'
import { shortTimeAgo } from '../../../lib/format/relativeTime.ts'

export interface Clipped {
  text: string
  clipped: boolean
}

/** A text in one line, with a mark where it was cut. Anything but a text is empty. */
export function clipText(value: unknown, limit: number): Clipped {
  const text = typeof value === 'string' ? oneLine(value) : ''
  if (text.length <= limit) return { text, clipped: false }
  return { text: `${text.slice(0, limit).trimEnd()}…`, clipped: true }
}

const MAX_WORDS = 40

/** The words of a text in any script, without those of one letter. */
export const tokenizeWords = (value: string): string[] =>
  value
    .toLowerCase()
    .split(/[^\p{L}\p{N}_-]+/u)
    .filter((word) => word.length > 1)
    .slice(0, MAX_WORDS)

/** How many of the first words, repeats included, are among the others. */
export const tokenOverlap = (words: readonly string[], others: readonly string[]): number =>
  words.filter((word) => others.includes(word)).length

export const splitDescriptionSentences = (text: string): string[] =>
  text
    .split(/(?<=[.!?])\s+/)
    .map((sentence) => sentence.trim())
    .filter(Boolean)

/** "5m" where there is little room; a date after a week. */
export const relativeAge = (time: number | undefined, language: string, now?: number): string =>
  time && Number.isFinite(time) ? shortTimeAgo(time, language, now).replace(/ ago$/, '') : '—'
