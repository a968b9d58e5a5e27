import type { IncomingMessage } from 'node:http'

/* Who is let in, before anybody looks at what they want. Every time is one of a clock that only goes forward. */

const WINDOW_MS = 60_000
const MAX_REQUESTS = 120
const MAX_FAILED = 10
const BLOCK_MS = 60_000
const MAX_CLIENTS = 256

/** What is remembered of those who came, for as long as the program runs. */
export interface GateState {
  requests: number[]
  /** By address, in the order in which they were first refused. */
  failures: Map<string, { times: number[]; blockedUntil: number }>
}

export const newGate = (): GateState => ({ requests: [], failures: new Map() })

const recent = (times: number[], now: number): number[] => times.filter((time) => now - time <= WINDOW_MS)

/** Counts a request. False when too many have come within a minute, from whomever. */
export function admitRequest(state: GateState, now: number): boolean {
  state.requests.push(now)
  if (state.requests.length > 2 * MAX_REQUESTS) state.requests = recent(state.requests, now)
  return recent(state.requests, now).length < MAX_REQUESTS
}

/** For how many seconds more this client is shut out; 0 for none. */
export function blockedFor(state: GateState, client: string, now: number): number {
  const left = (state.failures.get(client)?.blockedUntil ?? 0) - now
  return left > 0 ? Math.max(1, Math.ceil(left / 1000)) : 0
}

/** Notes a wrong token. Returns how long the answer waits, so that guessing is slow, and whether the client is now shut out. */
export function noteFailedAuth(
  state: GateState,
  client: string,
  now: number,
): { delayMs: number; failed: number; blocks: boolean } {
  const known = state.failures.get(client)
  if (!known && state.failures.size >= MAX_CLIENTS) {
    const [oldest] = state.failures.keys()
    if (oldest !== undefined) state.failures.delete(oldest)
  }
  const entry = known ?? { times: [], blockedUntil: 0 }
  state.failures.set(client, entry)
  entry.times = [...recent(entry.times, now), now]
  const failed = entry.times.length
  const blocks = failed >= MAX_FAILED && entry.blockedUntil <= now
  if (blocks) entry.blockedUntil = now + BLOCK_MS
  return { delayMs: failed >= 2 * MAX_FAILED ? 1500 : failed >= MAX_FAILED ? 750 : 0, failed, blocks }
}

/** Only under its own two names: a page elsewhere may call this machine by a name of its own. */
export const isAllowedHost = ({ headers }: IncomingMessage, port: number): boolean =>
  [`127.0.0.1:${port}`, `localhost:${port}`].includes(headers.host?.trim().toLowerCase() ?? '')

export const isLoopbackOrigin = (origin: string): boolean =>
  /^https?:\/\/(?:localhost|127\.0\.0\.1)(?::\d+)?$/i.test(origin)

/** Whether a page of another site has sent the request, which no user has asked for. */
export function isForeign({ headers, method }: IncomingMessage): boolean {
  if (String(headers['sec-fetch-site']).toLowerCase() === 'cross-site') return true
  return method !== 'GET' && headers.origin !== undefined && !isLoopbackOrigin(headers.origin)
}

export const clientOf = ({ socket }: IncomingMessage): string =>
  (socket.remoteAddress ?? 'unknown').replace(/^::ffff:/, '').slice(0, 64)
