import { isRecord } from '../../../shared/base/isRecord.ts'
import type { IsolationHealth } from '../../../shared/bridge/unlisted.ts'
import { dockerProfile } from './docker.ts'
import { type IsolatedCommand, type IsolationProfile, type IsolationResult, notRun } from './profile.ts'
import { sandboxProfile } from './sandbox.ts'
import { wslProfile } from './wsl.ts'

const PROFILES = new Map<unknown, IsolationProfile>([
  ['docker', dockerProfile],
  ['wsl', wslProfile],
  ['winsandbox', sandboxProfile],
])

const MIN_TIMEOUT_MS = 5000

/**
 * Runs a command in the profile that the user has chosen. Whoever asked for isolation must never find that a command ran
 * without it: where the profile cannot be used, the command runs nowhere and the output says so.
 */
export async function execInIsolation(
  name: string,
  { timeoutMs, ...job }: IsolatedCommand,
): Promise<IsolationResult> {
  const profile = PROFILES.get(name)
  const state = await profile?.health(job.signal)
  if (profile && state?.available)
    return profile.run({ ...job, timeoutMs: Math.max(MIN_TIMEOUT_MS, timeoutMs) })
  const { detail, hint = '' } = state ?? UNKNOWN
  return notRun(
    `isolation:${name}:unavailable`,
    `ISOLATION UNAVAILABLE (${name}): ${detail}. ${hint}\nThe command was NOT executed — isolation is configured, so Varova will not silently run it on the host. Fix the profile or set isolation profile to 'none'.`,
  )
}

const UNKNOWN = { detail: 'there is no profile of this name', hint: 'use docker, wsl or winsandbox' }

/** Whether commands can run as a settings record says; what names no profile means on this machine. */
export async function isolationHealth(record: unknown): Promise<IsolationHealth> {
  const name = isRecord(record) ? record.profile : undefined
  const profile = PROFILES.get(name)
  if (!profile) return { profile: 'none', available: true, detail: 'host execution (no isolation)' }
  return { profile: String(name), ...(await profile.health()) }
}
