import { createPublicKey } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { platform } from '../../../platform/index.ts'
import { publicKeyB64Of, publicKeyFrom } from './key.ts'

/** A public key that somebody vouches for. */
export interface TrustAnchor {
  b64: string
  origin: 'VAROVA_VERIFY_PUB' | '~/.varova/known_keys' | 'varova release key'
}

/** Read anew for each proof. What can't be read or is no key vouches for nothing. */
export function findTrustedPublicKeys(): TrustAnchor[] {
  const store = textOf(join(platform().paths.home(), '.varova', 'known_keys')) ?? ''
  const lines = store.split('\n').filter((line) => !line.trim().startsWith('#'))
  return [
    ...anchors('VAROVA_VERIFY_PUB', [namedKey(process.env.VAROVA_VERIFY_PUB?.trim())]),
    ...anchors('~/.varova/known_keys', lines),
    ...anchors('varova release key', [releaseKey()]),
  ]
}

const anchors = (origin: TrustAnchor['origin'], texts: readonly string[]): TrustAnchor[] =>
  texts.flatMap((text) => {
    const b64 = keyIn(text.trim())
    return b64 ? [{ b64, origin }] : []
  })

const BASE64 = /^[A-Za-z0-9+/=]{40,}$/

/** The variable holds the key itself, or the path of its file. */
function namedKey(value = ''): string {
  return value && !BASE64.test(value) ? (textOf(value) ?? '') : value
}

/** A file that can be read ends the search, whatever it holds. */
function releaseKey(): string {
  const { VAROVA_RESOURCES } = process.env
  const shipped = join(platform().paths.resources(), 'varova-verify.pub')
  return (VAROVA_RESOURCES && textOf(VAROVA_RESOURCES)) || (textOf(shipped) ?? '')
}

function keyIn(text: string): string | null {
  try {
    if (text.includes('-----BEGIN PUBLIC KEY-----')) return publicKeyB64Of(createPublicKey(text))
    if (!BASE64.test(text)) return null
    publicKeyFrom(text)
    return text
  } catch {
    return null
  }
}

function textOf(path: string): string | null {
  try {
    return readFileSync(path, 'utf8')
  } catch {
    return null
  }
}
