/*
 * Drives the clients from `createClient` over real local connections. The first test spawns a
 * complete server as a child process; the others script single replies through `odd`, which fills
 * in an ordinary handshake for whatever the script leaves alone. What reached the scripted server
 * is then read back from `seen` or `sent`, so a test can judge both the client's result and the
 * requests behind it.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import type { ServerResponse } from 'node:http'
import { expect, onTestFinished, test } from 'vitest'
import type { MCPServerConfig } from '../../../../shared/mcp.ts'
import { everythingServer } from '../../../../test/support/mcpServer.ts'
import { type SeenRequest, webServer } from '../../../../test/support/webServer.ts'
import { createClient } from '../pool.ts'
import { expectProgress, progressText } from '../traffic.ts'

type Transport = 'http' | 'sse'

async function connect(server: Partial<MCPServerConfig>) {
  const client = createClient({ id: 'x', name: 'X', enabled: true, transport: 'http', ...server })
  // Registered before `start`, so a client whose handshake fails is closed too.
  onTestFinished(() => client.kill())
  await client.start()
  return client
}

async function startEverything(transport: Transport, port: number) {
  const [program = ''] = everythingServer().args ?? []
  const kind = transport === 'http' ? 'streamableHttp' : 'sse'
  const child = spawn(process.execPath, [program, kind], { env: { ...process.env, PORT: `${port}` } })
  onTestFinished(() => void child.kill('SIGKILL'))
  // It says that it listens, on either stream.
  await Promise.race([once(child.stderr, 'data'), once(child.stdout, 'data')])
  await untilOpen(port)
  return child
}

async function untilOpen(port: number): Promise<void> {
  // Any HTTP status ends the wait, even a 404, because `fetch` rejects only when no response
  // comes. The loop has no limit of its own.
  while (!(await fetch(`http://127.0.0.1:${port}/`).catch(() => null)))
    await new Promise((resolve) => setTimeout(resolve, 50))
}

/** A port that is free now. */
async function freePort(): Promise<number> {
  const { createServer } = await import('node:net')
  const server = createServer().listen(0, '127.0.0.1')
  await once(server, 'listening')
  const { port } = server.address() as { port: number }
  server.close()
  return port
}

test.each<[Transport, string]>([
  ['http', '/mcp'],
  ['sse', '/sse'],
])('a real server over %s', { timeout: 30_000 }, async (transport, path) => {
  // Chosen up front because the second server must come back at the same address: the client keeps
  // its URL.
  const port = await freePort()
  const child = await startEverything(transport, port)
  const client = await connect({ transport, url: `http://127.0.0.1:${port}${path}` })
  const echo = () => client.call('tools/call', { name: 'echo', arguments: { message: 'hi' } }, 5000)
  expect(await echo()).toMatchObject({ content: [{ text: 'Echo: hi' }] })

  expectProgress('p')
  await client.call(
    'tools/call',
    {
      name: 'trigger-long-running-operation',
      arguments: { duration: 0.1, steps: 3 },
      _meta: { progressToken: 'p' },
    },
    5000,
  )
  expect(progressText('p')).toBe('3/3')

  // Set before the kill, or the closing could be missed.
  const closed = new Promise((resolve) => {
    client.onClosed = resolve
  })
  child.kill('SIGKILL')
  // The port is free again only once the process has gone.
  await once(child, 'exit')
  if (transport === 'sse') return expect(await closed).toMatchObject({ message: /stream closed/ })
  // The new process knows nothing of the old session, so over http this echo succeeds only if the
  // client shakes hands again by itself.
  await startEverything(transport, port)
  expect(await echo()).toMatchObject({ content: [{ text: 'Echo: hi' }] })
})

type Message = { id?: unknown; method?: string; result?: unknown }
type Answer = (message: Message, response: ServerResponse, request: SeenRequest) => unknown

/** Shakes hands by itself unless `answer` returns true. */
async function odd(answer: Answer) {
  const server = await webServer((request, response) => {
    const message: Message = request.body ? JSON.parse(request.body) : {}
    // A script returns true when it has taken over a response that stays open. An ended response
    // needs no such sign.
    if (answer(message, response, request) === true || response.writableEnded) return
    if (message.method === 'initialize') say(response, message, {})
    else if (message.id === undefined || !message.method) response.writeHead(202).end()
  })
  const sent = () => server.seen.map(({ body }) => (body ? JSON.parse(body) : {}) as Message)
  return { ...server, sent }
}

const say = (response: ServerResponse, { id }: Message, result: unknown, headers = {}) =>
  response
    .writeHead(200, { 'content-type': 'application/json', ...headers })
    .end(JSON.stringify({ id, result }))

test('a forgotten session is opened anew once, for all calls that find it so', async () => {
  let session = 0
  const { url, sent } = await odd((message, response, { headers }) => {
    if (message.method === 'initialize') {
      session++
      say(response, message, {}, { 'mcp-session-id': `s${session}` })
    } else if (message.method === 'work') {
      // Both calls go out under s1 and get the 400, which the client treats as a 404 because the
      // text mentions a session. One handshake brings s2 and both are repeated: two `initialize`
      // with the one from `connect`, and four `work`.
      if (headers['mcp-session-id'] === 's2') say(response, message, 'done')
      else response.writeHead(400).end('No valid session ID provided')
    }
  })
  const client = await connect({ url })
  expect(await Promise.all([client.call('work', {}, 5000), client.call('work', {}, 5000)])).toEqual([
    'done',
    'done',
  ])
  expect(sent().filter(({ method }) => method === 'initialize')).toHaveLength(2)
  expect(sent().filter(({ method }) => method === 'work')).toHaveLength(4)
})

test('a server may ask before it answers, and leave the response open after it', async () => {
  let finish = () => {}
  const { url, sent } = await odd((message, response) => {
    // The answer to `work` is written only when the reply to the ping has arrived. A client that
    // read the response to its end first would wait until its timeout, as this stream is never
    // ended.
    if (message.id === 's-0') finish()
    if (message.method !== 'work') return
    response.writeHead(200, { 'content-type': 'text/event-stream' })
    response.write('data: {"id":"s-0","method":"ping"}\r\n\r\n')
    finish = () => response.write(`data: ${JSON.stringify({ id: message.id, result: 'done' })}\n\n`)
  })
  const client = await connect({ url })
  expect(await client.call('work', {}, 5000)).toBe('done')
  expect(sent()).toContainEqual({ jsonrpc: '2.0', id: 's-0', result: {} })
})

test('keys go to the address that they were entered for', async () => {
  const other = await webServer((_request, response) => response.end())
  const { url, seen } = await odd((_message, response, { url }) => {
    if (url === '/mcp') response.writeHead(307, { location: '/mcp/' }).end()
    else if (url === '/away') response.writeHead(307, { location: other.url }).end()
    else if (url === '/sse')
      response
        .writeHead(200, { 'content-type': 'text/event-stream' })
        .write(`event: endpoint\ndata: ${other.url}\n\n`)
    else return
    // Needed for `/sse`, whose stream is still open: `odd` would otherwise try to write a second
    // head to it.
    return true
  })
  // The upper-case name shows that a user's header replaces the client's own `accept` in any
  // letter case.
  const headers = { authorization: 'Bearer given', ACCEPT: 'application/json' }
  await connect({ url: `${url}/mcp`, headers })
  // The first request met the redirect; this is the one that followed it within the same origin,
  // keys included.
  expect(seen[1]).toMatchObject({
    url: '/mcp/',
    headers: { authorization: 'Bearer given', accept: 'application/json' },
  })
  await expect(connect({ url: `${url}/away`, headers })).rejects.toThrow(`redirected to ${other.url}`)
  await expect(connect({ url: `${url}/sse`, headers, transport: 'sse' })).rejects.toThrow(
    'at another address',
  )
  // Not even a request without keys may reach the other address.
  expect(other.seen).toEqual([])
})

test('a failure says what the server says, without the keys, and whether it is worth another try', async () => {
  const { url, sent } = await odd((message, response) => {
    if (message.method === 'busy') response.writeHead(503).end('key  given-key\nis tired')
    if (message.method === 'tools/call') response.writeHead(503).end()
    if (message.method === 'refuse')
      response.end(JSON.stringify({ id: message.id, error: { message: 'no such thing' } }))
    if (message.method === 'long')
      response.end(`{"id":${message.id},"result":"${'x'.repeat(17 * 1024 * 1024)}"}`)
  })
  const client = await connect({ url, headers: { 'x-key': 'given-key' } })
  // The double space and the line break are folded into single spaces, and the header's value is
  // blanked out.
  await expect(client.call('busy', {}, 5000)).rejects.toMatchObject({
    message:
      'MCP busy failed for "X" (http): HTTP 503 the server is temporarily unavailable — it will be retried — key [REDACTED] is tired',
    retryable: true,
  })
  // The same status as above, but `tools/call` must not be offered for another try.
  await expect(client.call('tools/call', {}, 5000)).rejects.toMatchObject({ status: 503, retryable: false })
  await expect(client.call('refuse', {}, 5000)).rejects.toThrow('no such thing')
  await expect(client.call('long', {}, 25_000)).rejects.toThrow('more than 16 MB')
  await expect(client.call('silent', {}, 20)).rejects.toThrow('timed out after 20ms')
  // The notice is posted without anyone waiting for it, so it may arrive after the call has
  // failed.
  await expect
    .poll(() => sent().at(-1))
    .toMatchObject({
      method: 'notifications/cancelled',
      params: { reason: 'timed out after 20ms' },
    })
})

test('an event stream goes on where it has stopped', async () => {
  const { url, seen } = await odd((_message, response, { method }) => {
    // POSTs fall through to `odd`, so the handshake is answered in the response to the POST and
    // not on the stream.
    if (method === 'POST') return
    response.writeHead(200, { 'content-type': 'text/event-stream' })
    response.write('id: 42\nretry: 500\nevent: endpoint\ndata: /messages?a=1\n\n')
    return true
  })
  const server = { id: 'resumed', transport: 'sse', url: `${url}/sse` } as const
  await connect(server)
  // A second client for the same server, while the first is still connected: its GET has to carry
  // the 42 that the first one was given.
  await connect(server)
  // The relative endpoint is resolved against the stream's URL, with its query kept.
  expect(seen.find(({ method }) => method === 'POST')?.url).toBe('/messages?a=1')
  expect(
    seen.filter(({ method }) => method === 'GET').map(({ headers }) => headers['last-event-id']),
  ).toEqual([undefined, '42'])
})
