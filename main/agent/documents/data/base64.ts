export interface Decoded {
  bytes: Uint8Array
  /** What a model reads of them when they go to no file. */
  shown: string
}

export const BASE64_OUTPUT_CAP = 24_000
const PREVIEW = 400

/** As the bytes of its letters. */
export const base64Of = (bytes: Uint8Array): Uint8Array =>
  Buffer.from(bufferOf(bytes).toString('base64'), 'latin1')

/** What a text in either alphabet stands for, with or without its padding. */
export function decodeBase64Text(text: string): Decoded | { error: string } {
  const input = text.replaceAll('-', '+').replaceAll('_', '/')
  const data = input.replace(/={1,2}$/, '')
  if (/[^A-Za-z0-9+/]/.test(data)) return { error: 'decode_base64: input contains non-base64 characters.' }
  const bytes = Buffer.from(data, 'base64')
  // The codec passes over what doesn't fit. Encoded again, the same text must come out.
  if (bytes.toString('base64').replace(/=+$/, '') !== data)
    return { error: 'decode_base64: malformed base64 (length/padding mismatch).' }
  return { bytes, shown: shown(bytes) }
}

function shown(bytes: Uint8Array): string {
  const text = plainText(bytes)
  if (text === null)
    return `Decoded ${bytes.length} bytes — binary content (not valid UTF-8). Re-run with dest:"<file>" to save the raw bytes.`
  if (text.length <= BASE64_OUTPUT_CAP) return text
  return `Decoded ${bytes.length} bytes of text (${text.length} chars — over the inline cap). First ${PREVIEW}: ${text.slice(0, PREVIEW)}`
}

/** Null for bytes that are no text. */
function plainText(bytes: Uint8Array): string | null {
  try {
    return new TextDecoder('utf-8', { fatal: true, ignoreBOM: true }).decode(bytes)
  } catch {
    return null
  }
}

const bufferOf = ({ buffer, byteOffset, length }: Uint8Array): Buffer =>
  Buffer.from(buffer, byteOffset, length)
