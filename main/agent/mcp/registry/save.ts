import { isRecord } from '../../../../shared/base/isRecord.ts'
import type { Reply } from '../../../../shared/bridge/member.ts'
import type { MCPServerConfig } from '../../../../shared/mcp.ts'
import { readSettings, saveSettings } from '../../../services/settings/store.ts'
import { disposePersistentClient } from '../pool.ts'

/** Stores a new server, or what has changed in one. Values of the wrong kind are converted or dropped. */
export function saveServer(input: Partial<MCPServerConfig>): Reply {
  const transport = input.transport ?? 'stdio'
  const name = trimmed(input.name) || 'Untitled server'
  const isStdio = transport === 'stdio'
  if (isStdio && !trimmed(input.command))
    return { ok: false, error: `MCP server "${name}" needs a command for the stdio transport.` }
  if (!isStdio && !isHttpUrl(input.url))
    return { ok: false, error: `MCP server "${name}" needs an http(s) URL for the ${transport} transport.` }

  const record = {
    ...input,
    id: input.id || `srv-${Date.now().toString(36)}`,
    name,
    command: trimmed(input.command),
    args: Array.isArray(input.args) ? input.args.map(textOf).filter(Boolean) : undefined,
    env: plainStringRecord(input.env),
    enabled: input.enabled !== false,
    transport,
    url: isStdio ? undefined : trimmed(input.url),
    headers: plainStringRecord(input.headers),
    timeoutMs: positiveInt(input.timeoutMs),
    autoReconnect: input.autoReconnect ? true : undefined,
    cwd: trimmed(input.cwd) || undefined,
    ...lists(input, 'toolAllow'),
    ...lists(input, 'toolDeny'),
  }
  const servers = readSettings().mcpServers
  const stored = servers.find(({ id }) => id === record.id)
  const saved = withoutGaps({ calls: 0, ...stored, ...record })
  persist(stored ? servers.map((server) => (server === stored ? saved : server)) : [...servers, saved])
  if (!record.enabled) void disposePersistentClient(record.id)
  return { ok: true }
}

/**
 * Ends it at once, also while it is being started: whoever removes a server may distrust it. Its decisions, counts and
 * sign-in stay, for a server that comes back.
 */
export function deleteServer(id: string): { ok: true } {
  persist(readSettings().mcpServers.filter((server) => server.id !== id))
  void disposePersistentClient(id)
  return { ok: true }
}

const persist = (mcpServers: MCPServerConfig[]): void => void saveSettings({ ...readSettings(), mcpServers })

/** A member that came out as nothing is gone, also from the stored record. */
const withoutGaps = (record: Record<string, unknown>): MCPServerConfig =>
  Object.fromEntries(Object.entries(record).filter(([, value]) => value !== undefined)) as MCPServerConfig

const textOf = (value: unknown): string => String(value ?? '')
const trimmed = (value: unknown): string => textOf(value).trim()

export const isHttpUrl = (value: unknown): boolean =>
  typeof value === 'string' && /^https?:\/\//i.test(value.trim())

function plainStringRecord(value: unknown): Record<string, string> | undefined {
  const members = Object.entries(isRecord(value) ? value : {}).filter(([name]) => name.trim())
  return members.length > 0
    ? Object.fromEntries(members.map(([name, text]) => [name, textOf(text)]))
    : undefined
}

/** A waiting time. Less than a second is none that a server could keep. */
function positiveInt(value: unknown): number | undefined {
  const number = typeof value === 'string' ? Number(value) : value
  return typeof number === 'number' && Number.isFinite(number) && number >= 1000
    ? Math.round(number)
    : undefined
}

/** The patterns of one list, or the list as it came: an empty one clears what is stored. */
function lists(input: Partial<MCPServerConfig>, name: 'toolAllow' | 'toolDeny'): Record<string, unknown> {
  const given: unknown = input[name]
  const patterns = Array.isArray(given) ? [...new Set(given.map(trimmed).filter(Boolean))] : []
  return patterns.length > 0 ? { [name]: patterns } : {}
}
