/*
 * Builds two plain text reports from what Node tells about the system: one of platform, memory,
 * uptime and user, the other of the network addresses. Both read the figures anew at each call and
 * keep nothing.
 */
import os from 'node:os'
import { messageOf } from '../../../../shared/base/messageOf.ts'
import { fail, ok, type ToolOutcome } from '../../toolkit/context.ts'

const MEGABYTE = 1024 * 1024

/**
 * Counts in units of 1024 × 1024 bytes and rounds to whole ones.
 */
export const inMegabytes = (bytes: number): number => Math.round(bytes / MEGABYTE)

export async function sysInfo(): Promise<ToolOutcome> {
  const cpus = os.cpus()
  return ok(
    [
      `platform: ${process.platform} ${os.release()} (${process.arch})`,
      `hostname: ${os.hostname()}`,
      `cpu: ${cpus.length} × ${cpus[0]?.model.trim() || 'unknown'}`,
      `memory: ${inMegabytes(os.totalmem())} MB total, ${inMegabytes(os.freemem())} MB free`,
      `uptime: ${(os.uptime() / 3600).toFixed(1)} h`,
      `user: ${userName()}`,
      `node: ${process.version}`,
      `versions: ${JSON.stringify(process.versions)}`,
    ].join('\n'),
  )
}

/**
 * An empty name falls through to the environment just as a failed lookup does.
 */
function userName(): string {
  const { USER, USERNAME } = process.env
  try {
    return os.userInfo().username || USER || USERNAME || '(unknown)'
  } catch {
    // In a container the user's number may have no name.
    return USER || USERNAME || '(unknown)'
  }
}

export async function networkInfo(): Promise<ToolOutcome> {
  try {
    // An interface may have several addresses, and each gets its own line.
    const addresses = Object.entries(os.networkInterfaces()).flatMap(([name, found = []]) =>
      found.map(
        ({ address, family, internal }) =>
          `${name}: ${address} (${family}, ${internal ? 'internal' : 'external'})`,
      ),
    )
    return ok([`hostname: ${os.hostname()}`, ...addresses].join('\n'))
  } catch (error) {
    return fail(`network_info failed: ${messageOf(error)}`)
  }
}
