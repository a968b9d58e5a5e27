import type { IncomingMessage } from 'node:http'
import { networkInterfaces } from 'node:os'
import type { RemoteConfig } from './config.ts'

/** Whether a request calls this machine by one of its own addresses. Names can be made to lead here by anybody. */
export function isAllowedHost(
  host: string | undefined,
  { port, host: override }: Pick<RemoteConfig, 'port' | 'host'>,
  interfaces = networkInterfaces(),
): boolean {
  const [, name = '', given] = /^\[?(.+?)\]?:([^:]*)$/.exec(host?.trim().toLowerCase() ?? '') ?? []
  if (given !== String(port)) return false
  if (['127.0.0.1', 'localhost', '::1'].includes(name)) return true
  if (override) return name === override
  return Object.values(interfaces).some((addresses) => addresses?.some(({ address }) => address === name))
}

/** Whether a page that is not ours has sent something, which no user has asked for. */
export function isForeign({ method, headers: { origin } }: IncomingMessage, config: RemoteConfig): boolean {
  if (method === 'GET' || origin === undefined) return false
  if (!URL.canParse(origin)) return true
  const { protocol, hostname, port } = new URL(origin)
  return !isAllowedHost(`${hostname}:${port || (protocol === 'https:' ? 443 : 80)}`, config)
}
