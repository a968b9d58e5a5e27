/*
 * Drives calls to MCP tools through the general tool dispatcher, with a fake in place of the
 * server. A call finds its server, asks for approval, runs the tool, marks the run as tainted and
 * shapes the answer. The cases follow that path to its end, to a failed result and to a refusal.
 */
import { expect, test, vi } from 'vitest'
import type { McpServerWithTools } from '../../../shared/mcp.ts'
import { toolContext } from '../../../test/support/toolContext.ts'
import { createRunGates } from '../gates/runGates.ts'
import { offeredToolDefs } from '../tools/definitions.ts'
import { executeTool } from '../tools/dispatch.ts'

const server = (id: string, ...tools: McpServerWithTools['tools']): McpServerWithTools => ({
  id,
  name: 'My Server!',
  tools,
})
/**
 * Both servers bear one name and only the second has `Get Item`, so a search that stopped at the
 * first match by name would miss it.
 */
const servers = [server('1', { name: 'list' }), server('2', { name: 'Get Item', destructive: true })]

test('a tool is asked for, and called on the one server of that name that has it', async () => {
  // The gates must exist under the same session id as the context, since the taint mark is put on
  // the gates found by that id.
  const gates = createRunGates('mcp')
  // One character over the cap of 64,000, so exactly one is cut and the truncation note is added.
  const callMcpTool = vi.fn(async () => ({ ok: true, output: 'x'.repeat(64_001) }))
  const { ctx, asked } = toolContext('/w', { sessionId: 'mcp', mcpServers: servers, callMcpTool })
  expect(offeredToolDefs(servers, 'core').map(({ name }) => name)).toContain('mcp__my_server__get_item')

  const { ok, output } = await executeTool('mcp__My Server!__Get Item', '{"id":"7"}', ctx)
  expect([ok, output]).toEqual([true, `${'x'.repeat(64_000)}\n… [truncated]`])
  expect(callMcpTool).toHaveBeenCalledWith(servers[1], 'Get Item', { id: '7' })
  expect(asked).toEqual([
    {
      kind: 'mcp',
      title: 'MCP tool call',
      detail: 'My Server! → Get Item',
      payload: { toolName: 'Get Item', destructive: true },
      sent: { id: '7' },
    },
  ])
  expect(gates.taint.active()).toMatchObject([{ kind: 'mcp', origin: 'My Server! → Get Item' }])
})

// The error text wins over partial output, output comes next, and the fixed sentence is left for
// when both are missing.
test.each([
  [{ ok: false, output: 'half', error: 'timed out' }, 'MCP error: timed out'],
  [{ ok: false, output: 'half' }, 'half'],
  [{ ok: false, output: '' }, 'MCP tool failed.'],
])('a failure %j is answered with "%s"', async (result, output) => {
  const { ctx } = toolContext('/w', { mcpServers: servers, callMcpTool: async () => result })
  expect(await executeTool('mcp__my_server__list', '{}', ctx)).toEqual({ ok: false, output })
})

test('nothing is called against the user', async () => {
  const callMcpTool = vi.fn()
  const refusing = toolContext('/w', { mcpServers: servers, callMcpTool, allow: false })
  // Refusal returns before the server is contacted.
  expect(await executeTool('mcp__my_server__list', '{}', refusing.ctx)).toMatchObject({ refused: true })
  expect(callMcpTool).not.toHaveBeenCalled()
})
