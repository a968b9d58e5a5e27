/*
 * Runs the stdio client against real child processes: one full server, and small scripted ones
 * that misbehave in a chosen way. A script sees each message and can write messages, answers or
 * raw text, and `seen` lets it report back what the client sent. Most checks therefore read the
 * client's own traffic out of the result of a later call. Request ids count up from 1, which
 * `initialize` takes, so the first call of a test has id 2 when the handshake needs one attempt.
 */
import { afterEach, expect, test, vi } from 'vitest'
import type { MCPServerConfig } from '../../../../shared/mcp.ts'
import { everythingServer, scriptedServer } from '../../../../test/support/mcpServer.ts'
import { McpStdioClient } from './stdio.ts'

const clients: McpStdioClient[] = []
async function connect(server: MCPServerConfig): Promise<McpStdioClient> {
  const client = new McpStdioClient(server)
  // Listed before `start`, so that a client whose start fails is still killed afterwards.
  clients.push(client)
  await client.start()
  return client
}
afterEach(async () => {
  vi.unstubAllEnvs()
  // `splice(0)` empties the list while handing it over, so no client is killed again after the
  // next test.
  await Promise.all(clients.splice(0).map((client) => client.kill()))
})

test('a real server is spoken to, and gets the keys that the user gave it and none of ours', async () => {
  // Set in the parent only; if the child inherited our whole environment, `get-env` would show it.
  vi.stubEnv('OPENAI_API_KEY', 'sk-ours')
  const client = await connect(everythingServer({ env: { TOKEN: 'given' } }))
  expect(client.sessionInfo).toMatchObject({
    protocolVersion: '2025-11-25',
    serverInfo: { name: /everything/ },
  })
  const answer = await client.call('tools/call', { name: 'get-env', arguments: {} }, 5000)
  const env = JSON.parse((answer as { content: { text: string }[] }).content[0]?.text ?? '')
  expect(env).toMatchObject({ TOKEN: 'given', PATH: process.env.PATH })
  expect(env).not.toHaveProperty('OPENAI_API_KEY')
})

test('messages are found however a server writes them', async () => {
  const client = await connect(
    scriptedServer(({ id, method }, { print }) => {
      const answer = JSON.stringify({ id, result: `${method} ✓` })
      if (method === 'cut') {
        const bytes = Buffer.from(`${answer}\r\n`)
        // The line ends with `✓` (three bytes), `"`, `}`, `\r` and `\n`: seven bytes. Holding back
        // six cuts inside the `✓`, so decoding each piece by itself would spoil the character.
        print(bytes.subarray(0, -6) as unknown as string)
        setTimeout(() => print(bytes.subarray(-6) as unknown as string), 20)
      }
      // Plain words and an empty line are passed over, and so is the `1` in the array; the answer
      // beside it counts.
      if (method === 'batch') print(`plain words\n\n[1, ${answer}]\n`)
      // The first line carries the right id, so if it were taken the call would return `dropped`.
      // The second has its message between other words and must be found.
      if (method === 'logged') print(`[tag] {"id":${id},"result":"dropped"}\ninfo: ${answer} done\n`)
    }),
  )
  for (const method of ['cut', 'batch', 'logged'])
    expect(await client.call(method, {}, 5000)).toBe(`${method} ✓`)
})

test('a server that asks is answered under its own id', async () => {
  const client = await connect(
    scriptedServer(({ id, method }, { say, answer, seen }) => {
      if (method === 'ask') {
        // Asks twice instead of answering, so `ask` stays open until the client has replied to
        // both.
        say({ id: 's-0', method: 'ping' })
        say({ id: 7, method: 'roots/list' })
      }
      // This is the client's reply to `roots/list`, the later of the two questions. The last two
      // messages seen are then both replies, and they go back as the result of `ask`.
      if (id === 7) {
        const asked = seen.find((message) => message.method === 'ask')
        say({ id: asked?.id, result: seen.slice(-2) })
      }
      if (method === 'later') answer('still there')
    }),
  )
  expect(await client.call('ask', {}, 5000)).toEqual([
    { jsonrpc: '2.0', id: 's-0', result: {} },
    {
      jsonrpc: '2.0',
      id: 7,
      error: { code: -32601, message: 'Method "roots/list" not supported by the Varova MCP client.' },
    },
  ])
  expect(await client.call('later', {}, 5000)).toBe('still there')
})

test('an older revision is agreed on, and any other refusal ends the handshake', async () => {
  const old = scriptedServer(({ id, method, params }, { say, answer, seen }) => {
    if (method === 'seen') answer(seen.length)
    // Lets only this revision through; attempts with another one get the error below, so the
    // handshake has to step down to it.
    if (params?.protocolVersion === '2024-11-05') return false
    if (method === 'initialize') say({ id, error: { message: 'Unsupported protocol version' } })
    return true
  })
  const client = await connect(old)
  expect(client.sessionInfo?.protocolVersion).toBe('2024-11-05')
  // Three attempts, the word that all is ready, and this.
  expect(await client.call('seen', {}, 5000)).toBe(5)

  const closed = scriptedServer(({ id }, { say }) => {
    // A handshake that tried again after `no seats` would meet `asked again`, and the expected
    // text would not match.
    say({ id, error: { message: id === 1 ? 'no seats' : 'asked again' } })
    return true
  })
  await expect(connect(closed)).rejects.toThrow('no seats')
})

test.each([
  ['tools/list', true],
  ['tools/call', false],
])('"%s" that nobody answers is taken back; may be sent again: %s', async (method, retryable) => {
  const client = await connect(
    scriptedServer(({ method }, { answer, seen }) => {
      // The last message seen is `last` itself; the one before it is the notice that the timeout
      // sent.
      if (method === 'last') answer(seen.at(-2))
    }),
  )
  // A timeout can't show whether a tool has run, so `tools/call` is not offered for another try,
  // while listing is.
  await expect(client.call(method, {}, 50)).rejects.toMatchObject({
    name: 'McpTransportError',
    retryable,
    message: `MCP ${method} timed out after 50ms ("X" (stdio)) — the server may be slow or stuck; check its stderr.`,
  })
  expect(await client.call('last', {}, 5000)).toMatchObject({
    method: 'notifications/cancelled',
    params: { requestId: 2, reason: 'timed out after 50ms' },
  })
})

test('a server that dies says why, without its keys, and is reported once', async () => {
  const dying = scriptedServer(
    ({ method }) => {
      if (method !== 'die') return
      process.stderr.write(`cannot use ${process.env.TOKEN}`)
      process.exit(3)
    },
    { env: { TOKEN: 'abc123' } },
  )
  const client = await connect(dying)
  client.onClosed = vi.fn()
  const reason =
    'MCP server "X" (stdio) stopped unexpectedly (exit code 3): cannot use [REDACTED]. It will be restarted automatically; check the command/args and server stderr above if it keeps stopping.'
  // All three are open when the process exits, so one death has to settle them all with the same
  // words, though `retryable` still depends on the method.
  const calls = ['tools/call', 'tools/list', 'die'].map((method) => client.call(method, {}, 5000))
  expect(await Promise.allSettled(calls)).toMatchObject([
    { reason: { message: reason, retryable: false } },
    { reason: { message: reason, retryable: true } },
    { reason: { message: reason } },
  ])
  expect(client.onClosed).toHaveBeenCalledOnce()
  expect(client.alive()).toBe(false)
  // Fails before anything is sent, and so with a different text than the calls that were cut off.
  await expect(client.call('x', {}, 5000)).rejects.toThrow('is not running; it is being restarted')
})

test('a long answer is read, and one that is too long ends the connection', async () => {
  const client = await connect(
    scriptedServer(({ method, params }, { answer }) => {
      if (method === 'long') answer('x'.repeat(params.size))
    }),
  )
  // One byte a character: 15 MB plus the JSON around it stays under the limit of 16 MB, and 20 MB
  // goes over it.
  const long = 15 * 1024 * 1024
  expect(await client.call('long', { size: long }, 20_000)).toHaveLength(long)
  await expect(client.call('long', { size: 20 * 1024 * 1024 }, 20_000)).rejects.toThrow('more than 16 MB')
  expect(client.alive()).toBe(false)
})

test('a program that is not there is named, and one that will not go is ended', async () => {
  await expect(connect({ id: 'x', name: 'X', command: 'nope-cmd' })).rejects.toMatchObject({
    retryable: false,
    message:
      'Failed to launch MCP server "X" (stdio): spawn nope-cmd ENOENT. Check that the command is installed and on PATH, and that its arguments are valid.',
  })
  const stubborn = await connect(
    scriptedServer(({ method }, { answer }) => {
      // Ignoring the signal and keeping a timer alive means that neither the end of its input nor
      // a polite request ends this process.
      process.on('SIGTERM', () => {})
      setInterval(() => {}, 1000)
      if (method === 'pid') answer(process.pid)
    }),
  )
  const pid = (await stubborn.call('pid', {}, 5000)) as number
  await stubborn.kill()
  // Signal 0 delivers nothing and only asks whether the process exists; `ESRCH` means that it is
  // gone by the time `kill` returns.
  expect(() => process.kill(pid, 0)).toThrow('ESRCH')
})
