/*
 * Checks when a user's words count as a request for an MCP tool, and whose words those are. Each
 * sentence runs through name resolution against two sample servers and then through the matching
 * of aliases and phrases. The other tests pin the alias list itself and the filter that picks the
 * user's own rows out of a conversation.
 */
import { expect, test } from 'vitest'
import type { McpServerWithTools } from '../../../../shared/mcp.ts'
import type { ChatMessage } from '../../../../shared/session.ts'
import { mcpNameAliases } from './mcpAliases.ts'
import { isAskedFor, resolveMcpTool, userText } from './mcpOptIn.ts'

const SERVERS: McpServerWithTools[] = [
  { id: '1', name: 'Weather Tools', tools: [{ name: 'read' }, { name: 'Get Forecast' }] },
  { id: '2', name: 'سلام', tools: [{ name: 'greet_people' }] },
]

// "read" has four letters, too few for aliases of a tool's name, so it matches just as the called
// name or through its server. The phrase pattern stops at a full stop, which is why "use it. mcp
// is installed" asks for nothing.
test.each([
  ['read', 'What does the weather say?', true],
  ['read', 'وذر تولس', false],
  ['read', 'افتح وتهر من فضلك', true], // the name as it sounds, written in Arabic
  ['read', 'Please read it.', true],
  ['Get Forecast', 'Give me the forecast.', true],
  ['mcp__weather_tools__get_forecast', 'Give me the forecast.', true],
  ['greet_people', 'Ask slam to do it.', true], // and the other way round
  ['greet_people', 'Say hello.', false],
  ['greet_people', 'Please use the mcp server to fetch it', true],
  ['greet_people', 'use it. mcp is installed', false],
  ['greet_people', 'استخدم السيرفر', true],
  ['mcp__a__b', 'Say hello.', false],
])('%s after %j: %s', (name, text, asked) => {
  expect(isAskedFor(text, name, resolveMcpTool(name, SERVERS))).toBe(asked)
})

test('short names would be found in any text', () => {
  expect(mcpNameAliases('ab')).toEqual([])
  expect(mcpNameAliases('Weather Tools')).toEqual([
    'weather tools',
    'weathertools',
    'وتهرتلس',
    'weather',
    'وتهر',
    'tools',
    'تلس',
  ])
})

test('the summary of a compaction never speaks for the user, nor does any other word of the engine', () => {
  // The default content would pass as a request for MCP, so a row that slipped through the filter
  // would open the gate.
  const row = (more: Partial<ChatMessage>): ChatMessage => ({
    id: '1',
    role: 'user',
    content: '[Compacted context]\nuse mcp',
    timestamp: 1,
    ...more,
  })
  const rows = [
    row({ from: 'engine' }),
    row({}), // of a session that was saved before rows said whose words they hold
    row({ role: 'assistant', content: 'use mcp' }),
    row({ from: 'user', content: ' [Active goal] is what my notes say. ' }),
  ]
  // The last row stays although it starts with a bracketed heading, because its origin is given as
  // the user; its outer spaces are trimmed.
  expect(userText(rows)).toBe('[Active goal] is what my notes say.')
})
