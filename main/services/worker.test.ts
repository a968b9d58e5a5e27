import { expect, test } from 'vitest'
import { openThread, runWorker } from './worker.ts'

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

test('a thread that stays remembers, and one that dies is replaced', async () => {
  const module = `import { parentPort } from 'node:worker_threads'
    let asked = 0
    parentPort.on('message', ({ id, job }) => {
      if (job === 'die') process.exit()
      if (job === 'count') parentPort.postMessage({ id, value: ++asked })
      if (job === 'fail') parentPort.postMessage({ id, error: 'no' })
    })`
  type Jobs = Record<'count' | 'fail' | 'die' | 'hang', (input: null) => number>
  const thread = openThread<Jobs>(new URL(`data:text/javascript,${encodeURIComponent(module)}`))
  expect([await thread.ask('count', null), await thread.ask('count', null)]).toEqual([1, 2])
  await expect(thread.ask('fail', null)).rejects.toThrow('no')

  const stop = new AbortController()
  const hanging = thread.ask('hang', null, stop.signal)
  stop.abort()
  await expect(hanging).rejects.toThrow('Aborted')
  expect(await thread.ask('count', null)).toBe(3)

  await expect(thread.ask('die', null)).rejects.toThrow('ended')
  expect(await thread.ask('count', null)).toBe(1)
  await thread.end()
})
