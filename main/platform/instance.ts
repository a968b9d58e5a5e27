import { createHash } from 'node:crypto'
import { rmSync } from 'node:fs'
import { connect, createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

/**
 * True for the first launch with this folder. A later one gets false, and the first hears of it. The socket of a
 * program that died is taken over.
 */
export async function singleInstance(folder: string, onSecond: () => void): Promise<boolean> {
  const address = socketPath(folder)
  if (await knock(address)) return false
  if (process.platform !== 'win32') rmSync(address, { force: true })
  return new Promise((resolve) => {
    const server = createServer((visitor) => {
      visitor.on('error', () => {})
      visitor.end()
      onSecond()
    })
    // Another launch was faster by a hair.
    server.on('error', async () => resolve(!(await knock(address))))
    server.listen(address, () => resolve(true))
    server.unref()
  })
}

function knock(address: string): Promise<boolean> {
  return new Promise((resolve) => {
    const socket = connect(address)
    socket.on('connect', () => {
      socket.end()
      resolve(true)
    })
    socket.on('error', () => resolve(false))
  })
}

/** A socket's path may have a hundred bytes or so. */
function socketPath(folder: string): string {
  const name = `vavedi-${createHash('sha256').update(folder).digest('hex').slice(0, 16)}`
  if (process.platform === 'win32') return `\\\\.\\pipe\\${name}`
  const path = join(folder, 'instance.sock')
  return Buffer.byteLength(path) < 100 ? path : join(tmpdir(), name)
}
