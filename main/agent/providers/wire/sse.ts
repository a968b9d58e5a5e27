import { envInt } from '../../../services/env.ts'
import { beginningOf, notStreamedError } from '../errors.ts'
import { Shortcut } from './shortcut.ts'

/**
 * Hands over the text of every `data:` line of an event stream, in order. A provider that keeps the connection open
 * but sends nothing, not even a sign of life, for the idle time fails the read, and so does an answer that is no stream.
 */
export async function readSseLines(
  response: Response,
  onData: (payload: string) => void,
  onBytes?: () => void,
  shortcut = new Shortcut(),
): Promise<void> {
  if (!response.body) throw new Error('Provider returned an empty response body.')
  const reader = response.body.getReader()
  const cancel = () => void reader.cancel().catch(() => {})
  const idle = watchIdle(cancel)
  const decoder = new TextDecoder()
  let rest = ''
  let begun = false
  try {
    for (;;) {
      const { done, value } = await reader.read()
      if (done) break
      idle.renew()
      onBytes?.()
      const piece = decoder.decode(value, { stream: true })
      rest += piece
      if (!begun) {
        if (/^[\s\uFEFF]*[{[<]/.test(rest)) throw notStreamedError(await beginningOf(reader, rest))
        begun = rest.trim() !== ''
      }
      // A line may come in thousands of pieces, and is not looked through again with each of them.
      if (piece.includes('\n')) rest = deliverLines(rest, onData, shortcut)
    }
    // A body that was cancelled often ends like any other.
    if (idle.stall) throw idle.stall
    deliverLine(rest + decoder.decode(), onData)
  } catch (failure) {
    cancel()
    throw idle.stall ?? failure
  } finally {
    idle.stop()
  }
}

/** Delivers the complete lines and returns what is left over. */
function deliverLines(text: string, onData: (payload: string) => void, shortcut: Shortcut): string {
  let start = 0
  for (;;) {
    start = shortcut.follow(text, start)
    const end = text.indexOf('\n', start) + 1
    if (end === 0) return text.slice(start)
    shortcut.line = text.slice(start, end)
    start = end
    deliverLine(shortcut.line, onData)
  }
}

function deliverLine(line: string, onData: (payload: string) => void) {
  const trimmed = line.trim()
  if (trimmed.startsWith('data:')) onData(trimmed.slice(5).trim())
}

/** A timer that only runs out when it is not renewed. */
function watchIdle(onStall: () => void) {
  const idleMs = envInt('VAROVA_SSE_IDLE_MS', 75_000, 500)
  const timer = setTimeout(() => {
    // Failures are sorted by the first two words.
    watch.stall = new Error(
      `Stream stalled (no data for ${Math.round(idleMs / 1000)}s) — connection dropped by the provider/proxy.`,
    )
    onStall()
  }, idleMs)
  const watch: { stall?: Error; renew(): void; stop(): void } = {
    renew: () => void timer.refresh(),
    stop: () => clearTimeout(timer),
  }
  return watch
}
