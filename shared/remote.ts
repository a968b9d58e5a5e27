/** What the settings page knows of the control API. */
export interface ApiServerStatus {
  running: boolean
  port: number
  /** Only while the server is on. */
  token?: string
  tokenMasked: string
  baseUrl: string
  /** Why it is not running, or why a change was not kept. */
  error?: string
  startedAt?: number
  requests: number
}

export interface ApiServerPatch {
  enabled?: boolean
  port?: number
  /** At least 16 characters; a shorter one changes nothing. */
  token?: string
}

/** An address of this machine that a phone could reach. */
export interface LanCandidate {
  address: string
  /** The network interface, by the system's own name. */
  iface: string
  kind: 'wifi' | 'wired' | 'other' | 'virtual'
  /** False for the networks of containers and virtual machines: a hint, they can be chosen all the same. */
  usable: boolean
}

/** What the settings page knows of the phone remote. */
export interface RemoteStatus {
  running: boolean
  enabled: boolean
  port: number
  /** The link that pairs a phone. Only while the server is on, as `lanAddress`. */
  url?: string
  lanAddress?: string
  tokenMasked: string
  pairingExpiresAt: number
  /** The link as a picture for the phone's camera. */
  qrDataUrl?: string
  lanCandidates: LanCandidate[]
  reachable: boolean
  errorCode?: 'LAN_HOST_NOT_FOUND' | 'NO_LAN_ADDRESS' | 'LAN_UNREACHABLE'
  /** Why no phone can reach it, why it is not running, or why a change was not kept. */
  error?: string
}

export interface RemotePatch {
  enabled?: boolean
  port?: number
  /** An IPv4 address to give to phones in place of the one that fits best; empty for none. */
  host?: string
}
