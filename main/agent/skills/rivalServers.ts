import { readFile, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { isRecord } from '../../../shared/base/isRecord.ts'
import { parseRecord } from '../../../shared/base/parseRecord.ts'
import type { RivalMcpGroup } from '../../../shared/learned/rivals.ts'
import type { MCPServerConfig } from '../../../shared/mcp.ts'
import { platform } from '../../platform/index.ts'
import { parseCodexTomlServers, type RivalEntry } from './rivalToml.ts'

const MAX_SERVERS = 10

/** Where other coding agents note their MCP servers. Of two files, the later one counts. */
const SOURCES: readonly { label: string; files: readonly string[]; read: (text: string) => unknown }[] = [
  { label: 'Claude Code', files: ['.claude/settings.json', '.claude.json'], read: memberOf('mcpServers') },
  {
    label: 'Codex',
    files: ['.codex/config.toml'],
    read: (text) => Object.fromEntries(parseCodexTomlServers(text)),
  },
  { label: 'OpenCode', files: ['.config/opencode/config.json'], read: memberOf('mcp') },
  { label: 'Agents', files: ['.agents/mcp.json'], read: memberOf('mcpServers') },
]

function memberOf(name: string) {
  return (text: string): unknown => parseRecord(text)?.[name]
}

/** Stands for a value that the page need not know. */
const HIDDEN = '…'

/**
 * The MCP servers of other agents on this machine, to be taken over one by one. Their variables come without values,
 * which are often keys. Never fails.
 */
export async function detectRivalMcpServers(): Promise<RivalMcpGroup[]> {
  const groups = await rivalServers()
  return groups.map(({ source, servers }) => ({
    source,
    servers: servers.map(({ env, ...server }) =>
      env ? { ...server, env: mapValues(env, () => HIDDEN) } : server,
    ),
  }))
}

/** A server as the page sends it to be saved, with the values that it was not told. */
export async function withRivalValues(server: Partial<MCPServerConfig>): Promise<Partial<MCPServerConfig>> {
  const { env } = server
  if (!isRecord(env) || !Object.values(env).includes(HIDDEN)) return server
  const servers = (await rivalServers()).flatMap((group) => group.servers)
  const known = servers.find(({ id }) => id === server.id)?.env ?? {}
  return {
    ...server,
    env: mapValues(env, (value, name) => (value === HIDDEN ? (known[name] ?? value) : value)),
  }
}

const mapValues = (env: Record<string, string>, change: (value: string, name: string) => string) =>
  Object.fromEntries(Object.entries(env).map(([name, value]) => [name, change(value, name)]))

async function rivalServers(): Promise<RivalMcpGroup[]> {
  const home = platform().paths.home()
  const groups = await Promise.all(
    SOURCES.map(async ({ label, files, read }) => {
      const texts = await Promise.all(files.map((file) => textOf(join(home, file))))
      const entries = new Map(texts.flatMap((text) => entriesOf(read(text))))
      const servers = [...entries].slice(0, MAX_SERVERS).map(([name, entry]) => toConfig(label, name, entry))
      return { source: label, servers: servers.filter((server) => server !== null) }
    }),
  )
  return groups.filter(({ servers }) => servers.length > 0)
}

/** Empty for what is no file, such as a pipe, which would keep us waiting. */
async function textOf(path: string): Promise<string> {
  try {
    return (await stat(path)).isFile() ? await readFile(path, 'utf8') : ''
  } catch {
    return ''
  }
}

const entriesOf = (servers: unknown): [string, RivalEntry][] =>
  Object.entries(isRecord(servers) ? servers : {}).filter((named): named is [string, RivalEntry] =>
    isRecord(named[1]),
  )

/** Switched off: nothing that stands in another program's files starts before the user has seen it. */
function toConfig(source: string, given: string, entry: RivalEntry): MCPServerConfig | null {
  const [program = '', ...first] =
    typeof entry.command === 'string' ? [entry.command.trim()] : textsOf(entry.command)
  const args = [...first, ...textsOf(entry.args)]
  const url = typeof entry.url === 'string' ? entry.url.trim() : ''
  if (!program && !url) return null
  const variables = Object.entries(isRecord(entry.env) ? entry.env : {}).filter(
    (pair): pair is [string, string] => typeof pair[1] === 'string',
  )
  const name = given.trim() || program || 'rival-server'
  return {
    // The same at every look, so that a server that is added again takes its old place.
    id: `srv-rival-${slugOf(source)}-${slugOf(name)}`,
    name,
    command: program,
    ...(args.length > 0 && { args }),
    ...(variables.length > 0 && { env: Object.fromEntries(variables) }),
    enabled: false,
    transport: url ? 'http' : 'stdio',
    ...(url && { url }),
  }
}

const textsOf = (list: unknown): string[] => (Array.isArray(list) ? list.map(String).filter(Boolean) : [])

const slugOf = (text: string): string =>
  text
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-|-$/g, '')
    .slice(0, 32) || 'x'
