import { randomBytes } from 'node:crypto'
import { messageOf } from '../../../shared/base/messageOf.ts'
import { logLine } from '../../services/log/log.ts'
import { localAccountFingerprint, registerDevice } from './devices.ts'
import type { RemoteErrorCode } from './errorTexts.ts'

/* Codes that let one phone in, once. They live as long as the program, and follow the clock on the wall. */

const TAG = 'vavedi-remote'
const LIFE_MS = 10 * 60_000
const MAX_CODES = 32
const LINK_VERSION = 1

interface Challenge {
  code: string
  expiresAt: number
  account: string
}

/** What has been shown and not redeemed, the oldest first. */
const open = new Map<string, Challenge>()
const redeemed = new Set<string>()
let current = ''

/** The code for the next phone: the one on show, as long as it is good. */
export function activePairing(now: number): Challenge {
  const shown = open.get(current)
  if (shown && shown.expiresAt > now && shown.account === localAccountFingerprint()) return shown
  for (const { code, expiresAt } of [...open.values()]) if (expiresAt <= now) open.delete(code)
  const challenge = {
    code: randomBytes(18).toString('base64url'),
    expiresAt: now + LIFE_MS,
    account: localAccountFingerprint(),
  }
  open.set(challenge.code, challenge)
  dropOldest(open)
  current = challenge.code
  logLine('info', TAG, `pairing link issued for ${current.slice(0, 4)}… (expires in 10 min)`)
  return challenge
}

/** All that matters stands behind the "#", which no browser sends to anybody. */
export const pairingLink = ({ code, expiresAt, account }: Challenge, host: string, port: number): string =>
  `http://${host}:${port}/#p=${code}&e=${expiresAt}&a=${account}&v=${LINK_VERSION}`

export interface Redemption {
  code: string
  account: string
  name?: string
  platform?: string
}

/** Takes a phone in that has scanned the link. Only the expiry that we know counts, not the one that it sends. */
export function redeemPairing(
  { code, account, name = 'Paired phone', platform }: Redemption,
  now: number,
): { deviceId: string } | { error: RemoteErrorCode } {
  if (!/^[A-Za-z0-9_-]{16,64}$/.test(code)) return { error: 'PAIRING_CODE_MALFORMED' }
  if (redeemed.has(code)) return { error: 'PAIRING_CODE_ALREADY_USED' }
  const challenge = open.get(code)
  if (!challenge) return { error: 'INVALID_PAIRING_CODE' }
  if (now >= challenge.expiresAt) {
    open.delete(code)
    return { error: 'PAIRING_CODE_EXPIRED' }
  }
  if (account !== challenge.account || account !== localAccountFingerprint()) {
    logLine('warn', TAG, 'pairing rejected — local account mismatch')
    return { error: 'LOCAL_ACCOUNT_MISMATCH' }
  }
  open.delete(code)
  redeemed.add(code)
  dropOldest(redeemed)
  try {
    return { deviceId: registerDevice({ name, account, ...(platform && { platform }) }, now).id }
  } catch (error) {
    logLine('warn', TAG, `device registration failed: ${messageOf(error)}`)
    return { error: 'DEVICE_REGISTRATION_FAILED' }
  }
}

function dropOldest(codes: Map<string, unknown> | Set<string>): void {
  const [oldest] = codes.keys()
  if (codes.size > MAX_CODES && oldest !== undefined) codes.delete(oldest)
}
