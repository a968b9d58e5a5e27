import { createPrivateKey, createPublicKey, generateKeyPairSync, type KeyObject } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { writeAtomicSync } from '../../../services/files/atomicWrite.ts'
import { isMissing } from '../../../services/files/errorCode.ts'
import { sha256 } from './hash.ts'

/**
 * The key that signs this machine's proofs; it is made when there is none, or none that can be used. Throws when its
 * file can't be read: the key may be whole, and a new one would make a stranger of it.
 */
export function loadSigningKey(userData: string): KeyObject {
  const path = join(userData, 'proof-ed25519.pem')
  const stored = keyIn(textOf(path))
  if (stored) return stored
  const { privateKey } = generateKeyPairSync('ed25519')
  const pem = privateKey.export({ type: 'pkcs8', format: 'pem' }).toString()
  writeAtomicSync(path, `${pem.trim()}\n`)
  return privateKey
}

function textOf(path: string): string {
  try {
    return readFileSync(path, 'utf8')
  } catch (error) {
    if (isMissing(error)) return ''
    throw error
  }
}

function keyIn(text: string): KeyObject | null {
  try {
    const key = createPrivateKey(text.trim())
    return key.asymmetricKeyType === 'ed25519' ? key : null
  } catch {
    return null
  }
}

/** A public key as the package carries it, and as others keep those that they trust. */
export const publicKeyB64Of = (key: KeyObject): string =>
  (key.type === 'private' ? createPublicKey(key) : key)
    .export({ type: 'spki', format: 'der' })
    .toString('base64')

/** The key in such a text. Throws when there is none. */
export const publicKeyFrom = (b64: string): KeyObject =>
  createPublicKey({ key: Buffer.from(b64, 'base64'), type: 'spki', format: 'der' })

export const keyIdOf = (publicKey: string): string => sha256(Buffer.from(publicKey, 'base64')).slice(0, 12)
