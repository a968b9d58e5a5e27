import { expect, test, vi } from 'vitest'
import { noteTurnFileWrite, turnWroteFiles } from './turnWrites.ts'

test('a session has written in its turn for twenty minutes, and the busiest 64 sessions are known', () => {
  vi.useFakeTimers()
  for (let i = 0; i < 64; i++) noteTurnFileWrite(`s${i}`)
  noteTurnFileWrite('s0')
  noteTurnFileWrite('')
  expect(['s0', 's1', 's2', ''].map(turnWroteFiles)).toEqual([true, false, true, true])
  vi.advanceTimersByTime(20 * 60_000 + 1)
  expect(turnWroteFiles('s0')).toBe(false)
})
