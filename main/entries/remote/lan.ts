import { connect } from 'node:net'
import type { NetworkInterfaceInfo } from 'node:os'
import { trimmedText } from '../../../shared/base/text.ts'
import type { LanCandidate } from '../../../shared/remote.ts'

/* By which of its addresses a phone can reach this machine. */

type Interfaces = NodeJS.Dict<NetworkInterfaceInfo[]>
type AdapterKind = LanCandidate['kind']

/** The first that fits decides: a virtual switch that is named for the Wi-Fi counts as Wi-Fi. */
const KINDS: readonly [AdapterKind, RegExp][] = [
  ['wifi', /wi-?fi|wlan|wireless|802\.11/],
  [
    'virtual',
    /vethernet|docker|wsl|hyper-?v|vmware|virtualbox|vbox|tap\b|tun\b|vpn|wireguard|tailscale|zerotier|loopback/,
  ],
  ['wired', /ethernet|\blan\b|enp[0-9]|eno[0-9]|^eth[0-9]/],
]
const KIND_RANK: Record<AdapterKind, number> = { wifi: 0, wired: 10, other: 20, virtual: 30 }

/** Where containers and virtual machines have their networks. */
const VIRTUAL_RANGES = /^(?:192\.168\.(?:56|99)|172\.(?:1[7-9]|2\d|3[01]))\./
const RANGES = [/^192\.168\./, /^10\./, /^172\.(?:1[6-9]|2\d|3[01])\./]

const PROBE_MS = 800
const PROBE_KEPT_MS = 5000

export const adapterKind = (name: string): AdapterKind =>
  KINDS.find(([, pattern]) => pattern.test(name.toLowerCase()))?.[0] ?? 'other'

export const lanCandidates = (interfaces: Interfaces): LanCandidate[] =>
  Object.entries(interfaces).flatMap(([iface, addresses = []]) =>
    addresses
      .filter(({ family, internal, address }) => family === 'IPv4' && !internal && address !== '127.0.0.1')
      .map(({ address }) => {
        const kind = adapterKind(iface)
        return { address, iface, kind, usable: kind !== 'virtual' && !VIRTUAL_RANGES.test(address) }
      }),
  )

/** Lower is better. */
function candidateScore({ kind, address }: LanCandidate): number {
  const range = RANGES.findIndex((pattern) => pattern.test(address))
  return KIND_RANK[kind] + (range < 0 ? RANGES.length : range) + (VIRTUAL_RANGES.test(address) ? 25 : 0)
}

/** The address that a phone is given; empty when there is none. What the user has chosen must be there. */
export function selectedLanAddress(candidates: readonly LanCandidate[], override: string): string {
  if (override) return candidates.some(({ address }) => address === override) ? override : ''
  const [best] = candidates.toSorted((one, other) => candidateScore(one) - candidateScore(other))
  return best?.address ?? ''
}

/** An address that the user has chosen by hand, or empty when it has not the shape of one. */
export function normalizeHostOverride(value: unknown): string {
  const text = trimmedText(value)
  return /^\d{1,3}(?:\.\d{1,3}){3}$/.test(text) ? text : ''
}

let probed: { place: string; at: number; reachable: boolean } | null = null

export function forgetProbe(): void {
  probed = null
}

/** Whether this machine gets through to its own address. Asked every few seconds, and tried less often. */
export async function lanReachable(host: string, port: number, now = performance.now()): Promise<boolean> {
  if (host === '' || host === '127.0.0.1') return true
  const place = `${host}:${port}`
  if (probed?.place === place && now - probed.at < PROBE_KEPT_MS) return probed.reachable
  const reachable = await opens(host, port)
  probed = { place, at: now, reachable }
  return reachable
}

const opens = (host: string, port: number): Promise<boolean> =>
  new Promise((resolve) => {
    const socket = connect({ host, port, timeout: PROBE_MS })
    const settle = (isOpen: boolean) => {
      resolve(isOpen)
      socket.destroy()
    }
    socket.once('connect', () => settle(true))
    socket.once('timeout', () => settle(false))
    socket.once('error', () => settle(false))
  })
