/*
 * Checks the request table, the stream reader and the process handling one by one. The request
 * test runs on faked time, the reader test on bytes in memory, and the last one starts real
 * processes, so it needs a Unix shell at /bin/sh.
 */
import { once } from 'node:events'
import { expect, test, vi } from 'vitest'
import { FrameReader, frame } from './framing.ts'
import { endPeer, startPeer } from './peer.ts'
import { PendingRequests } from './pending.ts'

test('requests are settled once, each by its own number', async () => {
  vi.useFakeTimers()
  const requests = new PendingRequests()
  const [first, second, third] = [1, 2, 3].map(() => requests.open(1000, 'timed out'))
  expect([first?.id, second?.id, third?.id]).toEqual([1, 2, 3])
  expect(requests.resolve(2, null)).toBe(true)
  expect(requests.resolve(2, 'again')).toBe(false)
  await expect(second?.answer).resolves.toBeNull()
  // The third request runs out here too. Nobody awaits its answer, and only the empty catch in
  // `open` keeps that rejection from failing the run.
  vi.advanceTimersByTime(1000)
  await expect(first?.answer).rejects.toThrow('timed out')
  const last = requests.open(1000, 'timed out')
  requests.rejectAll(new Error('gone'))
  await expect(last.answer).rejects.toThrow('gone')
  expect(requests.size).toBe(0)
})

test('messages are found however the stream is cut, and what is none is skipped', () => {
  const stream = Buffer.concat([
    Buffer.from('server is starting\n'),
    frame({ text: 'مرحبا' }),
    Buffer.from('X-Only: 1\r\n\r\n'),
    Buffer.from('content-length: 3\r\nX: y\r\n\r\n{no'),
    frame([]),
    frame(0),
  ])
  const whole = [{ text: 'مرحبا' }, [], 0]
  expect(new FrameReader().read(stream)).toEqual(whole)
  const reader = new FrameReader()
  expect([...stream].flatMap((byte) => reader.read(Buffer.from([byte])))).toEqual(whole)
  expect(() => new FrameReader().read(Buffer.from('Content-Length: 99999999\r\n\r\n'))).toThrow('too long')
})

test('a program goes with its helpers, whether it was asked to or not', async () => {
  // It does not listen to the signal, and its helper neither.
  const stubborn = "trap '' TERM; sleep 60 & echo last words >&2; wait; wait"
  // A signal that a shell ignores stays ignored in what it starts, so the SIGTERM of `endPeer`
  // ends neither process and the test lasts the 1500 ms until the second `killTree`.
  const peer = startPeer('/bin/sh', ['-c', stubborn], { cwd: '/' })
  // Its output is open for as long as anybody could write to it.
  const closed = once(peer.child, 'close')
  await vi.waitFor(() => expect(peer.complaint()).toBe('last words\n'))
  await endPeer(peer)
  // Were `sleep` still running, this would wait up to 60 seconds for the pipes it inherited.
  await closed

  const missing = startPeer('/no/such/program', [], { cwd: '/' })
  expect(await missing.ended).toMatchObject({ error: expect.stringContaining('ENOENT') })
})
