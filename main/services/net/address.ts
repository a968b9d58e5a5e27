/* What a host is, as `URL` writes it. A name says nothing yet: the addresses behind it are judged when it's looked up. */

export type AddressKind =
  | 'loopback'
  | 'unspecified'
  | 'private'
  | 'link-local'
  /** Between a provider and its customers. */
  | 'shared'
  | 'public'
  | 'name'

export function addressKind(host: string): AddressKind {
  const name = plainHost(host)
  if (/^(?:.*\.)?localhost$/.test(name)) return 'loopback'
  if (name.includes(':')) return kindOfV6(name)
  return V4.test(name) ? kindOfV4(name) : 'name'
}

const plainHost = (host: string): string =>
  host
    .trim()
    .toLowerCase()
    .replace(/\.$/, '')
    .replace(/^\[(.*)\]$/, '$1')

const V4 = /^\d{1,3}(?:\.\d{1,3}){3}$/
/** An IPv4 address inside an IPv6 one, in figures or in the two groups that `URL` makes of them. */
const MAPPED = /^::ffff:(?:(\d[\d.]+\.\d+)|([\da-f]{1,4}):([\da-f]{1,4}))$/

function kindOfV4(address: string): AddressKind {
  const [a = 0, b = 0] = address.split('.').map(Number)
  if (a === 0) return 'unspecified'
  if (a === 127) return 'loopback'
  if (a === 169 && b === 254) return 'link-local'
  if (a === 10 || (a === 172 && b >= 16 && b <= 31) || (a === 192 && b === 168)) return 'private'
  return a === 100 && b >= 64 && b <= 127 ? 'shared' : 'public'
}

function kindOfV6(address: string): AddressKind {
  if (address === '::') return 'unspecified'
  if (address === '::1' || address === '0:0:0:0:0:0:0:1') return 'loopback'
  const [, figures, high = '', low = ''] = MAPPED.exec(address) ?? []
  if (figures) return kindOfV4(figures)
  if (high) return kindOfV4([Number.parseInt(high, 16), Number.parseInt(low, 16)].flatMap(bytesOf).join('.'))
  if (/^fe[89ab]/.test(address)) return 'link-local'
  return /^f[cd]/.test(address) ? 'private' : 'public'
}

const bytesOf = (group: number): number[] => [group >> 8, group & 255]

/*
 * Three rules, for three kinds of callers. They differ on purpose.
 */

const INWARD: ReadonlySet<AddressKind> = new Set(['loopback', 'unspecified', 'private', 'link-local'])

/** For whatever a model asks of the web: neither this machine nor its network. */
export function isBlockedHost(host: string): boolean {
  const name = plainHost(host)
  // No page of the web is written as a mapped address; somebody hides behind it.
  return name === '' || /^::ffff:(?!\d+\.)/.test(name) || INWARD.has(addressKind(name))
}

/**
 * For pages that are looked at in a browser, which finds names of the local network by other ways than we do. Ask
 * `isOwnServer` first: what the user builds runs on this machine.
 */
export const isBlockedProbeHost = (host: string): boolean =>
  isBlockedHost(host) || /\.(?:local|internal)$/.test(plainHost(host))

/** The names under which a server on this machine says that it can be reached. */
export const isOwnServer = (host: string): boolean =>
  /^(?:(?:.*\.)?localhost|127\.0\.0\.1|::1|0\.0\.0\.0)$/.test(plainHost(host))

/** For peers that the user names: this machine is theirs to name, another one in its network is not. */
export const isPrivateAddress = (host: string): boolean =>
  ['unspecified', 'private', 'link-local', 'shared'].includes(addressKind(host))

/** Whether a list of hosts names this one, or the domain that it belongs to. */
export const isListedHost = (host: string, list: readonly string[]): boolean =>
  list.some((name) => host === name || host.endsWith(`.${name}`))
