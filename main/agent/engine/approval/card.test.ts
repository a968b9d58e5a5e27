/*
 * Checks the detail text that cardOf builds for memory writes and for calls to a server.
 */
import { expect, test } from 'vitest'
import { cardOf } from './card.ts'

test('a change of a file is shown as one, and a sentence for the memory as it is', () => {
  const shown = (payload: { path?: string; newText: string }) =>
    cardOf({ kind: 'write', title: 'Keep', detail: 'Use tabs', payload, reason: 'memory' }, '/w', false)
      .detail
  // With a path the write becomes a diff whose header is relative to /w; without one the detail
  // stays as it is.
  expect(shown({ path: '/w/.varova/dna.json', newText: 'Use tabs' })).toMatch(/^--- a\/\.varova\/dna\.json\n/)
  expect(shown({ newText: 'Use tabs' })).toBe('Use tabs')
})

test('a call to a server shows what it sends', () => {
  const asked = { kind: 'mcp', title: 'MCP tool call', detail: 'B → search', payload: {} } as const
  const shown = (sent: Record<string, unknown>) => cardOf({ ...asked, sent }, '/w', false).detail
  // U+202E is spelt out instead of turning the text round, and an empty `sent` adds no braces.
  expect(shown({ q: 'my\u202eyek' })).toBe('B → search\n\n{\n  "q": "my⟨U+202E⟩yek"\n}')
  expect(shown({})).toBe('B → search')
})
