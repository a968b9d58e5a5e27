/*
 * Runs the client against a real TCP socket whose other end the test plays. The helper connects
 * the two and collects the decoded messages that the client sends, while `say` frames the
 * adapter's side of the talk. The tests then check the numbering, the refusals and what a lost
 * connection sets off.
 */
import { once } from 'node:events'
import { type AddressInfo, createServer, type Socket } from 'node:net'
import { expect, onTestFinished, test, vi } from 'vitest'
import { FrameReader, frame } from '../../rpc/framing.ts'
import { DapClient } from './client.ts'

/** A client that is connected with an adapter, which we are. */
async function connected() {
  const server = createServer().listen(0, '127.0.0.1')
  await once(server, 'listening')
  const client = new DapClient()
  // Both are awaited together, so that the server already listens for `connection` when the client
  // dials; the event could otherwise pass unheard.
  const [[socket]] = await Promise.all([
    once(server, 'connection') as Promise<[Socket]>,
    client.connect((server.address() as AddressInfo).port),
  ])
  onTestFinished(() => {
    client.destroy()
    server.close()
  })
  const heard: unknown[] = []
  const reader = new FrameReader()
  socket.on('data', (chunk) => heard.push(...reader.read(chunk)))
  return { client, socket, heard, say: (message: object) => socket.write(frame(message)) }
}

// The evaluation takes number 1, the reply to the adapter's request 7 takes 2, and the next
// request 3. A refusal without a message falls back to "failed", and an answer without a body
// becomes an empty object.
test('requests and replies are counted together, and a refusal is told', async () => {
  const { client, heard, say } = await connected()
  const refused = client.request('evaluate', { expression: 'a' })
  say({ type: 'request', seq: 7, command: 'runInTerminal' })
  await vi.waitFor(() => expect(heard).toHaveLength(2))
  say({ type: 'response', request_seq: 1, success: false })
  await expect(refused).rejects.toThrow('DAP evaluate: failed')

  const bare = client.request('threads')
  await vi.waitFor(() => expect(heard).toHaveLength(3))
  say({ type: 'response', request_seq: 3, success: true })
  expect(await bare).toEqual({})
  expect(heard).toEqual([
    { seq: 1, type: 'request', command: 'evaluate', arguments: { expression: 'a' } },
    {
      seq: 2,
      type: 'response',
      request_seq: 7,
      command: 'runInTerminal',
      success: true,
      body: { processId: process.pid },
    },
    { seq: 3, type: 'request', command: 'threads', arguments: {} },
  ])
})

test('a lost connection fails what was asked, and every listener hears of it', async () => {
  const { client, socket } = await connected()
  const events: string[] = []
  for (const name of ['stopped', 'terminated'])
    client.on(name, ({ event }) => events.push(`${name}: ${event}`))
  const waiting = [client.request('next'), client.request('threads')]
  // Only the adapter's end is cut here, so the client has to learn of it from its own socket's
  // close.
  socket.destroy()
  for (const request of waiting) await expect(request).rejects.toThrow('DAP connection closed')
  expect(events).toEqual(['stopped: __disconnected', 'terminated: __disconnected'])
  await expect(client.request('next')).rejects.toThrow('DAP client not connected')
})
