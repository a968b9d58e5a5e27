import { expect, test } from 'vitest'
import { runWorker } from './worker.ts'

const run = (code: string, signal: AbortSignal, onMessage: (message: number) => void) =>
  runWorker(code, { data: 20, timeoutMs: 60_000, signal, onMessage })

test('a thread answers, also when it is stopped in the middle of a search', async () => {
  const { signal } = new AbortController()
  const double =
    "import { parentPort, workerData } from 'node:worker_threads'; parentPort.postMessage(workerData * 2)"
  const heard: number[] = []
  expect(await run(double, signal, (message) => heard.push(message))).toBe('done')

  const stop = new AbortController()
  const endless = `${double}; /(a+)+$/.test('${'a'.repeat(60)}!')`
  expect(
    await run(endless, stop.signal, (message) => {
      heard.push(message)
      stop.abort()
    }),
  ).toBe('stopped')
  expect(heard).toEqual([40, 40])
  await expect(run('throw new Error("no")', signal, () => {})).rejects.toThrow('no')
})
