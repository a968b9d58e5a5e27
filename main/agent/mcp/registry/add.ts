/*
 * Turns a directory entry into a saved server configuration, or into a refusal with a text for the
 * user. The fields are first narrowed to plain types, then checked for a command to launch or an
 * address to reach, and only then built into a config. That config is compared by install key with
 * the servers in the settings, and is saved only if none matches.
 */
import { isRecord } from '../../../../shared/base/isRecord.ts'
import type { MCPServerConfig, McpRegistryResult } from '../../../../shared/mcp.ts'
import { isBlockedHost } from '../../../services/net/address.ts'
import { lookUpAll } from '../../../services/net/judgedLookup.ts'
import { getSettings } from '../../../services/settings/store.ts'
import { isHttpUrl, saveServer } from './save.ts'

const MAX_NAME = 80
const MAX_ARGS = 64

export type Added =
  { ok: true; id: string; config: MCPServerConfig } | { ok: false; error: string; id?: string }

/** Adds a server that the public directory has shown, unless the user has it already. */
export async function addFromRegistry(
  given: Partial<McpRegistryResult>,
  nameOverride = '',
  lookUp = lookUpAll,
): Promise<Added> {
  const result = parseResult(given)
  // Only the override is cut to 80 characters. A blank one falls through to the title, then to the
  // name.
  const name =
    nameOverride.trim().slice(0, MAX_NAME) || result.title.trim() || result.name.trim() || 'Registry server'
  const { transport, command, args, env, url } = result
  if (transport === 'stdio' && !command)
    return refuse(`Registry entry "${name}" ships no installable command — install it manually.`)
  // Only remote entries reach the lookup; a stdio entry is settled by its command alone.
  if (transport !== 'stdio' && !(await isOutside(url, lookUp)))
    return refuse(`Registry entry "${name}" has no valid http(s) remote URL — install it manually.`)

  const config: MCPServerConfig = {
    id: `reg-${Date.now().toString(36)}-${Math.random().toString(36).slice(2, 6)}`,
    name,
    enabled: true,
    transport,
    ...(transport === 'stdio'
      ? { command, ...(args && { args }), ...(env && { env }) }
      : { command: '', url }),
  }
  const key = installKey(config)
  const known = getSettings().mcpServers.find((server) => installKey(server) === key)
  if (known)
    return { ...refuse(`Already configured as "${known.name}" — nothing new was added.`), id: known.id }
  // Saving can still refuse, and its error is passed on as it is.
  const saved = saveServer(config)
  return saved.ok ? { ok: true, id: config.id, config } : refuse(saved.error)
}

const refuse = (error: string): { ok: false; error: string } => ({ ok: false, error })

/** Nobody outside may offer an address inside, nor a name that leads there. By hand the user may add any. */
async function isOutside(address: string, lookUp: typeof lookUpAll): Promise<boolean> {
  if (!isHttpUrl(address) || !URL.canParse(address)) return false
  const { hostname } = new URL(address)
  if (isBlockedHost(hostname)) return false
  // A name that nobody knows now leads nowhere, also not inside.
  const addresses = await lookUp(hostname.replace(/^\[|\]$/g, '')).catch(() => [])
  // One inside address among several is enough to refuse the name.
  return !addresses.some(({ address }) => isBlockedHost(address))
}

/** The result has been with the page, and anything may have become of it. */
function parseResult({ transport, command, args, env, url, title, name }: Partial<McpRegistryResult>) {
  // An unknown transport becomes stdio, so an entry that has only a url is then refused for its
  // missing command.
  return {
    transport: transport === 'http' || transport === 'sse' ? transport : ('stdio' as const),
    command: typeof command === 'string' ? command.trim() : '',
    args: Array.isArray(args)
      ? args
          .map(textOf)
          .filter((text) => text.trim())
          .slice(0, MAX_ARGS)
      : undefined,
    env: isRecord(env)
      ? Object.fromEntries(Object.entries(env).map(([name, value]) => [name, textOf(value)]))
      : undefined,
    url: typeof url === 'string' ? url.trim() : '',
    title: textOf(title),
    name: textOf(name),
  }
}

const textOf = (value: unknown): string => String(value ?? '')

/** Two servers of one key are the same install. */
function installKey({ transport = 'stdio', url, command, args, env }: MCPServerConfig): string {
  if (transport !== 'stdio') return `remote:${textOf(url).trim().replace(/\/+$/, '').toLowerCase()}`
  // Sorted, so that the order in which variables were written makes no difference.
  const variables = Object.entries(env ?? {}).sort(([a], [b]) => a.localeCompare(b))
  const launch = [textOf(command).trim().toLowerCase(), (args ?? []).map(textOf).join('\0')]
  // `npx -y b` with an empty KEY gives `npx`, `-y`, `b` and `KEY=`, joined by NUL. The server's
  // name is left out, so renaming does not make a new install.
  return `stdio:${[...launch, variables.map(([name, value]) => `${name}=${value}`).join('\0')].join('\0')}`
}
