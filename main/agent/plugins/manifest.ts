/*
 * Turns an unknown value into a manifest that can be stored, or throws PLUGIN_INVALID with the
 * first fault. validateManifest checks the members of the record itself, hands the servers to
 * serverOf and the prompts to promptOf, and lays their results over the raw record. The tests go
 * through `check`, which also narrows the type, so the code after it can use the value without
 * casts. The length limits and NUL tests sit in small predicates at the end.
 */
import { isRecord } from '../../../shared/base/isRecord.ts'
import { trimmedText } from '../../../shared/base/text.ts'
import { PLUGIN_SOURCES, type PluginSource } from '../../../shared/learned/plugins.ts'
import type { MCPServerConfig } from '../../../shared/mcp.ts'

/** Always a single name of a folder. */
export const PLUGIN_ID = /^[a-z0-9][a-z0-9-_.]{1,63}$/
/**
 * One character and up to 59 more make the 60 that the message names. Unlike a plugin id it takes
 * no dot, so `a.b` is refused.
 */
export const PROMPT_NAME = /^[a-z0-9][a-z0-9_-]{0,59}$/

/** Of a manifest file, wherever it comes from. */
export const MAX_PLUGIN_BYTES = 2 * 1024 * 1024

const MAX_SERVERS = 16
const MAX_PROMPTS = 32
/**
 * Counted in UTF-8 bytes, not in characters.
 */
const MAX_PROMPT_BYTES = 64 * 1024
const TRANSPORTS = ['stdio', 'http', 'sse'] as const

export interface PluginPrompt {
  /** Typed after a slash. */
  name: string
  /**
   * Kept exactly as given, with its line breaks and outer spaces; only a blank one is refused.
   */
  prompt: string
  description?: string
}

/** Members that are not listed here travel with the record unchanged. */
export interface PluginManifest {
  id: string
  name: string
  version: string
  description?: string
  author?: string
  engineVersion?: string
  /**
   * A raw manifest without it counts as enabled.
   */
  enabled: boolean
  /**
   * installPluginFromObject sets this and `installedAt` after validation, so what a manifest
   * claims about its origin does not last through an install.
   */
  source?: PluginSource
  installedAt?: number
  mcpServers: MCPServerConfig[]
  prompts: PluginPrompt[]
  [member: string]: unknown
}

/** What the program itself means by a slash and this word. */
const RESERVED_COMMANDS: ReadonlySet<string> = new Set(
  `clear compact rewind undo continue fork export goal schedule handoff init context cost dna build plan debug review
  tests diff test explain commit pr grill changelog flows effort model profile mode budget settings theme lang plans
  terminal help git mcp skills usage library prompts status share plugins`.split(/\s+/),
)

/**
 * The manifest as it is stored. It throws at the first thing that is wrong with it, and since the user reads only that
 * one, the order of the checks is part of what this does.
 */
export function validateManifest(raw: unknown): PluginManifest {
  check(isRecord(raw), 'not a JSON object')
  // The defaults stand in for undefined only. A null list reaches the array check and is refused
  // there.
  const { id, name, version, enabled, source, mcpServers = [], prompts = [] } = raw
  check(typeof id === 'string' && PLUGIN_ID.test(id), `id must match ${PLUGIN_ID.source}`)
  check(isSaid(name, 120), 'name must be a non-empty string (max 120 chars)')
  for (const key of ['description', 'author', 'engineVersion'])
    check(raw[key] === undefined || isText(raw[key], 500), `${key} must be a string (max 500 chars)`)
  check(enabled === undefined || typeof enabled === 'boolean', 'enabled must be a boolean')
  check(source === undefined || PLUGIN_SOURCES.some((known) => known === source), 'unknown source')
  check(Array.isArray(mcpServers), 'mcpServers must be an array')
  check(Array.isArray(prompts), 'prompts must be an array')
  // Counted before the entries are looked at, so an overlong list is refused without checking each
  // of them.
  check(mcpServers.length <= MAX_SERVERS, `too many mcpServers (max ${MAX_SERVERS})`)
  check(prompts.length <= MAX_PROMPTS, `too many prompts (max ${MAX_PROMPTS})`)
  // Servers go before prompts, so a manifest with a fault in both tells of the server.
  const servers = mcpServers.map(serverOf)
  const taken = new Set<string>()
  const commands = prompts.map((entry, index) => promptOf(entry, index, taken))
  // Last on purpose of the order: an empty version is told only when servers and prompts are in
  // order.
  check(isSaid(version, 40), 'version must be a non-empty string (max 40 chars)')
  // `raw` comes first so that the cleaned members replace their raw forms while unknown ones pass
  // through.
  return {
    ...raw,
    id,
    name: name.trim(),
    version: version.trim(),
    enabled: enabled !== false,
    mcpServers: servers,
    prompts: commands,
  }
}

const UNREACHABLE = 'each mcpServer needs a name and command|url'

function serverOf(entry: unknown, index: number): MCPServerConfig {
  const place = `mcpServers[${index}]`
  check(isRecord(entry), `${place} must be an object`)
  // `url` is kept out of `rest` so that a blank one disappears; it returns at the end, trimmed,
  // when there is something in it. Members such as `cwd`, `env` and `headers` travel in `rest`.
  const { url: _, transport = 'stdio', args, ...rest } = entry
  const name = trimmedText(entry.name)
  const id = trimmedText(entry.id) || name
  check(name !== '', UNREACHABLE)
  check(isArgument(id, 120) && isArgument(name, 120), `${place} id/name is too long or contains NUL`)
  check(isTransport(transport), `${place} transport must be stdio|http|sse`)

  const url = trimmedText(entry.url)
  const remote = transport !== 'stdio'
  // A remote server needs no command and gets its transport as one: `http` gives the command
  // "http". For stdio nothing is filled in, and the next check refuses the empty text.
  const command = trimmedText(entry.command) || (remote ? transport : '')
  check(remote ? url !== '' : command !== '', UNREACHABLE)
  check(!remote || isPlainAddress(url), `${place} url must be a plain http(s) URL`)
  check(isArgument(command, 1024), `${place} command is invalid`)
  check(args === undefined || areArguments(args), `${place} args must be ≤64 short strings`)
  checkVariables(entry.env, `${place} env`)
  checkVariables(entry.headers, `${place} headers`)
  // The checked values come after `rest` and so win over their untrimmed forms. `enabled` is set
  // to true whatever the entry says.
  return { ...rest, id, name, transport, command, ...(url && { url }), ...(args && { args }), enabled: true }
}

function promptOf(entry: unknown, index: number, taken: Set<string>): PluginPrompt {
  check(isRecord(entry), `prompts[${index}] must be an object`)
  const { prompt, description } = entry
  // Lowered before the checks below, so "Help" meets the reserved "help", and "A" after "a" is a
  // duplicate.
  const name = trimmedText(entry.name).toLowerCase()
  check(PROMPT_NAME.test(name), `prompt name must match ${PROMPT_NAME.source} (max 60)`)
  check(!RESERVED_COMMANDS.has(name), `prompt name "/${name}" is reserved by a builtin command`)
  check(!taken.has(name), `duplicate prompt name "/${name}"`)
  taken.add(name)
  // isSaid goes first because Buffer.byteLength throws on what is no string. The byte count is
  // then needed for texts whose characters take more than one byte.
  check(
    isSaid(prompt, MAX_PROMPT_BYTES) && Buffer.byteLength(prompt) <= MAX_PROMPT_BYTES,
    `prompt "/${name}" needs a non-empty body (max 64KB)`,
  )
  check(
    description === undefined || isText(description, 200),
    `prompt "/${name}" description must be a string (max 200 chars)`,
  )
  return { name, prompt, ...(description !== undefined && { description: oneLine(description) }) }
}

/**
 * Serves both `env` and `headers`. Leaving the member out is fine, but null is refused, as is a
 * number for a value.
 */
function checkVariables(value: unknown, place: string): void {
  if (value === undefined) return
  check(isRecord(value) && Object.keys(value).length <= 64, `${place} must be a small object`)
  for (const [name, text] of Object.entries(value))
    check(isArgument(text, 4096), `${place}.${name} must be a string`)
}

function check(holds: boolean, fault: string): asserts holds {
  if (!holds) throw new Error(`PLUGIN_INVALID: ${fault}`)
}

/**
 * A whole run of breaks becomes one space: "Two\r\nlines" gives "Two lines".
 */
export const oneLine = (text: string): string => text.replace(/[\r\n]+/g, ' ').trim()

const isText = (value: unknown, max: number): value is string =>
  typeof value === 'string' && value.length <= max

/**
 * The limit applies to the text before trimming, so outer spaces count towards it.
 */
const isSaid = (value: unknown, max: number): value is string => isText(value, max) && value.trim() !== ''

/** What a program can be given: no such text holds a NUL. */
const isArgument = (value: unknown, max: number): value is string =>
  isText(value, max) && !value.includes('\0')

const areArguments = (value: unknown): value is string[] =>
  Array.isArray(value) && value.length <= 64 && value.every((each) => isArgument(each, 2048))

/**
 * `some` rather than `includes`, which would not accept an argument of type unknown here.
 */
const isTransport = (value: unknown): value is (typeof TRANSPORTS)[number] =>
  TRANSPORTS.some((known) => known === value)

function isPlainAddress(text: string): boolean {
  if (!URL.canParse(text)) return false
  const { protocol, username, password } = new URL(text)
  return /^https?:$/.test(protocol) && username === '' && password === ''
}
