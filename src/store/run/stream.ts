/** What is streamed between two display frames. */
export interface Streamed {
  text: string
  thinking: string
}
type Pour = (streamed: Streamed) => void

/** A hidden window draws no frames, but its conversation goes on. */
const HIDDEN_MS = 32
/** One that is seen waits for its frame, however late that is, unless it is hidden meanwhile. */
const SEEN_MS = 250

let buffer: Streamed = { text: '', thinking: '' }
let pending: { pour: Pour; frame: number | undefined; timer: ReturnType<typeof setTimeout> } | null = null

/** Keeps the delta until the next frame, and then pours all that has come by then into the conversation at once. */
export function bufferStream({ text = '', thinking = '' }: Partial<Streamed>, pour: Pour): void {
  if (!text && !thinking) return
  buffer = { text: buffer.text + text, thinking: buffer.thinking + thinking }
  pending ??= {
    pour,
    frame: globalThis.requestAnimationFrame?.(flushStream),
    timer: setTimeout(flushStream, document.hidden ? HIDDEN_MS : SEEN_MS),
  }
}

/** Pours out at once. To be called before anything else changes the conversation or takes its place. */
export function flushStream(): void {
  if (!pending) return
  const { pour, frame, timer } = pending
  const streamed = buffer
  if (frame !== undefined) cancelAnimationFrame(frame)
  clearTimeout(timer)
  pending = null
  buffer = { text: '', thinking: '' }
  pour(streamed)
}
