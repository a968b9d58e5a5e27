import { createHash, randomBytes } from 'node:crypto'
import { linkSync, renameSync, rmSync, statSync } from 'node:fs'
import { connect, createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

/** Several launches at once may be in each other's way. */
const TRIES = 10

/**
 * True for the first launch with this folder. A later one gets false, and the first hears of it. The socket of a
 * program that died is taken over.
 */
export async function singleInstance(folder: string, onSecond: () => void): Promise<boolean> {
  const address = socketPath(folder)
  for (let tries = 0; tries < TRIES; tries++) {
    // Whoever can listen is the first. To look before would let two launches find nobody.
    if (!(await isTaken(address, onSecond))) return true
    const found = identityOf(address)
    if (await knock(address)) return false
    // In the place of a dead socket a living one may stand by now.
    if (found !== null && found === identityOf(address) && (await isAlive(address))) return false
  }
  return true
}

/** Listens, unless a socket is in the way. Where there can be none at all, the program starts without. */
function isTaken(address: string, onSecond: () => void): Promise<boolean> {
  return new Promise((resolve) => {
    const server = createServer((visitor) => {
      visitor.on('error', () => {})
      visitor.end()
      onSecond()
    })
    server.on('error', (error: NodeJS.ErrnoException) => resolve(error.code === 'EADDRINUSE'))
    server.listen(address, () => resolve(false))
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

/** Tells the socket at an address from the next one there. Pipes of Windows vanish with their program. */
function identityOf(address: string): string | null {
  const found = process.platform !== 'win32' && statSync(address, { bigint: true, throwIfNoEntry: false })
  return found ? `${found.ino} ${found.ctimeNs}` : null
}

/** Moves a socket that has not answered out of the way, and looks at it once more. One that does answer goes back. */
async function isAlive(address: string): Promise<boolean> {
  const aside = `${address}.${randomBytes(3).toString('hex')}`
  try {
    renameSync(address, aside)
    const answers = await knock(aside)
    if (answers) linkSync(aside, address)
    return answers
  } catch {
    // Another launch was faster.
    return false
  } finally {
    rmSync(aside, { force: true })
  }
}

/** A socket's path may have a hundred bytes or so. */
function socketPath(folder: string): string {
  const name = `vavedi-${createHash('sha256').update(folder).digest('hex').slice(0, 16)}`
  if (process.platform === 'win32') return `\\\\.\\pipe\\${name}`
  const path = join(folder, 'instance.sock')
  return Buffer.byteLength(path) < 92 ? path : join(tmpdir(), name)
}
