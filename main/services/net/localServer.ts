import { createServer, type RequestListener } from 'node:http'
import type { AddressInfo } from 'node:net'

export interface LocalServer {
  port: number
  /** Settles when the port is free again. Streams that are still open are cut off. */
  close(): Promise<void>
}

/** Answers at this address until it is closed. Fails when the port is taken. */
export function openServer(
  handler: RequestListener,
  { host, port }: { host: string; port: number },
): Promise<LocalServer> {
  const server = createServer(handler)
  return new Promise((resolve, reject) => {
    server.once('error', reject)
    server.listen(port, host, () => {
      server.off('error', reject)
      resolve({
        port: (server.address() as AddressInfo).port,
        close: () =>
          new Promise((closed) => {
            server.close(() => closed())
            // A client that keeps its connection would keep the server open for ever.
            server.closeAllConnections()
          }),
      })
    })
  })
}
