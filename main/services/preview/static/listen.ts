import type { Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { errorCode } from '../../files/errorCode.ts'

const DEFAULT_PORT = 4173
const LAST_PORT = 65_535
const MORE_PORTS = 40

/** Listens on the preferred port, or on the first free one behind it. This machine alone can reach it. */
export async function listenOnPreferred(server: Server, preferred = DEFAULT_PORT): Promise<number> {
  const first =
    Number.isInteger(preferred) && preferred >= 1 && preferred <= LAST_PORT ? preferred : DEFAULT_PORT
  const last = Math.min(first + MORE_PORTS, LAST_PORT)
  for (let port = first; ; port++) {
    try {
      await listen(server, port)
      return (server.address() as AddressInfo).port
    } catch (error) {
      if (errorCode(error) !== 'EADDRINUSE' || port === last) throw error
    }
  }
}

const listen = (server: Server, port: number): Promise<void> =>
  new Promise((resolve, reject) => {
    server.once('error', reject)
    server.listen(port, '127.0.0.1', () => {
      server.off('error', reject)
      resolve()
    })
  })
