/*
 * Checks which event firstStopped resolves with, and that isStop accepts only a real stop, without
 * a debugger or a real wait.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { DapClient, type DapEvent } from './client.ts'
import { firstStopped, isStop, STOP_WAIT_MS } from './stops.ts'

afterEach(() => {
  vi.useRealTimers()
})

test.each([
  ['stopped', true],
  ['terminated', false],
  ['__disconnected', false],
])('"%s" ends the wait for a stop; is it one: %s', async (event, expected) => {
  const client = new DapClient()
  const listeners: ((event: DapEvent) => void)[] = []
  // The event name is dropped here. firstStopped registers one and the same listener for its
  // events, so the first one collected can take whichever event the case names.
  vi.spyOn(client, 'on').mockImplementation((_, listener) => void listeners.push(listener))
  const heard = firstStopped(client)
  listeners[0]?.({ event })
  expect([(await heard)?.event, isStop(await heard)]).toEqual([event, expected])
})

test('a program that runs on is not taken for one that has ended', async () => {
  // The fake clock has to be in place before firstStopped sets its timer, or advancing it would
  // not reach that timer.
  vi.useFakeTimers()
  const heard = firstStopped(new DapClient())
  vi.advanceTimersByTime(STOP_WAIT_MS)
  expect(await heard).toBeNull()
})
