/*
 * Runs readSseLines on responses made in memory. The tests cover how lines are put together from
 * pieces, when silence ends a read, what an answer that is no stream fails with, and that a
 * failing reader cancels the body.
 */
import { expect, test, vi } from 'vitest'
import { readSseLines } from './sse.ts'

type Sink = ReadableStreamDefaultController<Uint8Array>

const stream = (start: (sink: Sink) => void) => new Response(new ReadableStream({ start }))

/**
 * Strings are encoded here, while bytes go in as they are, so that a test can cut within a
 * character.
 */
async function payloads(...chunks: (string | Uint8Array)[]) {
  const found: string[] = []
  const response = stream((sink) => {
    for (const chunk of chunks)
      sink.enqueue(typeof chunk === 'string' ? new TextEncoder().encode(chunk) : chunk)
    sink.close()
  })
  await readSseLines(response, (payload) => found.push(payload))
  return found
}

test('delivers each data line once, however the bytes are cut', async () => {
  // The last line has no line feed, so its payload comes out only after the stream has closed.
  const text = '\uFEFFdata: é1\r\nevent: x\n: alive\n\n  data:2 \ndata:\ndata:   [DONE]'
  const expected = ['é1', '2', '', '[DONE]']
  expect(await payloads(text)).toEqual(expected)
  const bytes = new TextEncoder().encode(text)
  // One byte at a time splits "é" and the byte order mark, which the decoder has to hold until
  // they are whole.
  expect(await payloads(...Array.from(bytes, (byte) => Uint8Array.of(byte)))).toEqual(expected)
})

test('a stream that stalls fails, while any sign of life keeps it open', async () => {
  vi.useFakeTimers()
  // Must stand before the read begins, as that is when the idle time is looked up.
  vi.stubEnv('VAROVA_SSE_IDLE_MS', '2000')
  const alive = vi.fn()
  const response = stream((sink) => {
    for (const at of [1500, 3000, 4500])
      setTimeout(() => sink.enqueue(new TextEncoder().encode(': alive\n')), at)
  })
  const started = Date.now()
  // Caught at once, because the read fails while the timers run, before anything awaits it.
  const read = readSseLines(response, () => {}, alive).catch((error) => [error.message, Date.now() - started])
  await vi.runAllTimersAsync()
  // The last sign of life comes at 4500 ms, and 2000 ms of silence after it make 6500.
  expect(await read).toEqual([
    'Stream stalled (no data for 2s) — connection dropped by the provider/proxy.',
    6500,
  ])
  expect(alive).toHaveBeenCalledTimes(3)
})

test.each([
  ['{"error": {"message": "No such model"}}', 'No such model'],
  ['<html><style>a{}</style><h1>Log  in</h1>', 'Log in'],
  ['\n{"choices": [{"message": {"content": "Hi"}}]}', '{"choices": [{"message": {"content": "Hi"}}]}'],
])('an answer that is no stream fails with its words: %s', async (body, words) => {
  // The first piece is enough to see that this is no stream, but the expected words reach into the
  // second.
  await expect(payloads(body.slice(0, 5), body.slice(5))).rejects.toThrow(`not answer like a model: ${words}`)
})

test('a reader that throws stops the stream', async () => {
  const cancel = vi.fn()
  // Never closes by itself, so what ends the read is the error from the reader.
  const body = new ReadableStream({
    start: (sink) => sink.enqueue(new TextEncoder().encode('data: 1\n')),
    cancel,
  })
  const stop = () => {
    throw new Error('enough')
  }
  await expect(readSseLines(new Response(body), stop)).rejects.toThrow('enough')
  expect(cancel).toHaveBeenCalled()
})
