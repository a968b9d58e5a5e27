import type { ServerResponse } from 'node:http'

const BEAT_MS = 15_000
const PATIENCE_MS = 30_000
const MAX_WAITING = 8 * 1024 * 1024

/** Those who follow something live. One that has stopped reading must not fill the memory with what it misses. */
export interface StreamClients {
  add(response: ServerResponse): void
  /** The same text to all of them. */
  write(frame: string): void
  /** Says the last words, if there are any, and lets everybody go. */
  end(frame?: string): void
}

/** @param beat what they get every 15 seconds, so that nobody between takes the silence for the end */
export function openStreamClients(
  beat = ': ping\n\n',
  now: () => number = () => performance.now(),
): StreamClients {
  /** Each with the time at which it last had taken all that was sent. */
  const clients = new Map<ServerResponse, number>()
  let heartbeat: NodeJS.Timeout | undefined

  function leave(response: ServerResponse): void {
    clients.delete(response)
    if (clients.size > 0) return
    clearInterval(heartbeat)
    heartbeat = undefined
  }
  function write(frame: string): void {
    for (const [response, since] of [...clients]) {
      if (response.writableLength === 0) clients.set(response, now())
      else if (response.writableLength > MAX_WAITING && now() - since > PATIENCE_MS) {
        response.destroy()
        leave(response)
        continue
      }
      response.write(frame)
    }
  }

  return {
    add(response) {
      clients.set(response, now())
      // It may also have gone between two words, which is no fault of ours.
      response.on('error', () => leave(response))
      response.on('close', () => leave(response))
      heartbeat ??= setInterval(() => write(beat), BEAT_MS).unref()
    },
    write,
    end(frame = '') {
      for (const response of [...clients.keys()]) {
        leave(response)
        // Nobody looks after it from now on, and what it does not read would wait here for ever.
        response.setTimeout(PATIENCE_MS, () => response.destroy())
        response.end(frame)
      }
    },
  }
}
