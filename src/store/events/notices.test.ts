/*
 * Events go in through the store, and the rows that come out are compared by text and count alone.
 */
import { beforeEach, expect, test } from 'vitest'
import type { AgentEvent } from '../../../shared/run/events.ts'
import { openConversation, receive, rows } from '../../../test/support/page/conversation.ts'

beforeEach(() => openConversation())

test.each(['retry', 'server_error'])('the notices "%s" of one call have one row, which counts', (kind) => {
  const retry = (text: string): AgentEvent => ({ type: 'sys_notice', kind, text })
  receive(retry('again in 1 s'), { type: 'sys_notice', kind: 'slow_provider', text: 'slow' })
  // The slow notice in between does not end the counting: times goes from unset to 2, then to 3,
  // although the last text is repeated.
  receive(retry('again in 2 s'), retry('again in 2 s'))
  const calls = { type: 'tool_start', toolCallId: 'c', name: 'read_file', args: {} } as const
  // The tool row does end it, so the same kind then gets a new row without a count.
  receive(calls, retry('later'))
  expect(rows().map(({ content, times }) => [content, times])).toEqual([
    ['again in 2 s', 3],
    ['slow', undefined],
    ['{}', undefined],
    ['later', undefined],
  ])
})
