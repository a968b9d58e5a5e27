/*
 * Encrypts and decrypts texts with one key held in memory, which load() reads from the store as
 * hex or creates there when nothing is stored. Until a load has succeeded, encrypt and decrypt
 * throw. A failed load is logged, not thrown, and the keystore stays unavailable.
 */
import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto'
import { messageOf } from '../../../shared/base/messageOf.ts'
import type { Keystore, Log } from '../types.ts'
import type { SecretStore } from './types.ts'

const IV_BYTES = 12
const TAG_BYTES = 16

/**
 * The system's own store is slow and asynchronous, so it keeps one random key only, fetched at the start; texts are
 * encrypted with that (AES-256-GCM: the start value, the tag, the text).
 */
export function createKeystore(store: SecretStore, log: Log): Keystore {
  let key: Buffer | null = null

  function need(): Buffer {
    if (!key) throw new Error('KEYSTORE_UNAVAILABLE')
    return key
  }

  return {
    async load() {
      try {
        const stored = await store.read()
        const next = stored ? Buffer.from(stored, 'hex') : randomBytes(32)
        // 64 hex digits give 32 bytes. Decoding stops at the first incomplete pair, so 'abc' gives
        // one byte and is refused, not replaced.
        if (next.length !== 32) throw new Error('its entry for this program is damaged')
        if (!stored) await store.write(next.toString('hex'))
        // Set last: if the write fails, nothing gets encrypted with a key that the next start
        // could not find.
        key = next
      } catch (error) {
        log('warn', 'keystore', `${store.name} is not available: ${messageOf(error)}`)
      }
    },
    available: () => key !== null,
    backend: () => (key ? store.name : null),
    encrypt(text) {
      const iv = randomBytes(IV_BYTES)
      const cipher = createCipheriv('aes-256-gcm', need(), iv)
      const encrypted = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()])
      return Buffer.concat([iv, cipher.getAuthTag(), encrypted])
    },
    decrypt(bytes) {
      const decipher = createDecipheriv('aes-256-gcm', need(), bytes.subarray(0, IV_BYTES), {
        authTagLength: TAG_BYTES,
      })
      decipher.setAuthTag(bytes.subarray(IV_BYTES, IV_BYTES + TAG_BYTES))
      // final() throws when the tag does not match, so a changed text is not returned.
      return decipher.update(bytes.subarray(IV_BYTES + TAG_BYTES), undefined, 'utf8') + decipher.final('utf8')
    },
  }
}
