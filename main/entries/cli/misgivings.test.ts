/*
 * Feeds hand-made events to the two watches and compares the lines they return. Time is a variable
 * that the test moves, so no real waiting takes place.
 */
import { expect, test } from 'vitest'
import type { AgentEvent } from '../../../shared/run/events.ts'
import { answerWatch, silenceWatch } from './misgivings.ts'

const said = (text: string): AgentEvent => ({ type: 'text_delta', text })
const ended = (stopReason: string) => ({ type: 'message_end', stopReason }) as AgentEvent
const called: AgentEvent = { type: 'tool_start', toolCallId: 'c', name: 'read_file', args: {} }

test.each<[string, AgentEvent[], string]>([
  ['an answer', [said('Done.'), ended('end_turn')], ''],
  ['no answer', [said('I look.'), called, said(' \n'), ended('end_turn')], 'The model gave no answer.'],
  [
    'a cut answer',
    [said('Half'), ended('max_tokens')],
    'The answer was cut off: it reached the output limit.',
  ],
  ['a failure, which speaks for itself', [ended('error')], ''],
])('%s', (_, events, fault) => {
  // One watch sees the whole list in order, but just its reply to the last event counts.
  expect(events.map(answerWatch()).at(-1)).toBe(fault)
})

test('a silent model is named, ever more rarely', () => {
  let now = 0
  const watch = silenceWatch('m1', () => now)
  const linesAfter = (...seconds: number[]) =>
    seconds.map((at) => {
      now = at * 1000
      return watch({ type: 'heartbeat', phase: 'streaming' })
    })
  // The line at 5 s doubles the patience to 10 s, so 6 s stays quiet and 10 s speaks again.
  expect(linesAfter(1, 5, 6, 10)).toEqual(['', '… waiting for m1 (5s)', '', '… waiting for m1 (10s)'])
  watch(said('Hello'))
  watch({ type: 'sys_notice', kind: 'retry', text: 'again' })
  // The text at 10 s started the silence anew and the notice did not: 14 s is 4 s of it, 15 s is 5
  // s.
  expect(linesAfter(14, 15)).toEqual(['', '… waiting for m1 (5s)'])
})
