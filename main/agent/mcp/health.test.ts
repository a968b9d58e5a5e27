/*
 * Drives the health checks with real child processes that crash, never start or get deleted, and
 * watches the snapshots sent to the window. poolMonitor is plugged into the pool, so a crash
 * during any call reaches the health records. Where restart delays matter, setTimeout and Date are
 * faked and moved by hand, while the processes run in real time. That is why the tests wait for
 * the next snapshot after moving the clock.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { PUSHES } from '../../../shared/bridge/pushes.ts'
import type { MCPServerConfig, McpHealthSnapshot } from '../../../shared/mcp.ts'
import { scriptedServer } from '../../../test/support/mcpServer.ts'
import { tempFolder } from '../../../test/support/tempFolder.ts'
import { platform } from '../../platform/index.ts'
import { checkHealth, healthAll, healthTick, poolMonitor, stopMcpHealthMonitor } from './health.ts'
import { closeAllMcpClients, pooledEntry, setPoolMonitor, withClient } from './pool.ts'
import { deleteServer, saveServer } from './registry/save.ts'
import { setQuarantined } from './state/gateState.ts'

/**
 * Health snapshots in the order they were sent; at(-1) is the latest state that the window knows.
 */
let pushed: McpHealthSnapshot[]
beforeEach(() => {
  vi.stubEnv('VAVEDI_TEST_USERDATA', tempFolder())
  setPoolMonitor(poolMonitor)
  pushed = []
  vi.spyOn(platform(), 'send').mockImplementation((channel, health) => {
    if (channel === PUSHES.onMcpHealth) pushed.push(health as McpHealthSnapshot)
  })
})
afterEach(async () => {
  stopMcpHealthMonitor()
  await closeAllMcpClients()
})

/** Knows no "ping", like some real ones. */
const server = (id: string): MCPServerConfig =>
  scriptedServer(
    ({ id, method }, { answer, say }) => {
      // Exits without answering, so the pending call rejects; callers of 'die' swallow that.
      if (method === 'die') process.exit()
      if (method === 'tools/list') answer({ tools: [{ name: 'a' }] })
      else if (id !== undefined && method !== 'initialize') say({ id, error: { message: 'unknown' } })
    },
    { id },
  )

test('a server that crashes is started again after five seconds', async () => {
  const crashing = server('crash')
  saveServer(crashing)
  expect(await checkHealth('crash')).toMatchObject({ status: 'up', toolCount: 1, restarts: 0 })
  await healthTick()
  expect(pushed.at(-1)).toMatchObject({ status: 'up', toolCount: 1 })

  // Just these are faked. With Date standing still, nextRetryAt can be compared exactly.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] })
  await withClient(crashing, (client) => client.call('die', {}, 9000)).catch(() => {})
  expect(pushed.at(-1)).toMatchObject({ status: 'starting', restarts: 1, nextRetryAt: Date.now() + 5000 })
  // A tick during the wait must not start the server early: checkServer returns while a restart is
  // due and the configuration is the same.
  await healthTick()
  expect(pooledEntry('crash')).toBeUndefined()
  vi.advanceTimersByTime(5000)
  await vi.waitFor(() => expect(pushed.at(-1)).toMatchObject({ status: 'up', restarts: 0, toolCount: 1 }))
  expect(pushed.at(-1)).not.toHaveProperty('lastError')
})

test('one that crashes after each handshake uses up its restarts; an hour of work gives them back', async () => {
  const crashing = server('loop')
  saveServer(crashing)
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] })
  await checkHealth('loop')
  const crash = () => withClient(crashing, (client) => client.call('die', {}, 9000)).catch(() => {})
  // The restarts shown go back to 0 once the server is up, but those spent are kept. The second
  // crash comes less than a minute after the start, so it takes the second delay, 15 seconds.
  for (const delay of [5000, 15_000]) {
    await crash()
    expect(pushed.at(-1)).toMatchObject({ status: 'starting', nextRetryAt: Date.now() + delay })
    vi.advanceTimersByTime(delay)
    await vi.waitFor(() => expect(pushed.at(-1)).toMatchObject({ status: 'up', restarts: 0, toolCount: 1 }))
  }
  // An hour is more than STEADY_MS, so the count of spent restarts begins at 0 again and the next
  // delay is 5 seconds.
  vi.setSystemTime(Date.now() + 3_600_000)
  await crash()
  expect(pushed.at(-1)).toMatchObject({ restarts: 1, nextRetryAt: Date.now() + 5000 })
})

test('a server that answers and crashes at once is not well', async () => {
  const brief = scriptedServer(
    ({ method }, { answer }) => {
      if (method === 'tools/list') answer({ tools: [{ name: 'a' }] })
      if (method === 'prompts/list') setTimeout(() => process.exit(), 50)
    },
    { id: 'brief' },
  )
  saveServer(brief)
  // The crash is counted once, although both the pool and the running check can notice it: attempt
  // compares how often the pool has told of a failure.
  expect(await checkHealth('brief')).toMatchObject({ status: 'starting', restarts: 1 })
})

test('one that never starts is left alone after three restarts', async () => {
  saveServer({ id: 'none', name: 'None', command: 'nope-cmd' })
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] })
  await healthTick()
  // The index is the number of restarts spent before, so the delay of 5000 goes with restarts 1
  // and 45,000 with restarts 3.
  for (const [restarts, delay] of [5000, 15_000, 45_000].entries()) {
    const nextRetryAt = Date.now() + delay
    // Whoever asks meanwhile uses up no restart.
    await checkHealth('none')
    expect(pushed.at(-1)).toMatchObject({ status: 'starting', restarts: restarts + 1, nextRetryAt })
    const reports = pushed.length
    vi.advanceTimersByTime(delay)
    // setImmediate is not faked, so this lets the real process fail until one more snapshot
    // arrives.
    while (pushed.length === reports) await new Promise(setImmediate)
  }
  // After the third restart BACKOFF_MS has no fourth delay, which makes the status 'down' with no
  // retry planned.
  expect(pushed.at(-1)).toMatchObject({ status: 'down', lastError: expect.stringContaining('ENOENT') })
  expect(pushed.at(-1)).not.toHaveProperty('nextRetryAt')
})

test('servers that are switched off, held back or deleted are closed; those of plugins are not', async () => {
  for (const id of ['off', 'held', 'deleted']) saveServer(server(id))
  await healthTick()
  // Never saved in the settings, so the tick neither checks nor forgets it. It has a health record
  // only because the pool reported it.
  await withClient(server('plugin'), (client) => client.call('tools/list', {}, 9000))
  saveServer({ ...server('off'), enabled: false })
  setQuarantined('held', true)
  deleteServer('deleted')
  await healthTick()
  const status = Object.fromEntries(healthAll().map(({ id, status }) => [id, status]))
  expect(status).toMatchObject({ off: 'disabled', held: 'quarantined', plugin: 'up' })
  expect(status).not.toHaveProperty('deleted')
  expect(['off', 'held', 'deleted', 'plugin'].filter((id) => pooledEntry(id))).toEqual(['plugin'])
})

test('a server that is deleted while it starts is ended, and does not come up later', async () => {
  const slow = scriptedServer(() => true, { id: 'slow' })
  saveServer(slow)
  // Not awaited, so that the deletion falls into the start.
  const started = withClient(slow, async () => 'up')
  deleteServer('slow')
  await expect(started).rejects.toThrow('closed')
  // Any late report for this id would create its record anew, and it would show up here.
  expect(healthAll().map(({ id }) => id)).not.toContain('slow')
})

test('a server that nobody has is no news', async () => {
  // With no stored server nothing is checked or recorded. The snapshot comes from the NEW
  // defaults, with the id as the name.
  expect(await checkHealth('nobody')).toEqual({
    id: 'nobody',
    name: 'nobody',
    status: 'starting',
    toolCount: 0,
    restarts: 0,
  })
  expect(pushed).toEqual([])
})
