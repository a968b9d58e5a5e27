import { expect, test } from 'vitest'
import type { ChatMessage } from '../../../../shared/session.ts'
import { testRun } from '../../../../test/support/testRun.ts'
import { enqueueUserMessage } from '../session/queue.ts'
import { openConversation } from './conversation.ts'

const row = (role: ChatMessage['role'], content: string): ChatMessage => ({
  id: content,
  role,
  content,
  timestamp: 1,
})

test.each([
  ['before what is asked now', [row('user', 'Now this')], ['First', 'Done', 'waited', 'Now this']],
  ['last, when nothing is asked', [], ['First', 'Done', 'waited']],
])('a message left in the queue stands %s', async (_, asked, expected) => {
  const { run } = testRun()
  run.params.messages = [row('user', 'First'), row('assistant', 'Done'), ...asked]
  enqueueUserMessage(run.params.sessionId, 'waited')
  const texts = (await openConversation(run)).map((message) => ('text' in message ? message.text : ''))
  expect(texts.map((text) => text.replace(/^\[.*\] /, ''))).toEqual(expected)
})
