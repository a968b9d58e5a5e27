/*
 * Runs the registry of MCP servers against a settings folder made anew for each test: records go
 * in through `save` and are read back through `stored`, or are listed, probed and inspected by id.
 * Some tests put a working or scripted server behind a record, so clients are closed after each
 * test. The last tests leave the registry and check the call counts on disk and the pure functions
 * that turn resources and prompts into text.
 */
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { MCPServerConfig } from '../../../../shared/mcp.ts'
import { everythingServer, scriptedServer } from '../../../../test/support/mcpServer.ts'
import { tempFolder } from '../../../../test/support/tempFolder.ts'
import { getSettings } from '../../../services/settings/store.ts'
import { closeAllMcpClients } from '../pool.ts'
import { readContent, renderPromptResult } from '../resources.ts'
import { deleteServer, saveServer } from './save.ts'
import {
  connect,
  getPrompt,
  inspectTools,
  listPrompts,
  listResources,
  listServers,
  readResource,
} from './servers.ts'

let folder: string
beforeEach(() => {
  folder = tempFolder()
  // Several tests compare the whole stored list, so a record left by another test would fail them.
  // The count test relies on the same folder being `userData()`.
  vi.stubEnv('VAVEDI_TEST_USERDATA', folder)
})
afterEach(closeAllMcpClients)

/**
 * The cast lets a test pass what the type forbids, such as a text for `timeoutMs`, to reach the
 * conversions in `saveServer`.
 */
const save = (input: object) => saveServer(input as Partial<MCPServerConfig>)
const stored = () => getSettings().mcpServers

test.each([
  [{ command: ' ', name: ' ' }, 'MCP server "Untitled server" needs a command for the stdio transport.'],
  [{ transport: 'sse', url: 'ftp://a' }, 'needs an http(s) URL for the sse transport.'],
])('%j is not stored', (input, error) => {
  // Both rows fail before anything is written. A blank name counts as none, hence "Untitled
  // server" in the message.
  expect(save(input)).toEqual({ ok: false, error: expect.stringContaining(error) })
  expect(stored()).toEqual([])
})

test.each([
  [{ timeoutMs: 999.6 }, {}],
  [{ timeoutMs: '1500.4' }, { timeoutMs: 1500 }],
  [{ env: { ' ': 'a', TOKEN: 5, EMPTY: null } }, { env: { TOKEN: '5', EMPTY: '' } }],
  [{ toolAllow: [' read_* ', 'read_*', '', 'write'] }, { toolAllow: ['read_*', 'write'] }],
  [
    { url: 'http://a', args: ['', ' ', 1], enabled: false },
    { args: [' ', '1'], enabled: false },
  ],
  [
    { transport: 'sse', url: ' HTTPS://a ' },
    { transport: 'sse', url: 'HTTPS://a' },
  ],
])('%j is stored as %j', (input, record) => {
  // The row comes last and overrides the base. 999.6 is dropped, not rounded up to 1000, because
  // the limit is checked before rounding. Args are not trimmed, so ' ' stays and only '' goes; a
  // `url` is dropped for stdio.
  expect(save({ id: 'a', name: 'A', command: 'c', ...input })).toEqual({ ok: true })
  const usual = { id: 'a', name: 'A', command: 'c', enabled: true, transport: 'stdio', calls: 0 }
  expect(stored()).toEqual([{ ...usual, ...record }])
})

test('an edit keeps what it does not name, and takes away what it leaves empty', () => {
  save({ id: 'a', name: 'A', command: 'c', args: ['x'], toolDeny: ['t'], calls: 7, logo: 'l' })
  save({ id: 'b', name: 'B', command: 'c' })
  // `args` comes out as undefined, overrides the stored value and is then removed. `toolDeny`,
  // `calls` and `logo` are absent from the new record, so the stored ones show through. The record
  // is replaced in place, which keeps A2 before B.
  save({ id: 'a', name: 'A2', command: 'c' })
  expect(stored().map(({ name }) => name)).toEqual(['A2', 'B'])
  expect(stored()[0]).toMatchObject({ toolDeny: ['t'], calls: 7, logo: 'l' })
  expect(stored()[0]).not.toHaveProperty('args')
  deleteServer('a')
  deleteServer('none')
  expect(stored().map(({ id }) => id)).toEqual(['b'])
})

test('the list tells how each server does, and what a real one offers can be read', async () => {
  save(everythingServer())
  save({ id: 'off', name: 'Off', command: 'c', enabled: false })
  // A command that can't be started must become an error status, not a rejection, or the whole
  // list would fail with it.
  save({ id: 'none', name: 'None', command: 'nope-cmd' })
  const { servers, totalTools, presets } = await listServers()
  expect(servers).toMatchObject([
    { state: 'connected', toolCount: totalTools, latencyMs: expect.any(Number) },
    { state: 'disabled', toolCount: 0 },
    { state: 'error', error: expect.stringContaining('spawn nope-cmd ENOENT') },
  ])
  expect(totalTools).toBeGreaterThan(5)
  expect(presets).toHaveLength(23)

  const [resource] = await listResources('everything')
  expect(await readResource('everything', resource?.uri ?? '')).toHaveProperty('mimeType')
  expect(await listPrompts('everything')).toContainEqual(expect.objectContaining({ name: 'simple-prompt' }))
  expect(await getPrompt('everything', 'simple-prompt')).toMatchObject({
    text: expect.stringMatching(/^\[user]\n/),
  })
  // An unknown prompt comes back as a reply, and an unknown server id below as a status named
  // after the id; neither throws.
  expect(await getPrompt('everything', 'none')).toMatchObject({ ok: false })
  expect(await connect('gone')).toMatchObject({ name: 'gone', error: 'Unknown MCP server: gone' })
})

test('the inspector shows also what the agent is not offered', async () => {
  const tools = scriptedServer(({ method }, { answer }) => {
    if (method === 'tools/list') answer({ tools: [{ name: 'a' }, { name: 'b' }] })
  })
  save({ ...tools, toolDeny: ['b'] })
  expect(await inspectTools('x')).toEqual({
    ok: true,
    quarantined: false,
    tools: [
      { name: 'a', enabled: true, denied: false },
      { name: 'b', enabled: true, denied: true },
    ],
  })
  // The deny list is still stored, but the check for `enabled` comes before any client is asked
  // for.
  save({ ...tools, enabled: false })
  expect(await inspectTools('x')).toEqual({ ok: false, quarantined: false, error: 'Server is disabled.' })
})

test('calls are counted on disk, beside what stands there', async () => {
  const file = join(folder, 'mcp-stats.json')
  writeFileSync(file, '{"a":2.7,"b":-1,"c":"x"}')
  // `callCounts.ts` keeps its counts in a module variable once read. A fresh import makes it read
  // the file just written.
  vi.resetModules()
  const { recordToolCall, serverCalls } = await import('../state/callCounts.ts')
  // Each call raises the count before its first await, so neither is lost: 2.7 is floored to 2,
  // then becomes 3 and 4.
  await Promise.all([recordToolCall('a'), recordToolCall('a')])
  expect(serverCalls('a')).toBe(4)
  expect(JSON.parse(readFileSync(file, 'utf8'))).toEqual({ a: 4, b: 0, c: 0 })
})

test.each([
  [[{ text: 'a', mimeType: 'm' }, { blob: 'x' }, { text: 'b' }], { mimeType: 'm', text: 'a\nb' }],
  [[{ blob: 'x' }, { blob: 'y' }], { blob: 'x' }],
  [[], {}],
])('a resource of %j', (contents, content) => {
  expect(readContent('u', { contents })).toEqual({ uri: 'u', ...content })
})

test('a prompt is told by its roles', () => {
  const messages = [{ role: 'user', content: { type: 'text', text: 'Hi' } }, { content: '' }]
  expect(renderPromptResult({ messages })).toBe('[user]\nHi\n\n[message]\n(empty)')
  expect(renderPromptResult({ a: 1 })).toBe('{\n  "a": 1\n}')
  // `JSON.stringify(undefined)` gives undefined, which is why this case needs words of its own.
  expect(renderPromptResult(undefined)).toBe('(empty prompt result)')
})
