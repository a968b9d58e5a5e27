import { createHash, timingSafeEqual } from 'node:crypto'
import type { IncomingMessage } from 'node:http'

/* What a server of ours asks of a request before it believes it. */

const MIN_PORT = 1024
const MAX_PORT = 65_535

/** The path and the query of a request, taken apart by hand: `URL` takes "//api" for the name of a host. */
export function addressOf({ url = '/' }: IncomingMessage): { path: string; query: URLSearchParams } {
  const at = url.indexOf('?')
  return at < 0
    ? { path: url, query: new URLSearchParams() }
    : { path: url.slice(0, at), query: new URLSearchParams(url.slice(at + 1)) }
}

/** Why a request is refused, in words for whoever has sent it. */
export class HttpError extends Error {
  override readonly name = 'HttpError'
  constructor(
    readonly status: number,
    message: string,
  ) {
    super(message)
  }
}

/** The body as text. Null when it is larger than the limit: the connection is cut then. */
export async function readBody(request: IncomingMessage, limit: number): Promise<string | null> {
  const chunks: Buffer[] = []
  let length = 0
  for await (const chunk of request as AsyncIterable<Buffer>) {
    length += chunk.length
    if (length > limit) {
      request.destroy()
      return null
    }
    chunks.push(chunk)
  }
  return Buffer.concat(chunks).toString('utf8')
}

/** The token of an "Authorization: Bearer" header; empty without one. */
export const bearerOf = ({ headers }: IncomingMessage): string =>
  /^Bearer\s+(\S+)\s*$/i.exec(headers.authorization ?? '')?.[1] ?? ''

/** Takes the same time however much of the token is right. An empty one fits nothing. */
export function sameToken(given: string, kept: string): boolean {
  const [one, other] = [given, kept].map((token) => createHash('sha256').update(token).digest())
  return kept !== '' && timingSafeEqual(one as Buffer, other as Buffer)
}

/** A port that programs of users may take. What is missing or no number gives the fallback. */
export function clampPort(value: unknown, fallback: number): number {
  const port = value === undefined || value === null ? Number.NaN : Math.floor(Number(value))
  return Number.isFinite(port) ? Math.min(MAX_PORT, Math.max(MIN_PORT, port)) : fallback
}
