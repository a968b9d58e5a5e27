import { isRecord } from '../../../shared/base/isRecord.ts'

/** Pictures and files come as Base64, of which no model reads anything. */
const MAX_ENCODED = 8000

/** The parts of a server's answer as one text. */
export const contentText = (parts: readonly unknown[]): string =>
  parts.map(partText).filter(Boolean).join('\n')

function partText(part: unknown): string {
  if (typeof part === 'string') return part
  if (!isRecord(part)) return JSON.stringify(part)
  if (part.type === 'text') return String(part.text ?? '')
  const type = typeof part.type === 'string' && part.type ? `[${part.type}] ` : ''
  return type + JSON.stringify(part, withoutEncoded)
}

const withoutEncoded = (name: string, value: unknown): unknown =>
  (name === 'data' || name === 'blob') && typeof value === 'string' && value.length > MAX_ENCODED
    ? `… (${value.length} characters left out)`
    : value
