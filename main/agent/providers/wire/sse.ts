import { envInt } from '../../../services/env.ts'

/**
 * Hands over the text of every `data:` line of an event stream, in order. A provider that keeps the connection open
 * but sends nothing, not even a sign of life, for the idle time fails the read.
 */
export async function readSseLines(
  response: Response,
  onData: (payload: string) => void,
  onBytes?: () => void,
): Promise<void> {
  if (!response.body) throw new Error('Provider returned an empty response body.')
  const reader = response.body.getReader()
  const cancel = () => void reader.cancel().catch(() => {})
  const idle = watchIdle(cancel)
  const decoder = new TextDecoder()
  let rest = ''
  try {
    for (;;) {
      const { done, value } = await reader.read()
      if (done) break
      idle.renew()
      onBytes?.()
      rest = deliverLines(rest + decoder.decode(value, { stream: true }), onData)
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
function deliverLines(text: string, onData: (payload: string) => void): string {
  let start = 0
  for (let end = text.indexOf('\n'); end >= 0; end = text.indexOf('\n', start)) {
    deliverLine(text.slice(start, end), onData)
    start = end + 1
  }
  return text.slice(start)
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
