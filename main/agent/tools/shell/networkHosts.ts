import { isListedHost } from '../../../services/net/address.ts'

const TOOLS = String.raw`\b(?:curl|wget|nc|ncat|netcat|ssh|scp|sftp|ftp|telnet)\b`
const NETWORK_TOOL = new RegExp(TOOLS, 'i')
/** From the scheme to the first character that no host, user name or port has. */
const WEB_ADDRESS = /\bhttps?:\/\/([^\s/?#\\"'`<>|;&()]+)/gi
/** The first plain argument behind options, each of which may have a value. */
const TOOL_TARGET = new RegExp(
  String.raw`${TOOLS}\s+(?:-[\w-]+\s+(?:[^\s-]\S*\s+)?)*([a-z0-9][\w.-]*)(@?)`,
  'gi',
)

/** The hosts that a command line names, those of its web addresses first. */
function shellNetworkHosts(command: string): string[] {
  // A user name may look like a host: the real one of "https://example.org@example.net" comes last.
  const addressed = [...command.matchAll(WEB_ADDRESS)].map(([, authority = '']) =>
    authority.split('@').at(-1),
  )
  const targets = [...command.matchAll(TOOL_TARGET)].map(([, name, at]) => (at ? '' : name))
  const hosts = [...addressed, ...targets].map((name = '') =>
    (/^[\w.-]+/.exec(name)?.[0] ?? '').toLowerCase().replace(/\.$/, ''),
  )
  return [...new Set(hosts.filter((host) => host === 'localhost' || host.includes('.')))]
}

/** What the approval card says when a command may reach a host that is not on the user's list; else null. */
export function networkWarning(command: string, allowed: readonly string[]): string | null {
  if (allowed.length === 0) return null
  const hosts = shellNetworkHosts(command)
  if (hosts.length === 0) {
    if (!NETWORK_TOOL.test(command)) return null
    return `[NETWORK ALLOWLIST] network command with an unrecognized host — explicit approval required (allowed: ${allowed.join(', ')})`
  }
  const others = hosts.filter((host) => !isListedHost(host, allowed))
  if (others.length === 0) return null
  return `[NETWORK ALLOWLIST] host(s) not on the allowed list: ${others.join(', ')} — allowed: ${allowed.join(', ')}. Ask the user to add them in Settings → Agent if legitimate.`
}
