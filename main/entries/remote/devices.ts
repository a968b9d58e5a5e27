import { createHash } from 'node:crypto'
import { hostname, userInfo } from 'node:os'
import { join } from 'node:path'
import { isRecord } from '../../../shared/base/isRecord.ts'
import { messageOf } from '../../../shared/base/messageOf.ts'
import { trimmedText } from '../../../shared/base/text.ts'
import { platform } from '../../platform/index.ts'
import { jsonStore } from '../../services/files/jsonStore.ts'
import { logLine } from '../../services/log/log.ts'
import type { RemoteErrorCode } from './errorTexts.ts'

/* The phones that may command the agent. */

export interface RegisteredDevice {
  id: string
  name: string
  platform: string
  /** The account of this machine under which it was paired. */
  account: string
  registeredAt: number
  lastSeenAt: number
  revokedAt?: number
}

const MAX_LENGTH = 80

const registry = jsonStore<RegisteredDevice[]>(
  () => join(platform().paths.userData(), 'registered-devices.json'),
  (raw) => (Array.isArray(raw) ? raw.filter(isDevice) : null),
  () => [],
)

const isDevice = (entry: unknown): entry is RegisteredDevice =>
  isRecord(entry) && typeof entry.id === 'string'

/** Worked out at each use: the machine may get another name. */
export const localAccountFingerprint = (): string =>
  digest(`${known(() => userInfo().username)}@${known(hostname)}`)

/** Notes a phone. One that comes again keeps its record, also when that was revoked. Throws when it can't be written. */
export function registerDevice(
  { name, platform = '', account }: { name: string; platform?: string; account: string },
  now: number,
): RegisteredDevice {
  const shownName = name.trim().slice(0, MAX_LENGTH)
  if (!shownName) throw new Error('DEVICE_NAME_REQUIRED')
  const system = platform.trim().slice(0, MAX_LENGTH) || 'unknown'
  const id = digest(`${account}|${system}|${shownName.toLowerCase()}`)
  const fresh = { id, name: shownName, platform: system, account, registeredAt: now, lastSeenAt: now }
  let device: RegisteredDevice = fresh
  registry.change((devices) => {
    const { registeredAt = now, revokedAt } = devices.find((one) => one.id === id) ?? {}
    device = { ...fresh, registeredAt, ...(revokedAt && { revokedAt }) }
    return [...devices.filter((one) => one.id !== id), device]
  })
  return device
}

/** Why a phone may not change anything, or null when it may. Its visit is noted, which `mustBeNoted` insists on. */
export function senderFailureReason(
  deviceId: unknown,
  account: unknown,
  { now, mustBeNoted }: { now: number; mustBeNoted: boolean },
): RemoteErrorCode | null {
  const id = trimmedText(deviceId)
  if (!id) return 'MISSING_DEVICE_HEADER'
  if (!registry.read().some((device) => device.id === id && !device.revokedAt)) return 'DEVICE_NOT_REGISTERED'
  if (typeof account === 'string' && account && account !== localAccountFingerprint())
    return 'ACCOUNT_MISMATCH'
  try {
    registry.change((devices) =>
      devices.map((device) => (device.id === id ? { ...device, lastSeenAt: now } : device)),
    )
    return null
  } catch (error) {
    logLine('warn', 'vavedi-remote', `device last-seen update failed: ${messageOf(error)}`)
    return mustBeNoted ? 'DEVICE_TOUCH_FAILED' : null
  }
}

const digest = (text: string): string => createHash('sha256').update(text).digest('hex').slice(0, 16)

function known(ask: () => string): string {
  try {
    return ask() || 'unknown'
  } catch {
    return 'unknown'
  }
}
