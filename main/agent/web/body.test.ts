import { expect, test } from 'vitest'
import { readBodyCapped, readBodyWithin } from './body.ts'

test('a body is read up to the limit, in whole letters, and no further', async () => {
  const cancelled: boolean[] = []
  const endless = () =>
    new Response(
      new ReadableStream({
        pull: (stream) => stream.enqueue(new TextEncoder().encode('aé')),
        cancel: () => void cancelled.push(true),
      }),
    )
  expect(await readBodyCapped(endless(), 5)).toEqual({ text: 'aéa', bytes: 5, truncated: true })
  expect(cancelled).toEqual([true])
  expect(await readBodyCapped(new Response('aéa'), 4)).toEqual({ text: 'aéa', bytes: 4, truncated: false })
  expect(await readBodyCapped(new Response(null), 4)).toEqual({ text: '', bytes: 0, truncated: false })
})

test('a whole body is one that ends in time', async () => {
  const [whole, cut] = await Promise.all([5, 4].map((cap) => readBodyWithin(new Response('hello'), cap)))
  expect([Buffer.concat(whole ?? []).toString(), cut]).toEqual(['hello', null])
})
