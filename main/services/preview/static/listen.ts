import type { RequestListener } from 'node:http'
import { errorCode } from '../../files/errorCode.ts'
import { type LocalServer, openServer } from '../../net/localServer.ts'

const DEFAULT_PORT = 4173
const LAST_PORT = 65_535
const MORE_PORTS = 40

/** Answers on the preferred port, or on the first free one behind it. This machine alone can reach it. */
export async function listenOnPreferred(
  handler: RequestListener,
  preferred = DEFAULT_PORT,
): Promise<LocalServer> {
  const first =
    Number.isInteger(preferred) && preferred >= 1 && preferred <= LAST_PORT ? preferred : DEFAULT_PORT
  const last = Math.min(first + MORE_PORTS, LAST_PORT)
  for (let port = first; ; port++) {
    try {
      return await openServer(handler, { host: '127.0.0.1', port })
    } catch (error) {
      if (errorCode(error) !== 'EADDRINUSE' || port === last) throw error
    }
  }
}
