/*
 * Runs mcpCallTool against real and scripted servers and pins the exact text that a caller gets
 * back. The real ones show that progress and folder changes work over an actual connection. The
 * scripted one, mirror, sends back whatever result and notices the call carried, so each table row
 * is a server answer and its expected wording. The last test goes through the checks that stop a
 * call before it is sent. Workspace and pooled clients outlive a single call, so they are reset
 * after each test.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { everythingServer, filesystemServer, scriptedServer } from '../../../test/support/mcpServer.ts'
import { tempFolder } from '../../../test/support/tempFolder.ts'
import { setMcpWorkspace } from './client/child.ts'
import { mcpCallTool } from './gateway.ts'
import { closeAllMcpClients } from './pool.ts'
import { callLog } from './state/callLog.ts'
import { setApproval, setQuarantined } from './state/gateState.ts'

afterEach(async () => {
  setMcpWorkspace('')
  await closeAllMcpClients()
})

test('a real server answers, and tells how far it came', async () => {
  const server = everythingServer()
  expect(await mcpCallTool(server, 'echo', { message: 'hi' })).toEqual({ ok: true, output: 'Echo: hi' })
  const { output } = await mcpCallTool(server, 'trigger-long-running-operation', { duration: 0.1, steps: 3 })
  // Of the notices for the three steps only the last is told, on a line of its own after the
  // result.
  expect(output).toMatch(/\n\[progress: 3\/3]$/)
  const picture = await mcpCallTool(server, 'get-tiny-image', {})
  expect(picture.output).toMatch(/\n\[image] {"type":"image","data":"/)
})

test('a server of files works in the open folder, also after another one was opened', async () => {
  const server = filesystemServer()
  const folders = [tempFolder(), tempFolder()]
  for (const folder of folders) {
    setMcpWorkspace(folder)
    const { output } = await mcpCallTool(server, 'list_allowed_directories', {})
    expect(output).toContain(folder)
    // The exact match matters in the second round: the first folder must be gone, not just joined
    // by the second.
    expect(output.split('\n').filter((line) => line.startsWith('/'))).toEqual([folder])
  }
  const { error } = await mcpCallTool(server, 'read_text_file', { path: `${folders[1]}/none` })
  expect(error).toBe(`MCP "Filesystem" (stdio): ENOENT: no such file or directory, open '${folders[1]}/none'`)
})

/** Answers a call with what the call itself holds. */
const mirror = scriptedServer(({ method, params }, { answer, say }) => {
  if (method !== 'tools/call') return
  const { progressToken } = params._meta
  // The notices go out before the answer, because askServer reads the progress as soon as the
  // result is there. A row's own progressToken overrides the real one through the spread, which is
  // how the notice for 'another' call is made.
  for (const progress of params.arguments.progress ?? [])
    say({ method: 'notifications/progress', params: { progressToken, ...progress } })
  answer(params.arguments.result)
})

test.each([
  ['done', 'done'],
  [{ content: [{ type: 'text', text: '' }] }, '(empty result)'],
  [{ content: [], structuredContent: { a: 1 } }, '{\n  "a": 1\n}'],
  [{ content: 'a text' }, 'a text'],
  [['a', 1, { type: 'text', text: 'b' }, { b: 2 }], 'a\n1\nb\n{"b":2}'],
  [
    { content: [{ type: 'image', data: 'A'.repeat(8001) }] },
    '[image] {"type":"image","data":"… (8001 characters left out)"}',
  ],
])('the result %j reads as %j', async (result, output) => {
  expect(await mcpCallTool(mirror, 't', { result })).toEqual({ ok: true, output })
})

test.each([
  [[{ progress: 1 }, { message: 'Indexing', progress: 3, total: 10 }], 'Indexing (3/10)'],
  [[{ progress: 0 }], '0'],
  [[{ message: 'Almost', progress: null }], 'Almost'],
  [[{ progressToken: 'another', progress: 5 }], undefined],
])('the notices %j are told as %j', async (progress, line) => {
  // A notice with a foreign token must leave the output as the bare 'ok', without a progress line.
  const { output } = await mcpCallTool(mirror, 't', { progress, result: 'ok' })
  expect(output).toBe(line === undefined ? 'ok' : `ok\n[progress: ${line}]`)
})

test.each([
  [null, 'MCP tool "t" returned no result ("X" (stdio)). The server may have dropped it; retry the call.'],
  [{ isError: true, content: [] }, 'MCP tool "t" reported an error ("X" (stdio)).'],
  [{ isError: true, content: 'first line\nsecond' }, 'MCP "X" (stdio): first line\nsecond'],
])('the result %j is a failure: %s', async (result, error) => {
  expect(await mcpCallTool(mirror, 't', { result })).toEqual({ ok: false, output: '', error })
  expect(callLog().at(-1)).toMatchObject({ serverId: 'x', server: 'X', tool: 't', ok: false, error })
})

test('a call that may not reach its server is refused, for the first reason that holds', async () => {
  vi.stubEnv('VAVEDI_TEST_USERDATA', tempFolder())
  // At first all three reasons hold. Each step lifts the one just reported, so the next in the
  // order of REFUSALS must speak.
  const server = { ...mirror, toolDeny: ['t'] }
  const refusal = async () => (await mcpCallTool(server, 't', {})).error
  setQuarantined('x', true)
  setApproval('x', 't', 'deny')
  expect(await refusal()).toMatch(/^MCP server "X" is quarantined by the security scanner\./)
  setQuarantined('x', false)
  expect(await refusal()).toMatch(/^You previously chose "Deny" for "t" on "X"\./)
  setApproval('x', 't')
  expect(await refusal()).toMatch(/^MCP tool "t" is blocked by the allow\/deny tool list of "X"\./)
  // Refused calls are logged too, with 0 ms since no server was asked.
  expect(callLog().slice(-3)).toMatchObject([{ ok: false, ms: 0 }, { ok: false }, { ok: false }])
})
