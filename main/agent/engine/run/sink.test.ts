/*
 * Checks the sink on its own, with a caller that only records: how small pieces of text are
 * gathered, in what order events leave, what is dropped as a repeat or after closing, and that a
 * caller which throws does no harm.
 */
import { expect, test, vi } from 'vitest'
import type { AgentEvent } from '../../../../shared/run/events.ts'
import { createRunSink } from './sink.ts'

function recorded() {
  const events: AgentEvent[] = []
  const sink = createRunSink({ send: (event) => events.push(event) })
  return { sink, events }
}

const text = (words: string): AgentEvent => ({ type: 'text_delta', text: words })
const think = (words: string): AgentEvent => ({ type: 'think_delta', text: words })
const notice = (kind: string, words: string): AgentEvent => ({ type: 'sys_notice', kind, text: words })

test('a character every millisecond leaves as one event every 20 ms', () => {
  vi.useFakeTimers()
  const { sink, events } = recorded()
  for (let i = 0; i < 100; i++) {
    sink.emit(text('x'))
    vi.advanceTimersByTime(1)
  }
  // The first character starts a wait of 20 ms, in which 20 characters gather; 100 characters over
  // 100 ms thus make five events.
  expect(events).toEqual(Array.from({ length: 5 }, () => text('x'.repeat(20))))
})

test('200 characters leave at once, in the order of the model', () => {
  const { sink, events } = recorded()
  sink.emit(think('a'.repeat(100)))
  sink.emit(think('b'.repeat(50)))
  // 100 and 50 characters are still under the limit, and an empty piece does not push them out.
  // The next 60 bring the total to 210, and all of it leaves: neighbours of one kind joined, the
  // two kinds apart.
  sink.emit(text(''))
  expect(events).toEqual([])
  sink.emit(text('c'.repeat(60)))
  expect(events).toEqual([think('a'.repeat(100) + 'b'.repeat(50)), text('c'.repeat(60))])
})

test('nothing overtakes the words before it, and after the end only late findings get out', () => {
  vi.useFakeTimers()
  const { sink, events } = recorded()
  sink.emit(text('Done.'))
  sink.emit({ type: 'turn_end' })
  // Still held back when the sink closes. Its timer fires in `runAllTimers`, and the check behind
  // the batcher drops it then.
  sink.emit(text('waiting'))
  sink.close()
  expect(sink.emit(notice('hook', 'late'))).toBe(false)
  sink.sendError('late', 'unknown')
  vi.runAllTimers()
  expect(sink.emit({ type: 'dna_updated', reason: 'extraction' })).toBe(true)
  expect(events).toEqual([text('Done.'), { type: 'turn_end' }, { type: 'dna_updated', reason: 'extraction' }])
})

test('a notice is told once, and a run has one error', () => {
  const { sink, events } = recorded()
  // Repeats are told by kind and trimmed text, so the second `sys` line is dropped and the `gate`
  // line is not. What is sent keeps its line breaks.
  sink.notice('sys', '\nhello\n')
  sink.notice('sys', 'hello')
  sink.notice('gate', 'hello')
  sink.sendError('first', 'network')
  sink.sendError('second', 'unknown')
  expect(events).toEqual([
    notice('sys', '\nhello\n'),
    notice('gate', 'hello'),
    { type: 'error', message: 'first', code: 'network' },
  ])
  expect(sink.errorText).toBe('first')
})

test('a notice speaks the language of its reader', () => {
  const events: AgentEvent[] = []
  const sink = createRunSink({ send: (event) => events.push(event) }, 'ar')
  sink.notice('verify', { en: 'passed', ar: 'نجح' })
  expect(events).toEqual([notice('verify', 'نجح')])
})

test('a caller that always throws is told of, and harms nobody', () => {
  const sink = createRunSink({
    send: () => {
      throw new Error('gone')
    },
  })
  // This text only waits in the batcher; the notice pushes it out and meets the error. Neither
  // call may throw, and the `false` below is how a sender learns of the loss.
  sink.emit(text('lost'))
  sink.notice('sys', 'lost')
  expect(sink.emit({ type: 'turn_end' })).toBe(false)
})
