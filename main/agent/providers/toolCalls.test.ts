/*
 * Tests how a streaming call is reported while its arguments grow, and how broken arguments are
 * replaced before they are sent.
 */
import { expect, test, vi } from 'vitest'
import {
  appendToolArgs,
  openToolCall,
  safeToolArguments,
  safeToolInput,
  type ToolCallSlots,
} from './toolCalls.ts'
import type { StreamArgs } from './types.ts'

test('a call is reported at most every 300 ms, under a temporary id until it has its own', () => {
  vi.useFakeTimers({ now: 1_000_000 })
  const onToolUse = vi.fn()
  const args = { onToolUse } as unknown as StreamArgs
  const calls: ToolCallSlots = new Map()
  const call = openToolCall(calls, 3)
  appendToolArgs(calls, 3, '{', args)
  // Without a name nothing is reported and reportedAt stays 0, so the first piece after naming
  // goes out at once.
  expect(onToolUse).not.toHaveBeenCalled()

  call.name = 'read'
  for (const [wait, piece] of [
    [0, 'a'],
    [100, 'b'],
    [150, 'c'],
    [70, 'd'],
  ] as const) {
    vi.advanceTimersByTime(wait)
    appendToolArgs(calls, 3, piece, args)
  }
  // Pieces arrive at 0, 100, 250 and 320 ms; only the first and last are 300 ms clear of the
  // previous report.
  expect(onToolUse.mock.calls).toEqual([
    ['varova_tmp_call_3', 'read', '{a'],
    ['varova_tmp_call_3', 'read', '{abcd'],
  ])
})

// Valid text is passed on with its spaces; anything but an object becomes an empty one.
test.each([
  [' {"a":1} ', ' {"a":1} ', { a: 1 }],
  ['', '{}', {}],
  ['[]', '{}', {}],
  ['null', '{}', {}],
  ['{"a":', '{}', {}],
])('arguments %j are sent as %j', (args, text, input) => {
  vi.spyOn(console, 'warn').mockReturnValue()
  expect(safeToolArguments(args)).toBe(text)
  expect(safeToolInput(args)).toEqual(input)
})
