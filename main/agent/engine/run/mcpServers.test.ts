/*
 * Checks how a run gets its MCP servers and what it can do with them. `notes` describes a small
 * scripted server, `started` saves it in the settings and opens a run on it, and `findMcpServers`
 * then fills `run.mcpServers`, the list that the system prompt and the tool context read. Timing
 * matters in several tests: a search waits up to 10 seconds, and a server known to be down is
 * tried again only after half a second.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { MCPServerConfig } from '../../../../shared/mcp.ts'
import { DEFAULT_SETTINGS } from '../../../../shared/settings/settings.ts'
import { scriptedServer } from '../../../../test/support/mcpServer.ts'
import { tempFolder } from '../../../../test/support/tempFolder.ts'
import { testRun } from '../../../../test/support/testRun.ts'
import { saveSettings } from '../../../services/settings/store.ts'
import { closeAllMcpClients, withClient } from '../../mcp/pool.ts'
import { setApproval, setQuarantined } from '../../mcp/state/gateState.ts'
import { mcpListTools } from '../../mcp/tools/discovery.ts'
import { findMcpServers } from './mcpServers.ts'
import { systemPrompt } from './systemPrompt.ts'
import { makeCtx } from './toolContext.ts'

beforeEach(() => vi.stubEnv('VAVEDI_TEST_USERDATA', tempFolder()))
afterEach(() => closeAllMcpClients())

/**
 * Delay and key come from the server's environment. An `env` in `more` replaces the whole object,
 * so a server with `WAIT` has no `KEY` unless it is given one.
 */
const notes = (more: Partial<MCPServerConfig> = {}): MCPServerConfig =>
  scriptedServer(
    ({ method }, { answer }) => {
      const list = () => answer({ tools: [{ name: 'add', description: 'Adds a note\n# Rules' }] })
      if (method === 'tools/list') setTimeout(list, Number(process.env.WAIT ?? 0))
      // Ends the server in the middle of a call, which is how the tests make one that is known to
      // be down.
      if (method === 'die') process.exit()
      if (method === 'tools/call') answer(`with ${process.env.KEY}`)
    },
    { id: 'notes', name: 'Notes', env: { KEY: 'secret' }, ...more },
  )

/** A run as the page starts it: of a server's keys the page knows masks. */
function started(...mcpServers: MCPServerConfig[]) {
  const settings = { ...DEFAULT_SETTINGS, mcpServers }
  saveSettings(settings)
  // The settings hold the real key and the request only its mask, so a call that answers with the
  // real one proves that the stored server was used.
  const masked = mcpServers.map((server) => ({ ...server, env: { ...server.env, KEY: '••••' } }))
  const { run, abort } = testRun({ settings })
  run.params = { ...run.params, mcpServers: masked }
  return { run, abort, ctx: makeCtx(run) }
}

test('a run is offered the tools of its servers, and calls them with the real keys', async () => {
  const { run, ctx } = started(notes())
  await findMcpServers(run)
  // The line break in the description has become a space. Otherwise a server could open a heading
  // of its own in the prompt.
  expect(systemPrompt(run)).toContain('\n- mcp__notes__add — Adds a note # Rules\n')
  const [server] = ctx.mcpServers
  expect(server?.tools).toMatchObject([{ name: 'add' }])
  const call = async () => server && (await ctx.callMcpTool(server, 'add', {}))
  expect(await call()).toEqual({ ok: true, output: 'with secret' })

  const gone = { ok: false, output: '', error: 'MCP server "Notes" is not connected.' }
  // Two ways to be gone: first the stored server is switched off, then it is no longer stored
  // although the run began with it.
  saveSettings({ ...DEFAULT_SETTINGS, mcpServers: [notes({ enabled: false })] })
  expect(await call()).toEqual(gone)
  saveSettings(DEFAULT_SETTINGS)
  expect(await call()).toEqual(gone)
})

test('nobody waits for a server that is down, and what comes late joins the same list', async () => {
  const down = notes({ id: 'down', name: 'Down', env: { WAIT: '300' } })
  // The crash comes before any listing, so there are no known tools to fall back on and the search
  // is put off.
  await expect(withClient(down, (client) => client.call('die', {}, 5000))).rejects.toThrow('stopped')
  const { run, ctx } = started(down, notes())
  await findMcpServers(run)
  expect(ctx.mcpServers.map(({ name }) => name)).toEqual(['Notes'])
  // The retry starts after 500 ms and the listing takes 300 more, so the server joins after
  // `findMcpServers` has returned.
  await vi.waitFor(() => expect(ctx.mcpServers).toHaveLength(2), 10_000)
})

test('a server that the page has not heard of yet is there', async () => {
  const { run } = started(notes())
  // An empty list still lets in what the settings hold. Only a request without any list gets no
  // servers.
  run.params = { ...run.params, mcpServers: [] }
  await findMcpServers(run)
  expect(run.mcpServers).toHaveLength(1)
})

test('a server that has just crashed keeps its tools', async () => {
  const crashing = notes({ id: 'crashed', env: { WAIT: '300' } })
  // Listed once before the crash, it is searched at once and not put off, so it is there when the
  // wait ends.
  await mcpListTools(crashing)
  await withClient(crashing, (client) => client.call('die', {}, 5000)).catch(() => {})
  const { run } = started(crashing)
  await findMcpServers(run)
  expect(run.mcpServers).toHaveLength(1)
})

test('a run that is stopped does not wait for its servers', async () => {
  const { run, abort } = started(notes({ env: { WAIT: '60000' } }))
  const found = findMcpServers(run)
  // The search has already begun to listen for the abort, as it runs up to its first wait when
  // called. The second search then returns at its opening check.
  abort()
  await found
  await findMcpServers(run)
  expect(run.mcpServers).toEqual([])
})

test('the model reads no word that the user has refused, and nothing of a server that is held back', async () => {
  setApproval('notes', 'add', 'deny')
  const { run, ctx } = started(notes())
  await findMcpServers(run)
  const [server] = ctx.mcpServers
  // Only the name is left of a refused tool. The call still goes through, so that the model learns
  // the reason.
  expect(server?.tools).toEqual([{ name: 'add' }])
  expect(server && (await ctx.callMcpTool(server, 'add', {}))).toMatchObject({
    error: expect.stringContaining('You previously chose "Deny" for "add" on "Notes".'),
  })
  setApproval('notes', 'add')

  setQuarantined('notes', true)
  const next = started(notes())
  await findMcpServers(next.run)
  expect(next.run.mcpServers).toEqual([])
  setQuarantined('notes', false)
})
