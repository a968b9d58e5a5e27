/*
 * Checks how the pool shares, replaces, retries and closes MCP clients, mostly with a scripted
 * server that runs in a process of its own. Its process id is the main evidence: the same id means
 * a reused client, another id a fresh start. The pool and its monitor are module state, so each
 * test installs the mocks first and ends with all clients closed.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { MCPServerConfig } from '../../../shared/mcp.ts'
import { scriptedServer } from '../../../test/support/mcpServer.ts'
import {
  closeAllMcpClients,
  createClient,
  holdStarts,
  isKnownDown,
  pooledEntry,
  setPoolMonitor,
  withClient,
} from './pool.ts'

const monitor = { up: vi.fn(), idle: vi.fn(), failed: vi.fn() }
beforeEach(() => setPoolMonitor(monitor))
// Real timers come back first, so that closing doesn't wait on a stopped clock. The mocks are
// cleared after closing, so calls made meanwhile don't count in the next test.
afterEach(async () => {
  vi.useRealTimers()
  await closeAllMcpClients()
  vi.clearAllMocks()
  setPoolMonitor({ up() {}, idle() {}, failed() {} })
})

/**
 * A method without a branch here, such as never, gets no answer and keeps its request in flight.
 */
const server = scriptedServer(({ id, method }, { answer, say }) => {
  if (method === 'pid') answer(process.pid)
  if (method === 'fail') say({ id, error: { message: 'wrong click' } })
  if (method === 'die' || method === 'tools/call') process.exit()
})
const ask = (method: string, to: MCPServerConfig = server) =>
  withClient(to, (client) => client.call(method, {}, 5000))

test('everybody uses one process, until what it was made from has changed', async () => {
  const [first, second] = await Promise.all([ask('pid'), ask('pid')])
  expect(second).toBe(first)
  // The name and the allowed tools are not part of configSig, so the process stays. The
  // environment is, so the next call replaces it.
  expect(await ask('pid', { ...server, name: 'New name', toolAllow: ['a'] })).toBe(first)
  expect(await ask('pid', { ...server, env: { A: '1' } })).not.toBe(first)
  expect(monitor.up).toHaveBeenCalledTimes(2)
  // The replaced client had left the pool before it was killed, so its end is no failure.
  expect(monitor.failed).not.toHaveBeenCalled()
})

test('a server that refuses lives on; one that dies is reported once and started afresh', async () => {
  const first = await ask('pid')
  // An error that the server answers with is no transport error, so the client stays in the pool.
  await expect(ask('fail')).rejects.toThrow('wrong click')
  expect(await ask('pid')).toBe(first)
  // The server was already up, so withClient makes no second attempt, and the next call is what
  // starts it afresh.
  await expect(ask('die')).rejects.toThrow('stopped unexpectedly')
  expect(monitor.failed).toHaveBeenCalledOnce()
  expect(isKnownDown(server)).toBe(true)
  expect(await ask('pid')).not.toBe(first)
  expect(isKnownDown(server)).toBe(false)
})

test.each([
  ['die', 2],
  ['tools/call', 1],
])('"%s" that ends a fresh server is sent %i times', async (method, times) => {
  // Counts attempts, since withClient calls the work once for each. A tool call may have taken
  // effect before the connection broke, so it is not repeated.
  const sent = vi.fn()
  const call = withClient(server, (client) => {
    sent()
    return client.call(method, {}, 5000)
  })
  await expect(call).rejects.toThrow('stopped unexpectedly')
  expect(sent).toHaveBeenCalledTimes(times)
})

test('a server that does not start fails in words, once for all who wait', async () => {
  const missing = { id: 'm', name: 'M', command: 'nope-cmd' }
  const failures = await Promise.allSettled([ask('pid', missing), ask('pid', missing)])
  const message = expect.stringMatching(
    /^Failed to launch MCP server "M".*PATH.* — the command was not found/,
  )
  expect(failures).toMatchObject([{ reason: { message } }, { reason: { message } }])
  // Both callers waited for one entry, and it is lost once. A failed start is marked as not
  // retryable, so no second one follows.
  expect(monitor.failed.mock.calls).toEqual([[missing, message]])
})

test('idle servers go, the ones that were used last stay, and busy ones always', async () => {
  const ids = Array.from({ length: 10 }, (_, n) => `s${n}`)
  // Holds s0 in flight throughout. The catch takes the rejection that comes when the client is
  // closed at the end.
  const busy = withClient({ ...server, id: 's0' }, (client) => client.call('never', {}, 60_000)).catch(
    () => {},
  )
  for (const id of ids) await ask('pid', { ...server, id })
  // Starting s8 makes nine entries, one above the limit of eight, so s1 goes as the least recently
  // used idle one. Starting s9 removes s2 in the same way. The busy s0 is passed over.
  expect(ids.filter((id) => pooledEntry(id))).toEqual(['s0', 's3', 's4', 's5', 's6', 's7', 's8', 's9'])

  vi.useFakeTimers()
  // This use sets the idle timer of s9 anew, now on the fake clock. The other servers' timers
  // still run on the real one, so five minutes forward reach s9 alone, and s0 has no timer while
  // it is busy.
  await ask('pid', { ...server, id: 's9' })
  vi.advanceTimersByTime(5 * 60_000)
  expect(pooledEntry('s9')).toBeUndefined()
  expect(pooledEntry('s0')).toBeDefined()
  // The servers closed for lack of room, s1 and s2, were not reported as idle.
  expect(monitor.idle.mock.calls).toEqual([['s9']])
  vi.useRealTimers()
  await closeAllMcpClients()
  await busy
})

test('starts can be put off, and a server that is closed meanwhile is not started', async () => {
  let open = () => {}
  holdStarts(
    new Promise<void>((resolve) => {
      // The Promise constructor runs this at once, so open is the real resolver before anything
      // below needs it.
      open = resolve
    }),
  )
  const closed = ask('pid')
  await closeAllMcpClients()
  // Gets an entry of its own under the same id. Once starts are allowed, the first entry finds
  // that it is no longer the pooled one and gives up, while this one starts.
  const wanted = ask('pid')
  open()
  await expect(closed).rejects.toThrow('was closed')
  expect(await wanted).toEqual(expect.any(Number))
})

test.each([
  [{ command: ' ' }, 'MCP server "X" (stdio) has no command configured for the stdio transport.'],
  [{ transport: 'sse' }, 'MCP server "X" (sse) has no url configured for the sse transport.'],
  [{ transport: 'http', url: 'ftp://a' }, 'MCP server "X" (http): url must start with http:// or https://.'],
])('%j reaches nothing', (more, reason) => {
  // The cast is needed because transport in the table has widened to string. createClient throws
  // by itself, before any client exists.
  expect(() => createClient({ id: 'x', name: 'X', ...more } as MCPServerConfig)).toThrow(reason)
})
