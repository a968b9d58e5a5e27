import { platform } from '../../platform/index.ts'

/** Encrypted by the keystore, as Base64. */
const ENCRYPTED = 'enc:'
/** In the clear: from older files, and for values that must survive where no keystore exists. */
export const CLEAR = 'plain:'
const ELLIPSIS = '…'

let keystoreWarned = false

/** The form in which a secret is stored; null when the keystore cannot encrypt it. */
export function encryptSecret(text: string): string | null {
  if (text === '' || text.startsWith(ENCRYPTED)) return text
  const clear = text.startsWith(CLEAR) ? text.slice(CLEAR.length) : text
  try {
    const { keystore } = platform()
    if (keystore.available()) return ENCRYPTED + keystore.encrypt(clear).toString('base64')
  } catch {
    // The same as having none.
  }
  if (!keystoreWarned) {
    keystoreWarned = true
    warn('the operating-system keystore is unavailable — new secrets are held in memory only and not saved.')
  }
  return null
}

/** The secret behind its stored form; empty when it cannot be decoded. */
export function decryptSecret(value: string): string {
  const clear = decode(value)
  if (clear === null) warn('a stored secret could not be decrypted — treating it as missing.')
  return clear ?? ''
}

/** The same for a caller to whom "cannot be decoded" and "empty" are two things. */
export function decode(value: string): string | null {
  if (value.startsWith(CLEAR)) return value.slice(CLEAR.length)
  if (!value.startsWith(ENCRYPTED)) return value
  try {
    return platform().keystore.decrypt(Buffer.from(value.slice(ENCRYPTED.length), 'base64'))
  } catch {
    return null
  }
}

/** What the page sees of a secret. Sent back, it means that the stored value stays. */
export function maskSecret(value: string): string {
  if (value === '' || isMaskedSecret(value)) return value
  if (value.length <= 6) return ELLIPSIS
  return value.slice(0, value.length <= 10 ? 2 : 5) + ELLIPSIS + value.slice(-4)
}

export const isMaskedSecret = (value: unknown): boolean =>
  typeof value === 'string' && value.includes(ELLIPSIS)

/** To the standard error: the log may not be open yet when the settings are first read. */
export function warn(message: string): void {
  process.stderr.write(`[varova] settings: ${message}\n`)
}
