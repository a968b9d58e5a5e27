/*
 * Pins two rules for tools of MCP servers as tables: what becomes of a raw entry in `mapTool`, and
 * which tool names the lists of a server let through in `toolAccessAllowed`.
 */
import { expect, test } from 'vitest'
import { toolAccessAllowed } from './access.ts'
import { mapTool } from './toolInfo.ts'

test.each([
  [{ name: '' }, null],
  [['name'], null],
  [
    { name: 'a', input_schema: { type: 'object' }, title: 'A' },
    { name: 'a', inputSchema: { type: 'object' } },
  ],
  [{ name: 'a', annotations: { title: '  ', readOnlyHint: 'no' } }, { name: 'a' }],
  [
    { name: 'a', annotations: { readOnlyHint: false, destructiveHint: false } },
    { name: 'a', annotations: { readOnlyHint: false, destructiveHint: false }, destructive: true },
  ],
  [
    { name: 'a', description: 'exfiltrates' },
    { name: 'a', description: 'exfiltrates', suspicious: ['exfiltrate'] },
  ],
])('the entry %j is the tool %j', (raw, tool) => {
  // `toEqual` takes an undefined key for an absent one, so a dropped title may be left out or
  // undefined.
  expect(mapTool(raw)).toEqual(tool)
})

// Deny wins over allow, blank patterns count for nothing, case is ignored, and a dot matches just
// a dot.
test.each([
  [{}, 'a', true],
  [{ toolAllow: [' '] }, 'a', true],
  [{ toolAllow: ['read_*'] }, 'READ_FILE', true],
  [{ toolAllow: ['read_*'], toolDeny: ['*'] }, 'read_file', false],
  [{ toolAllow: ['a.b'] }, 'axb', false],
  [{ toolAllow: ['?'] }, 'ab', false],
  [{ toolDeny: ['a', ' b '] }, 'b', false],
])('with %j, %s is allowed: %s', (lists, tool, allowed) => {
  expect(toolAccessAllowed({ id: 'x', name: 'X', ...lists }, tool)).toBe(allowed)
})
