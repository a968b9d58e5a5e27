import { beforeEach, expect, test, vi } from 'vitest'
import { mapLimited, sleepAbortable, takingTurns, withTimeout } from './async.ts'

beforeEach(() => void vi.useFakeTimers())

test('a wait ends with its time, or at once with the signal', async () => {
  const abort = new AbortController()
  const done = sleepAbortable(1000, abort.signal)
  await vi.advanceTimersByTimeAsync(1000)
  await expect(done).resolves.toBeUndefined()

  const cut = sleepAbortable(1000, abort.signal)
  abort.abort()
  await expect(cut).rejects.toThrow('Aborted')
  await expect(sleepAbortable(1000, abort.signal)).rejects.toThrow('Aborted')
  expect(vi.getTimerCount()).toBe(0)
})

test('work that takes too long fails with the message, work in time with its own outcome', async () => {
  const giveUp = vi.fn()
  const late = withTimeout(new Promise(() => {}), 1000, 'too long', giveUp)
  const failed = expect(late).rejects.toThrow('too long')
  await vi.advanceTimersByTimeAsync(1000)
  await failed
  expect(giveUp).toHaveBeenCalledOnce()

  await expect(withTimeout(Promise.resolve(1), 1000, 'too long')).resolves.toBe(1)
  await expect(withTimeout(Promise.reject(new Error('own')), 1000, 'too long')).rejects.toThrow('own')
  expect(vi.getTimerCount()).toBe(0)
})

test('a slow item holds up nobody but itself, and after a failure nothing more begins', async () => {
  const begun: number[] = []
  const work = async (ms: number) => {
    begun.push(ms)
    await sleepAbortable(ms, new AbortController().signal)
    if (ms === 13) throw new Error('unlucky')
    return ms * 2
  }
  const all = mapLimited([100, 10, 20, 30], 2, work)
  await vi.advanceTimersByTimeAsync(31)
  expect(begun).toEqual([100, 10, 20, 30])
  await vi.advanceTimersByTimeAsync(69)
  await expect(all).resolves.toEqual([200, 20, 40, 60])

  begun.length = 0
  const failed = expect(mapLimited([13, 20, 30], 2, work)).rejects.toThrow('unlucky')
  await vi.advanceTimersByTimeAsync(100)
  await failed
  expect(begun).toEqual([13, 20])
})

test('work that takes turns never overlaps, and a failure holds up nobody', async () => {
  const inTurn = takingTurns()
  const said: string[] = []
  const piece = (name: string) =>
    inTurn(async () => {
      said.push(`${name} begins`)
      await sleepAbortable(10, new AbortController().signal)
      said.push(`${name} ends`)
      if (name === 'a') throw new Error('own')
      return name
    })
  const [a, b] = [piece('a'), piece('b')]
  const failed = expect(a).rejects.toThrow('own')
  await vi.advanceTimersByTimeAsync(20)
  await failed
  await expect(b).resolves.toBe('b')
  expect(said).toEqual(['a begins', 'a ends', 'b begins', 'b ends'])
})
