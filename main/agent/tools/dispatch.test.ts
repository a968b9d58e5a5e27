/*
 * Sends calls, each a tool name and an argument text, through `executeTool` and checks the
 * answers, which tell the model how to mend its next call. A wrong name or wrong arguments end the
 * call before an executor runs. To test what follows a run, a spy takes the place of `tool_help`
 * in the shared EXECUTORS table, where `dispatch` looks the executor up at each call.
 */
import { expect, test, vi } from 'vitest'
import type { McpServerWithTools } from '../../../shared/mcp.ts'
import { toolContext } from '../../../test/support/toolContext.ts'
import { toolWorkspace } from '../../../test/support/toolWorkspace.ts'
import { ok } from '../toolkit/context.ts'
import { PathEscapesWorkspace } from '../toolkit/paths.ts'
import { executeTool } from './dispatch.ts'
import { EXECUTORS } from './executors.ts'

const { ctx } = toolContext('/ws')

/**
 * For calls that must fail: it checks that they did and hands back the text. The inner `ok` is the
 * outcome's flag and hides the imported helper of that name.
 */
async function answerOf(name: string, args: string) {
  const { ok, output } = await executeTool(name, args, ctx)
  expect(ok).toBe(false)
  return output
}

// One edit is a letter more, less or other. `debug_stp` and `debug_step` share eight letters, and
// behind the missing "e" both go on with "p", so the name is suggested. `raed_file` has two
// letters swapped, which makes two differing positions, so it gets the first eight names instead.
test.each([
  [
    'Read_File',
    'Unknown tool: Read_File. Tool names are case-sensitive — did you mean "read_file"? Re-emit the call with tool name "read_file".',
  ],
  [
    'read_filee',
    'Unknown tool: read_filee. Did you mean "read_file"? Re-emit the call with tool name "read_file" and valid JSON arguments.',
  ],
  [
    'debug_stp',
    'Unknown tool: debug_stp. Did you mean "debug_step"? Re-emit the call with tool name "debug_step" and valid JSON arguments.',
  ],
  [
    'raed_file',
    'Unknown tool: raed_file. Use a tool name EXACTLY as listed in your tools section (e.g. list_dir, read_file, read_image, write_file, edit_file, run_command, run_background, process_output…).',
  ],
  ['mcp__notes__add', 'MCP server "notes" is not connected. Reconnect it in Settings → MCP, then retry.'],
])('the unknown name %s is answered with a correction', async (name, answer) => {
  expect(await answerOf(name, '{}')).toBe(answer)
})

// The list given as `body` passes because `make_document` is one of LOOSE_TOOLS, which skip
// `validateToolArgs`; the executor joins the lines itself.
test('a document can be asked for in the loose words of a model', async () => {
  const { ctx, text } = toolWorkspace()
  const args = { dest: 'notes', body: ['one', 'two'], format: 'MD' }
  expect(await executeTool('make_document', JSON.stringify(args), ctx)).toMatchObject({ ok: true })
  expect(text('notes')).toBe('one\ntwo')
})

// An empty text counts as `{}`, so it is answered with the missing parameter and not as bad JSON.
// The answer for `http_download` speaks of `web_download`, since the alias is resolved before the
// arguments are checked. An array is valid JSON but no record, hence the last answer.
test.each([
  [
    'read_file',
    '',
    'Missing required parameter: path (for read_file, expected a non-empty string). Re-emit the call with "path" included.',
  ],
  [
    'read_file',
    '{"path":"a.txt","limit":[1]}',
    'Invalid arguments for read_file: "limit" must be a finite number (received array).',
  ],
  [
    'read_file',
    '{"path":7}',
    'Invalid arguments for read_file: "path" must be a JSON string (received number). Re-emit with "path": "…" — numbers, arrays and objects are not accepted.',
  ],
  [
    'git_local',
    '{"action":"Status"}',
    'Invalid arguments for git_local: "action" must be one of status | diff | log | branch | init | add | commit | checkout (received "Status"). Re-emit with "action" set to one of those exact values.',
  ],
  [
    'http_download',
    '{"url":"https://example.com/a.pdf"}',
    'Missing required parameter: dest (for web_download, expected a non-empty string). Re-emit the call with "dest" included.',
  ],
  [
    'read_file',
    '["a.txt"]',
    'Invalid JSON arguments for read_file: expected a JSON object. Received: ["a.txt"]. Fix: re-emit the tool call with strict JSON — double-quoted keys/strings, escaped newlines (\\n), no trailing commas and no comments.',
  ],
])('%s refuses the arguments %s', async (name, args, answer) => {
  expect(await answerOf(name, args)).toBe(answer)
})

// Strict parsing fails on the single quotes and the trailing comma, so the repaired text is
// parsed, and the executor gets a plain object.
test('almost-JSON is repaired', async () => {
  const run = vi.spyOn(EXECUTORS, 'tool_help').mockResolvedValue(ok('done'))
  expect(await executeTool('tool_help', "{'query': 'pdf',}", ctx)).toEqual(ok('done'))
  expect(run).toHaveBeenCalledWith({ query: 'pdf' }, ctx)
})

test('a blank answer is replaced: a provider rejects a call without a result', async () => {
  vi.spyOn(EXECUTORS, 'tool_help').mockResolvedValue(ok(' \n'))
  const { output } = await executeTool('tool_help', '', ctx)
  expect(output).toMatch(/^tool_help returned no output\. /)
})

// The order of checks in `explainToolCrash` decides which advice is given. The TypeError keeps
// only its first line, so "Fix:" follows directly. The last row throws a bare string, which has no
// error name and falls through to the general answer.
test.each([
  [
    new PathEscapesWorkspace('/etc/passwd'),
    /^PathEscapesWorkspace: \/etc\/passwd resolves outside .*\nFix: use a path INSIDE the workspace/,
  ],
  [
    new Error('BLOCKED_DANGEROUS_COMMAND: disk wipe'),
    /^BLOCKED_DANGEROUS_COMMAND: disk wipe\nFix: this command is refused/,
  ],
  [
    new TypeError('edits.map is not a function\n    at somewhere'),
    /^Tool "tool_help" received arguments of the wrong shape: edits\.map is not a function\nFix: /,
  ],
  ['out of luck', /^Tool "tool_help" could not complete: out of luck\nWhat failed: /],
])('a crash is explained: %s', async (thrown, answer) => {
  vi.spyOn(EXECUTORS, 'tool_help').mockRejectedValue(thrown)
  expect(await answerOf('tool_help', '{}')).toMatch(answer)
})

// This needs the real `tool_help`, so no spy from the tests above may still be in place.
test('the tools of a server can be found by the names that the server shows', async () => {
  const server: McpServerWithTools = { id: '1', name: 'My Server!', tools: [{ name: 'Get Item' }] }
  const callMcpTool = async () => ({ ok: true, output: 'found' })
  const { ctx } = toolContext('/ws', { mcpServers: [server], callMcpTool })
  const { output } = await executeTool('tool_help', '{"category":"mcp"}', ctx)
  expect(output).toContain('mcp__my_server__get_item')
  // The first name is the listed one; the second, with the server's own spelling, is left to
  // `findMcpDefByRawName`.
  for (const name of ['mcp__my_server__get_item', 'mcp__My Server!__Get Item'])
    expect((await executeTool(name, '{}', ctx)).output).toBe('found')
})
