import { SECRET_SHAPES } from './secretShapes.ts'

export const REDACTED = '«redacted»'

/** A text for the log or the audit trail: without secrets, and how many places were replaced. */
export function redactText(value: unknown): { text: string; hits: number } {
  let hits = 0
  let text = textOf(value)
  for (const [shape] of SECRET_SHAPES) {
    text = text.replace(shape, () => {
      hits += 1
      return REDACTED
    })
  }
  return { text, hits }
}

/** Any value as text, also an object that has none of its own. */
export function textOf(value: unknown): string {
  try {
    return String(value ?? '')
  } catch {
    return Object.prototype.toString.call(value)
  }
}
