import { networkInterfaces } from 'node:os'
import { messageOf } from '../../../shared/base/messageOf.ts'
import type { LanCandidate, RemoteStatus } from '../../../shared/remote.ts'
import { logLine } from '../../services/log/log.ts'
import { type RemoteConfig, remoteConfig } from './config.ts'
import { remoteErrorText } from './errorTexts.ts'
import { lanCandidates, lanReachable, selectedLanAddress } from './lan.ts'
import { activePairing, pairingLink } from './pairing.ts'

const PICTURE = { errorCorrectionLevel: 'M', margin: 4, width: 320 } as const

/** What the settings page shows. Asked every few seconds: a used code is replaced by the next one without a word. */
export async function remoteStatus(
  server: { running: boolean; lastError: string },
  now = Date.now(),
): Promise<RemoteStatus> {
  const { running } = server
  const config = remoteConfig()
  const { candidates, address } = lanChoice(config.host)
  const lanAddress = address || '127.0.0.1'
  const challenge = activePairing(now)
  const url = pairingLink(challenge, lanAddress, config.port)
  const errorCode = await faultOf(config, address, running)
  const error = errorCode ? remoteErrorText(errorCode) : server.lastError
  const qrDataUrl = await pictureOf(url)
  return {
    running,
    enabled: config.enabled,
    port: config.port,
    ...(running && { url, lanAddress }),
    tokenMasked: maskToken(config.token),
    pairingExpiresAt: challenge.expiresAt,
    ...(qrDataUrl && { qrDataUrl }),
    lanCandidates: candidates,
    reachable: running && errorCode !== 'LAN_UNREACHABLE',
    ...(errorCode && { errorCode }),
    ...(error && { error }),
  }
}

/** The addresses that this machine has now, and the one that phones are given; empty when there is none. */
export function lanChoice(override: string): { candidates: LanCandidate[]; address: string } {
  const candidates = lanCandidates(networkInterfaces())
  return { candidates, address: selectedLanAddress(candidates, override) }
}

export const maskToken = (token: string): string => token && `${token.slice(0, 4)}…`

async function faultOf(
  { host, port }: RemoteConfig,
  address: string,
  running: boolean,
): Promise<RemoteStatus['errorCode']> {
  if (!address) return host ? 'LAN_HOST_NOT_FOUND' : 'NO_LAN_ADDRESS'
  return !running || (await lanReachable(address, port)) ? undefined : 'LAN_UNREACHABLE'
}

let drawn = { url: '', picture: '' }

/** Drawn once for each link. Empty when that fails: the link still works. */
async function pictureOf(url: string): Promise<string> {
  if (drawn.url === url) return drawn.picture
  try {
    const { toDataURL } = await import('qrcode')
    drawn = { url, picture: await toDataURL(url, PICTURE) }
  } catch (error) {
    logLine('warn', 'vavedi-remote', `the link could not be drawn: ${messageOf(error)}`)
    drawn = { url, picture: '' }
  }
  return drawn.picture
}
