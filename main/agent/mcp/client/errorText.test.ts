/*
 * Checks how failures of one stdio server and one remote server are worded for the reader. Each
 * case feeds a raw text or an answer error through the formatter and compares the whole sentence,
 * or the hint at its end.
 */
import { expect, test } from 'vitest'
import { McpAnswerError } from './contract.ts'
import { mcpFriendlyError, withoutOwnSecrets } from './errorText.ts'

const server = { id: 'x', name: 'X', env: { KEY: 'abc123' }, headers: { Authorization: 'Bearer tok-9' } }
/**
 * Must match the hint in the rules word for word: a text that already holds a known hint gets no
 * second one.
 */
const crashed =
  'the server crashed — open Settings → MCP → Test to read its stderr and check its command/args'
const missing =
  'the command was not found — install it (or use its full path) in Settings → MCP; on Windows .cmd shims are wrapped automatically'

// In the second row the colour code, the `\r` and the blank line go and "boom" is quoted, yet the
// hint comes from "Traceback" further down, since rules search the whole text.
test.each([
  ['', 'MCP "X" (stdio): the connection failed — open Settings → MCP → Test to see the server’s stderr'],
  ['\x1b[31m\r\n  boom  \nTraceback', `MCP "X" (stdio): boom — ${crashed}`],
  ['MCP x timed out', /^MCP x timed out — the server did not respond in time/],
  ['no seat for "X" (stdio)', 'no seat for "X" (stdio)'],
  ['a'.repeat(421), `MCP "X" (stdio): ${'a'.repeat(420)}… [truncated]`],
  [`spawn x ENOENT — ${missing}`, `MCP "X" (stdio): spawn x ENOENT — ${missing}`],
  ['error: 403 Forbidden', /access denied — check this server’s permissions$/],
])('the failure %j is told as %j', (text, told) => {
  expect(mcpFriendlyError(server, new Error(text))).toEqual(
    typeof told === 'string' ? told : expect.stringMatching(told),
  )
})

test('what a server answers keeps all its lines, and no hint speaks of the way to it', () => {
  const told = (text: string) => mcpFriendlyError(server, new McpAnswerError(text))
  const noFile = "ENOENT: no such file or directory, open '/a'\nTry another."
  expect(told(noFile)).toBe(`MCP "X" (stdio): ${noFile}`)
  expect(told('Unauthorized')).toMatch(/ — authentication failed — sign in/)
  expect(told('x'.repeat(5000))).toHaveLength('MCP "X" (stdio): … [truncated]'.length + 4000)
})

test('a missing page of a remote server is no missing command', () => {
  // "not found" also fits the earlier rule for commands, which is skipped for remote servers.
  const remote = { id: 'r', name: 'R', transport: 'http' } as const
  expect(mcpFriendlyError(remote, 'HTTP 404 not found')).toMatch(/the endpoint was not found/)
})

test('what a server prints is shown without its own keys', () => {
  expect(withoutOwnSecrets(server, 'bad KEY abc123, token tok-9')).toBe(
    'bad KEY [REDACTED], token [REDACTED]',
  )
})
