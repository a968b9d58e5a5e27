/*
 * Pins the recap's Markdown line by line for a filled session, and its placeholders for an empty
 * one. Both tests call the pure builder with a null goal, so neither needs a stored session.
 */
import { expect, test } from 'vitest'
import type { ChatMessage, SessionRecord } from '../../../../shared/session.ts'
import { buildSessionRecap } from './recap.ts'

/**
 * Months count from 0 in `Date.UTC`, so the 2 is March. The empty title makes the recap fall back
 * to the id.
 */
const session: SessionRecord = {
  id: 's1',
  title: '',
  createdAt: 0,
  updatedAt: Date.UTC(2026, 2, 1, 9, 30),
  messageCount: 0,
  messages: [],
  todos: [],
  totalTokens: 0,
  totalCostUsd: 0,
}
const asks = (content: string): ChatMessage => ({ id: '1', role: 'user', content, timestamp: 1 })
const edits = (toolName: string, path: string): ChatMessage => ({
  id: '2',
  role: 'tool',
  kind: 'tool_call',
  toolName,
  content: JSON.stringify({ path }),
  timestamp: 1,
})

test('the recap of a session', () => {
  // The command `/plan` counts as a message but not as input, so the goal is the login form.
  // `multi_edit` is not tallied, which keeps `c.ts` out of the list.
  const messages = [
    asks('/plan'),
    asks('Add a\n login form'),
    edits('edit_file', 'b.ts'),
    edits('write_file', 'a.ts'),
    edits('write_file', 'a.ts'),
    edits('multi_edit', 'c.ts'),
  ]
  const todos = [
    { id: '1', content: 'Form', status: 'completed' as const },
    { id: '2', content: 'Tests', status: 'pending' as const },
  ]
  const recap = buildSessionRecap(
    { ...session, title: 'Login', messages, todos, totalTokens: 1_234_567, totalCostUsd: 0.5 },
    null,
  )
  expect(recap.split('\n')).toEqual([
    '# Session recap — Login',
    '- Date: 2026-03-01 09:30',
    '- Messages: 6',
    '- Engine: v3.1.0-engine',
    '## Goal',
    'Add a login form',
    '## Steps done',
    '- [x] Form',
    '- [ ] Tests',
    '## Files touched',
    '- `a.ts` (2 edits)',
    '- `b.ts` (1 edit)',
    '## Decisions & key input',
    '- Add a login form',
    '## Usage',
    '- Tokens: 1,234,567',
    '- Cost: $0.5000',
  ])
})

test('an empty session says what it has not', () => {
  // The `s` flag lets `.*` run across lines, so the pattern also checks the order of the
  // placeholders.
  expect(buildSessionRecap(session, null)).toMatch(
    /^# Session recap — s1\n.*_\(no explicit goal\)_.*_\(no todo list was kept\)_.*_\(no files were modified\)_.*_\(none recorded\)_/s,
  )
})
