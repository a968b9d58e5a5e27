/** Arguments come from a model: a number may arrive as a text, a text as a number, and any of them not at all. */

/** The value as a text; nothing gives the empty one. */
export function asString(value: unknown): string {
  return value === undefined || value === null ? '' : String(value)
}

/** The value as a finite number, else the fallback. An empty text counts as 0. */
export function asNumber(value: unknown, fallback: number): number {
  const readable = value === null || ['number', 'string', 'boolean'].includes(typeof value)
  const number = readable ? Number(value) : Number.NaN
  return Number.isFinite(number) ? number : fallback
}

/** The value as a whole number within these limits. */
export const asWholeNumber = (value: unknown, missing: number, min: number, max: number): number =>
  Math.min(max, Math.max(min, Math.floor(asNumber(value ?? undefined, missing))))

/** Names what arrived, for error texts that must not repeat the value itself. */
export function jsonTypeOf(value: unknown): string {
  if (Array.isArray(value)) return 'array'
  return value === null ? 'null' : typeof value
}
