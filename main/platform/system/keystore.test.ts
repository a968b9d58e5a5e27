/*
 * Checks that the key outlives a restart and that a store in doubt is not written to. The fake
 * store keeps its text in a closure, so two keystores on the same store act as two runs of the
 * program.
 */
import { expect, test, vi } from 'vitest'
import { createKeystore } from './keystore.ts'

function storeWith(stored: string | null) {
  return {
    name: 'ring',
    read: vi.fn(async () => stored),
    write: vi.fn(async (secret: string) => {
      stored = secret
    }),
  }
}

test('a text comes back after a restart, and no changed one is accepted', async () => {
  const store = storeWith(null)
  const first = createKeystore(store, () => {})
  expect(first.available()).toBe(false)
  await first.load()
  const secret = first.encrypt('sk-مفتاح')
  expect(secret.toString('utf8')).not.toContain('sk-')

  const second = createKeystore(store, () => {})
  await second.load()
  expect(store.write).toHaveBeenCalledOnce()
  expect(second.decrypt(secret)).toBe('sk-مفتاح')
  // The last byte belongs to the encrypted text, behind the start value and the tag. One flipped
  // bit there has to fail the tag check.
  secret.writeUInt8(secret.readUInt8(secret.length - 1) ^ 1, secret.length - 1)
  expect(() => second.decrypt(secret)).toThrow()
})

test.each([
  ['can not be read', { ...storeWith(null), read: () => Promise.reject(new Error('closed')) }],
  ['holds something else', storeWith('abc')],
])('a store that %s is left alone', async (_what, store) => {
  const log = vi.fn()
  const keystore = createKeystore(store, log)
  await keystore.load()
  expect(keystore.available()).toBe(false)
  expect(store.write).not.toHaveBeenCalled()
  expect(log).toHaveBeenCalledOnce()
})
