#!/usr/bin/env node
// Stands in for the browser: starts the real one and passes the program's pipe through, so that a test can speak to
// the same page over a socket. The program itself needs no back door for its tests.
import { spawn } from 'node:child_process'
import { rmSync } from 'node:fs'
import { createServer, Socket } from 'node:net'

const { TAP_SOCKET = '', TAP_BROWSER = '' } = process.env
/** Messages of a test are numbered from here, to know their answers. */
const FIRST = 1_000_000_000

const args = process.argv.slice(2)
// One without a window is none of the test's business.
if (args.includes('--no-startup-window')) {
  const hidden = spawn(TAP_BROWSER, args, { stdio: ['ignore', 'inherit', 'inherit', 3, 4] })
  process.exit(await new Promise((resolve) => hidden.on('exit', (code) => resolve(code ?? 1))))
}

const browser = spawn(TAP_BROWSER, args, {
  stdio: ['ignore', 'inherit', 'inherit', 'pipe', 'pipe'],
})
const [toBrowser, fromBrowser] = /** @type {any[]} */ (browser.stdio).slice(3)
const fromProgram = new Socket({ fd: 3 })
const toProgram = new Socket({ fd: 4 })

// Whole messages only: one of the test's would otherwise land inside a long one of the program's.
each(fromProgram, (text) => toBrowser.write(`${text}\0`))
fromProgram.on('close', () => toBrowser.destroy())
for (const stream of [toBrowser, toProgram, fromProgram]) stream.on('error', () => {})
browser.on('exit', (code) => process.exit(code ?? 1))
for (const signal of /** @type {const} */ (['SIGTERM', 'SIGINT']))
  process.on(signal, () => browser.kill(signal))

/** @type {Map<number, { id: number, socket: import('node:net').Socket }>} */
const asked = new Map()
let lastId = FIRST
let page = ''

each(fromBrowser, (text) => {
  page ||= /^{"method":"Target.attachedToTarget","params":{"sessionId":"(\w+)"/.exec(text)?.[1] ?? ''
  const id = Number(/^{"id":(\d+)/.exec(text)?.[1])
  const from = asked.get(id)
  asked.delete(id)
  if (from) from.socket.write(`${JSON.stringify({ ...JSON.parse(text), id: from.id, sessionId: 'page' })}\0`)
  else toProgram.write(`${text}\0`)
})

rmSync(TAP_SOCKET, { force: true })
createServer((socket) => {
  socket.on('error', () => {})
  each(socket, (text) => {
    const message = JSON.parse(text)
    const id = ++lastId
    asked.set(id, { id: message.id, socket })
    toBrowser.write(`${JSON.stringify({ ...message, id, sessionId: page })}\0`)
  })
}).listen(TAP_SOCKET)

/** @param {import('node:stream').Readable} stream @param {(text: string) => void} take */
function each(stream, take) {
  /** @type {Buffer[]} */
  let parts = []
  stream.on('data', (chunk) => {
    let start = 0
    for (let end = chunk.indexOf(0); end >= 0; end = chunk.indexOf(0, start)) {
      take(Buffer.concat([...parts, chunk.subarray(start, end)]).toString())
      parts = []
      start = end + 1
    }
    parts.push(chunk.subarray(start))
  })
}
