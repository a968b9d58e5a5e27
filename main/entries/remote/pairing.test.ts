import { readFileSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { tempFolder } from '../../../test/support/tempFolder.ts'
import { senderFailureReason } from './devices.ts'
import { activePairing, pairingLink, redeemPairing } from './pairing.ts'

const disk = vi.hoisted(() => ({ isFull: false }))
vi.mock('../../services/files/atomicWrite.ts', async (original) => {
  const real = await original<typeof import('../../services/files/atomicWrite.ts')>()
  function writeAtomicSync(path: string, content: string): void {
    if (disk.isFull) throw new Error('ENOSPC')
    real.writeAtomicSync(path, content)
  }
  return { ...real, writeAtomicSync }
})

const MINUTE = 60_000
let now = 1_750_000_000_000
let registry: string

beforeEach(() => {
  const folder = tempFolder()
  vi.stubEnv('VAVEDI_TEST_USERDATA', folder)
  registry = join(folder, 'registered-devices.json')
  now += 60 * MINUTE
  disk.isFull = false
})

const devices = () => JSON.parse(readFileSync(registry, 'utf8'))
const visit = (id: unknown, account?: string, mustBeNoted = true) =>
  senderFailureReason(id, account, { now, mustBeNoted })
/** Pairs a phone, and gives its id. */
function pair(name = 'Phone'): string {
  const result = redeemPairing({ ...activePairing(now), name, platform: 'Android' }, now)
  return 'deviceId' in result ? result.deviceId : result.error
}

test('a code is good for one phone and ten minutes, and for the account that has shown it', () => {
  const shown = activePairing(now)
  expect(pairingLink(shown, '10.0.0.5', 48_888)).toMatch(
    /^http:\/\/10\.0\.0\.5:48888\/#p=[\w-]{24}&e=\d{13}&a=[0-9a-f]{16}&v=1$/,
  )
  expect(activePairing(now + 9 * MINUTE)).toBe(shown)
  expect(redeemPairing({ ...shown, account: 'else' }, now)).toEqual({ error: 'LOCAL_ACCOUNT_MISMATCH' })
  expect(redeemPairing(shown, now)).toHaveProperty('deviceId')
  expect(redeemPairing(shown, now)).toEqual({ error: 'PAIRING_CODE_ALREADY_USED' })

  const next = activePairing(now)
  expect(next.code).not.toBe(shown.code)
  expect(redeemPairing(next, now + 10 * MINUTE)).toEqual({ error: 'PAIRING_CODE_EXPIRED' })
  expect(redeemPairing(next, now)).toEqual({ error: 'INVALID_PAIRING_CODE' })
  expect(redeemPairing({ ...next, code: 'x'.repeat(15) }, now)).toEqual({ error: 'PAIRING_CODE_MALFORMED' })
})

test('a phone that pairs again keeps its record, also when that was revoked', () => {
  const id = pair('My phone')
  const { registeredAt } = devices()[0]
  now += MINUTE
  pair('Another')
  expect(pair('MY PHONE')).toBe(id)
  expect(devices()).toMatchObject([
    { name: 'Another' },
    { id, name: 'MY PHONE', registeredAt, lastSeenAt: now },
  ])
  expect(statSync(registry).mode & 0o777).toBe(0o600)
  expect(visit(id)).toBeNull()

  writeFileSync(registry, JSON.stringify([{ ...devices()[1], revokedAt: now }]))
  expect(pair('My phone')).toBe(id)
  expect(visit(id)).toBe('DEVICE_NOT_REGISTERED')
})

test('who changes something must be a phone that we know, and its visit is noted', () => {
  const id = pair()
  now += MINUTE
  expect([undefined, ' ', 'else'].map((device) => visit(device))).toEqual([
    'MISSING_DEVICE_HEADER',
    'MISSING_DEVICE_HEADER',
    'DEVICE_NOT_REGISTERED',
  ])
  expect(visit(id, 'another account')).toBe('ACCOUNT_MISMATCH')
  expect(visit(id, activePairing(now).account)).toBeNull()
  expect(devices()[0].lastSeenAt).toBe(now)
})

test('a damaged register knows no phone, and is kept', () => {
  const id = pair()
  writeFileSync(registry, '{')
  expect(visit(id)).toBe('DEVICE_NOT_REGISTERED')
  expect(readFileSync(`${registry}.bad`, 'utf8')).toBe('{')
})

test('on a full disk no phone is taken in, and a known one may still stop the agent', () => {
  const id = pair()
  disk.isFull = true
  expect(pair('Another')).toBe('DEVICE_REGISTRATION_FAILED')
  expect([visit(id), visit(id, undefined, false)]).toEqual(['DEVICE_TOUCH_FAILED', null])
})
