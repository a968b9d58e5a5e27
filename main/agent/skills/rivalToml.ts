/** A server as another agent's file describes it. */
export type RivalEntry = Record<string, unknown>

const STRING = String.raw`"((?:[^"\\]|\\.)*)"`
const REST = String.raw`\s*(?:#.*)?$`
const TABLE = new RegExp(String.raw`^\[(.*)\]${REST}`)
const SERVER = /^mcp_servers\.(.*)$/
const LINE = /^"?([\w-]+)"?\s*=\s*(.*)$/
const DOUBLE_QUOTED = new RegExp(`^${STRING}${REST}`)
const SINGLE_QUOTED = new RegExp(`^'([^']*)'${REST}`)

/**
 * The tables `[mcp_servers.<name>]` of a TOML file, by name. It reads what stands on one line, which is how that file is
 * written, and passes over everything else.
 */
export function parseCodexTomlServers(text: string): Map<string, RivalEntry> {
  const servers = new Map<string, RivalEntry>()
  let entry: RivalEntry | null = null
  for (const line of text.split('\n').map((each) => each.trim())) {
    const table = TABLE.exec(line)?.[1]
    if (table !== undefined) {
      const name = SERVER.exec(table)?.[1]
        ?.trim()
        .replace(/^["']|["']$/g, '')
      // Without a prototype, for a key may have any name.
      entry = name ? Object.create(null) : null
      if (name && entry) servers.set(name, entry)
      continue
    }
    const [, key, value = ''] = LINE.exec(line) ?? []
    if (entry && key) entry[key] = readValue(value)
  }
  return servers
}

function readValue(text: string): unknown {
  const [, double] = DOUBLE_QUOTED.exec(text) ?? []
  if (double !== undefined) return unescaped(double)
  const [, single] = SINGLE_QUOTED.exec(text) ?? []
  if (single !== undefined) return single
  if (text.startsWith('['))
    return [...text.matchAll(new RegExp(STRING, 'g'))].map(([, item = '']) => unescaped(item))
  if (!text.startsWith('{')) return text
  const pairs = text.matchAll(new RegExp(String.raw`"?([\w-]+)"?\s*=\s*${STRING}`, 'g'))
  return Object.fromEntries([...pairs].map(([, key = '', value = '']) => [key, unescaped(value)]))
}

const unescaped = (text: string): string => text.replace(/\\(.)/g, '$1')
