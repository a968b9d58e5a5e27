/*
 * Tests the hooks for loading, polling, actions and short-lived marks on a fake clock, so that
 * each moment can be set to the millisecond without waiting. `after` gives answers that come late,
 * and `settle` moves the clock within `act`, so that state changes have been applied before
 * anything is expected.
 */
import { act, renderHook } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { useToasts } from '../lib/toasts.ts'
import { useActions } from './useActions.ts'
import { useFlash } from './useFlash.ts'
import { useLoad } from './useLoad.ts'
import { usePoll } from './usePoll.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/**
 * With 0 it only lets promises that are ready go through, which is enough for a rejection.
 */
const settle = (ms = 0) => act(() => vi.advanceTimersByTimeAsync(ms))
const after = <T,>(ms: number, value: T) => new Promise<T>((done) => setTimeout(done, ms, value))

test('the answer to the newest question wins, and a failure keeps it', async () => {
  const load = (name: string) =>
    name === 'broken' ? Promise.reject(new Error('gone')) : after(name === 'slow' ? 50 : 10, name)
  const { result, rerender } = renderHook(({ name }) => useLoad(() => load(name), [name]), {
    initialProps: { name: 'slow' },
  })
  rerender({ name: 'quick' })
  // `quick` answers after 10 ms and `slow` after 50, so by now the older question has been
  // answered last and must not have won.
  await settle(100)
  expect(result.current).toMatchObject({ data: 'quick', error: null, loading: false })
  rerender({ name: 'broken' })
  await settle()
  expect(result.current).toMatchObject({ data: 'quick', error: 'gone', loading: false })
})

test('a poll waits for its answer before it asks again, and ends with its component', async () => {
  const load = vi.fn(() => after(30, 'x'))
  const { unmount } = renderHook(() => usePoll(load, 20))
  await settle(30)
  // The answer comes at 30 ms and the pause is 20, so the next call is due at 50. At 49 there is
  // still one.
  await settle(19)
  expect(load).toHaveBeenCalledTimes(1)
  await settle(1)
  expect(load).toHaveBeenCalledTimes(2)
  // The second answer is still on its way here; it must not start a third call.
  unmount()
  await settle(500)
  expect(load).toHaveBeenCalledTimes(2)
})

test('an action is busy until it ends, and a toast says how it went', async () => {
  const { result } = renderHook(useActions)
  act(() => void result.current.run('save', () => after(10, null), 'Saved'))
  expect(result.current.busy).toBe('save')
  await settle(10)
  act(() => void result.current.run('test', () => Promise.reject(new Error('boom')), 'Works'))
  await settle()
  expect(result.current.busy).toBeNull()
  expect(useToasts.getState().map(({ severity, title }) => [severity, title])).toEqual([
    ['success', 'Saved'],
    ['error', 'boom'],
  ])
})

test('a mark set again lasts as long again', async () => {
  const { result } = renderHook(() => useFlash<string>(100))
  const copied = () => result.current[0]
  act(() => result.current[1]('a'))
  await settle(80)
  // Set again at 80 ms, the mark now lasts until 180: it is there at 160 and gone 20 later.
  act(() => result.current[1]('a'))
  await settle(80)
  expect(copied()).toBe('a')
  await settle(20)
  expect(copied()).toBeNull()
})
