/*
 * Listens on real sockets, one at a file path and one at an abstract name, and checks that
 * openSocket reaches both from a bus address and throws for a kind it doesn't know.
 */
import { once } from 'node:events'
import { createServer } from 'node:net'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { tempFolder } from '../../../test/support/tempFolder.ts'
import { openSocket } from './bus.ts'

test.runIf(process.platform === 'linux')(
  'a bus is reached by a path as well as by an abstract name',
  async () => {
    // The space makes the escaping in the addresses matter.
    const path = join(tempFolder(), 'the bus')
    for (const [place, address] of [
      [path, `unix:path=${path.replace(' ', '%20')},guid=1`],
      [`\0${path}`, `unknown:x=1;unix:abstract=${path.replace(' ', '%20')}`],
    ] as const) {
      const server = createServer((socket) => socket.destroy()).listen(place)
      await once(server, 'listening')
      const socket = openSocket(address)
      await once(socket, 'connect')
      socket.destroy()
      server.close()
    }
    expect(() => openSocket('unixexec:path=/bin/sh')).toThrow()
  },
)
