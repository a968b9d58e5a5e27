import { oneLine } from '../../../shared/base/text.ts'

/* Members of a stored record. Another version may have written them, or a person by hand. */

/** In one line; empty for what is no text. */
export function textIn(value: unknown, limit: number): string {
  if (typeof value !== 'string') return ''
  // Stores of thousands of texts are read, and nearly all of them are in one line.
  const line = SPREAD.test(value) ? oneLine(value) : value
  return line.slice(0, limit).trim()
}

const SPREAD = /\s\s|[^\S ]/

export const listIn = (value: unknown): unknown[] => (Array.isArray(value) ? value : [])

/** The texts of a list, without the blank ones. */
export const textsIn = (value: unknown, limit: number): string[] =>
  listIn(value)
    .map((item) => textIn(item, limit))
    .filter(Boolean)

/** A whole number within its limits; the least for what is no number. */
export const wholeIn = (value: unknown, least: number, most = Number.MAX_SAFE_INTEGER): number =>
  Math.min(most, Math.max(least, Math.floor(Number(value)) || least))

export const timeIn = (value: unknown, otherwise: number): number =>
  typeof value === 'number' && Number.isFinite(value) && value >= 0 ? value : otherwise
