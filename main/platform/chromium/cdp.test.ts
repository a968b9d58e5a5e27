/*
 * Checks connect with in-memory streams in the browser's place: one test feeds it answers and
 * events, the other ends the incoming stream while a call is open.
 */
import { PassThrough } from 'node:stream'
import { expect, test } from 'vitest'
import { connect } from './cdp.ts'

test('answers and events find their way, however the stream cuts them', async () => {
  const [out, incoming] = [new PassThrough(), new PassThrough()]
  const connection = connect(out, incoming)
  const heard: unknown[] = []
  connection.browser.on('Target.targetDestroyed', (event) => heard.push(event))
  // The message below carries no sessionId, so this listener must stay silent.
  connection.session('a').on('Target.targetDestroyed', () => heard.push('of another session'))
  const version = connection.browser.send('Browser.getVersion')
  const refused = connection.session('a').send('Page.reload', {})

  // The answers come in the reverse order of the calls, so only the id can match them.
  const messages = [
    { method: 'Target.targetDestroyed', params: { targetId: 'ä' } },
    { id: 2, error: { message: 'No page' } },
    { id: 1, result: { product: 'Chrome' } },
  ]
  const bytes = Buffer.from(messages.map((message) => `${JSON.stringify(message)}\0`).join(''))
  // Single bytes also split the 'ä', two bytes in UTF-8, which survives only if the parts are
  // joined before decoding.
  for (const byte of bytes) incoming.write(Buffer.of(byte))
  await expect(refused).rejects.toThrow('No page')
  expect(await version).toEqual({ product: 'Chrome' })
  expect(heard).toEqual([{ targetId: 'ä' }])
  expect(String(out.read())).toBe(
    '{"id":1,"method":"Browser.getVersion"}\0{"id":2,"method":"Page.reload","params":{},"sessionId":"a"}\0',
  )
})

test('when the browser ends, nobody waits for an answer any longer', async () => {
  const incoming = new PassThrough()
  const { browser } = connect(new PassThrough(), incoming)
  const waiting = browser.send('Browser.getVersion')
  incoming.destroy()
  await expect(waiting).rejects.toThrow('BROWSER_GONE')
  // A call made after the end must fail too, rather than wait forever.
  await expect(browser.send('Browser.getVersion')).rejects.toThrow('BROWSER_GONE')
})
