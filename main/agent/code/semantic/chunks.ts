const LINES = 40
const STEP = 34

export interface Chunk {
  /** Lines count from 1; both belong to it. */
  startLine: number
  endLine: number
  text: string
}

/** A text in windows that overlap, without those that are blank. */
export function chunkText(text: string): Chunk[] {
  const lines = text.replaceAll('\r\n', '\n').split('\n')
  const chunks: Chunk[] = []
  for (let start = 0; ; start += STEP) {
    const window = lines.slice(start, start + LINES)
    if (window.some((line) => line.trim() !== ''))
      chunks.push({ startLine: start + 1, endLine: start + window.length, text: window.join('\n') })
    if (start + LINES >= lines.length) return chunks
  }
}
