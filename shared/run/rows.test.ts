import { expect, test } from 'vitest'
import type { ChatMessage } from '../session.ts'
import { isPrompt, isTyped, originOf } from './rows.ts'

const row = (more: Partial<ChatMessage>): ChatMessage => ({
  id: '1',
  role: 'user',
  content: 'Hi',
  timestamp: 1,
  ...more,
})

test.each<[string, Partial<ChatMessage>, string]>([
  ['a message', {}, 'user'],
  ['a message that says it itself', { from: 'user', content: '[Active goal] is on my list' }, 'user'],
  ['a command and its reply', { id: 'sys:1' }, 'aside'],
  ['a summary that covers rows', { content: 'So far', covers: '0' }, 'engine'],
  ['a summary by its words', { content: '\n[Compacted context]\nSo far' }, 'engine'],
  ['a reply', { role: 'assistant' }, 'engine'],
])('%s: the words of %j are of the %s', (_, more, origin) => {
  expect(originOf(row(more))).toBe(origin)
})

test('what was sent into a run is typed, but begins no turn', () => {
  const steer = row({ model: 'steer' })
  expect([isTyped(steer), isPrompt(steer), isPrompt(row({}))]).toEqual([true, false, true])
})
