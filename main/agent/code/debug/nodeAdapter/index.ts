/**
 * A debug adapter for JavaScript programs, as a program of its own: `debugAdapter.js <port> <host>`. It takes one
 * connection, debugs one program, and ends with either.
 */
import { createServer, type Socket } from 'node:net'
import type { DebugProtocol } from '@vscode/debugprotocol'
import { messageOf } from '../../../../../shared/base/messageOf.ts'
import { FrameReader, frame } from '../../../rpc/framing.ts'
import { debuggedProgram } from './program.ts'

const LONELY_MS = 30_000

const [port, host] = process.argv.slice(2)
let isTaken = false

const server = createServer((socket) => {
  socket.on('error', () => {})
  socket.once('data', (first) => {
    // A page in a browser can send a request to every port of this machine.
    if (isTaken || !first.subarray(0, 15).equals(Buffer.from('Content-Length:'))) socket.destroy()
    else {
      isTaken = true
      server.close()
      serve(socket, first)
    }
  })
})
server.listen(Number(port), host)
setTimeout(() => isTaken || process.exit(1), LONELY_MS).unref()

function serve(socket: Socket, first: Buffer): void {
  const reader = new FrameReader()
  let seq = 0
  function send(message: object): void {
    seq += 1
    socket.write(frame({ seq, ...message }))
  }
  const program = debuggedProgram({
    event: (event, body) => send({ type: 'event', event, body }),
    ended(exitCode) {
      process.exitCode = exitCode
      send({ type: 'event', event: 'terminated' })
      socket.end()
    },
  })

  async function answer({ seq: request_seq, command, arguments: args = {} }: DebugProtocol.Request) {
    const response = { type: 'response', request_seq, command }
    try {
      const request = Object.hasOwn(program, command) ? program[command] : undefined
      if (!request) throw new Error('there is no such request')
      send({ ...response, success: true, body: await request(args as never) })
    } catch (error) {
      send({ ...response, success: false, message: messageOf(error) })
    }
  }
  function read(chunk: Buffer): void {
    for (const message of reader.read(chunk)) void answer(message as DebugProtocol.Request)
  }
  socket.on('data', read)
  socket.on('close', () => process.exit())
  read(first)
}
