import { parseRecord } from '../../../shared/base/parseRecord.ts'
import type { MCPServerConfig, McpPreset, McpRegistryResult } from '../../../shared/mcp.ts'
import type { Text } from '../../i18n/dictionary.ts'
import { newId } from '../newId.ts'
import { joinArgs, splitArgs } from './args.ts'
import type { McpCatalogEntry } from './catalogue.ts'

export const MCP_TRANSPORTS = ['stdio', 'http', 'sse'] as const

/** A server as its form shows it. All texts are as typed. */
export interface McpServerForm {
  /** None for a new server. */
  id: string | null
  name: string
  transport: (typeof MCP_TRANSPORTS)[number]
  command: string
  args: string
  url: string
  /** A JSON object, or nothing. */
  headers: string
  envRows: readonly { key: string; value: string }[]
  timeout: string
  autoReconnect: boolean
  cwd: string
  docsUrl?: string
  /** Whatever has filled the form, whose variables are the user's to give. */
  fromPreset?: string
  catalogId?: string
  /** The server that is edited, before anything was typed. Of its secrets the page knows the masks. */
  stored?: MCPServerConfig
}

export const emptyServerForm = (): McpServerForm => ({
  id: null,
  name: '',
  transport: 'stdio',
  command: '',
  args: '',
  url: '',
  headers: '',
  envRows: [],
  timeout: '',
  autoReconnect: false,
  cwd: '',
})

export const formFromConfig = (server: MCPServerConfig): McpServerForm => ({
  ...emptyServerForm(),
  ...launchOf(server),
  id: server.id,
  name: server.name,
  headers: hasAny(server.headers) ? JSON.stringify(server.headers) : '',
  envRows: envRowsOf(server.env),
  timeout: server.timeoutMs ? String(server.timeoutMs) : '',
  autoReconnect: server.autoReconnect === true,
  ...(server.catalogId && { catalogId: server.catalogId }),
  stored: server,
})

export const formFromCatalogEntry = (entry: McpCatalogEntry): McpServerForm => ({
  ...emptyServerForm(),
  ...launchOf(entry),
  name: entry.name,
  headers: hasAny(entry.headers) ? JSON.stringify(entry.headers, null, 2) : '',
  envRows: envRowsOf(entry.env),
  docsUrl: entry.docsUrl,
  fromPreset: entry.id,
  catalogId: entry.id,
})

export const formFromPreset = (preset: McpPreset): McpServerForm => ({
  ...emptyServerForm(),
  ...launchOf(preset),
  name: preset.name,
  envRows: emptyRowsOf(preset.env),
  docsUrl: preset.docsUrl,
  fromPreset: preset.id,
})

export const formFromRegistryEntry = (result: McpRegistryResult): McpServerForm => ({
  ...emptyServerForm(),
  ...launchOf(result),
  name: result.title || result.name,
  envRows: emptyRowsOf(result.env),
  ...(result.docsUrl && { docsUrl: result.docsUrl }),
})

interface Launch extends Pick<MCPServerConfig, 'transport' | 'command' | 'url' | 'cwd'> {
  args?: readonly string[]
}

const launchOf = ({ transport = 'stdio', command = '', args = [], url = '', cwd = '' }: Launch) => ({
  transport,
  command,
  args: joinArgs(args),
  url,
  cwd,
})

const hasAny = (record: Record<string, string> = {}): boolean => Object.keys(record).length > 0
const envRowsOf = (env: Record<string, string> = {}) =>
  Object.entries(env).map(([key, value]) => ({ key, value }))
const emptyRowsOf = (env?: Record<string, string>) => envRowsOf(env).map(({ key }) => ({ key, value: '' }))

/** What keeps a form from being saved. */
export function serverFault(form: McpServerForm): Text | null {
  const isRemote = form.transport !== 'stdio'
  const timeout = form.timeout.trim()
  if (isRemote && !parseHeaders(form.headers)) return 'mcp.err.headers'
  if (timeout && !(/^\d+$/.test(timeout) && Number(timeout) >= 1000)) return 'mcp.err.timeout'
  if (!form.name.trim()) return 'mcp.err.name'
  if (!isRemote && !form.command.trim()) return 'mcp.err.command'
  if (isRemote && !/^https?:\/\//i.test(form.url.trim())) return 'mcp.err.url'
  const lost = lostSecret(form)
  return lost === undefined ? null : typeItAgain(lost)
}

export function configFromForm(form: McpServerForm): MCPServerConfig {
  const { id, name, transport, command, url, timeout, autoReconnect, catalogId } = form
  const headers = parseHeaders(form.headers)
  const cwd = form.cwd.trim()
  return {
    id: id ?? newId(),
    name: name.trim(),
    transport,
    env: envOf(form),
    enabled: true,
    ...(transport === 'stdio'
      ? { command: command.trim(), args: argsOf(form), ...(cwd && { cwd }) }
      : { command: '', url: url.trim(), ...(headers && hasAny(headers) && { headers }) }),
    ...(timeout.trim() && { timeoutMs: Number(timeout) }),
    ...(autoReconnect && { autoReconnect }),
    ...(catalogId && { catalogId }),
  }
}

/** A line that nobody has touched means what is stored, also where it could not be read back. */
function argsOf({ args, stored }: McpServerForm): string[] {
  const before = stored?.args ?? []
  return args === joinArgs(before) ? [...before] : splitArgs(args)
}

const envOf = ({ envRows }: McpServerForm): Record<string, string> =>
  Object.fromEntries(envRows.map(({ key, value }) => [key.trim(), value]).filter(([key]) => key))

/** Null for what is no JSON object. */
function parseHeaders(text: string): Record<string, string> | null {
  if (!text.trim()) return {}
  const headers = parseRecord(text)
  return (
    headers &&
    Object.fromEntries(
      Object.entries(headers).map(([name, value]) => [
        name,
        typeof value === 'string' ? value : JSON.stringify(value),
      ]),
    )
  )
}

/** Stands in each mask, and in no secret. */
const MASK = '…'

/** A mask is good for the place that it came from, and no other: under a new name it would save nothing. */
function lostSecret(form: McpServerForm): string | undefined {
  const isRemote = form.transport !== 'stdio'
  const places = [
    [envOf(form), form.stored?.env],
    [(isRemote && parseHeaders(form.headers)) || {}, form.stored?.headers],
  ] as const
  return places
    .flatMap(([now, before = {}]) =>
      Object.keys(now).filter((name) => now[name]?.includes(MASK) && now[name] !== before[name]),
    )
    .at(0)
}

const typeItAgain = (name: string): Text => ({
  en: `Type the value of ${name} again: what stands there is only its mask`,
  ar: `اكتب قيمة ${name} من جديد: الظاهر هنا قناعها فقط`,
})

/** How a server is reached, on one line. */
export function serverCommandSummary(server?: Launch): string {
  if (!server) return ''
  const { transport = 'stdio', command, args = [], url } = server
  return transport === 'stdio' ? [command, ...args].join(' ').trim() : (url ?? '')
}
