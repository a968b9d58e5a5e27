import { isRecord } from '../../../shared/base/isRecord.ts'
import type { AppSettings } from '../../../shared/settings/settings.ts'
import { CLEAR, decode, decryptSecret, encryptSecret, isMaskedSecret, maskSecret } from './secretCodec.ts'

/** Where a secret stands, as a text that can be looked up: `["mcpServers","srv-1","env","TOKEN"]`. */
type SecretPlace = string

/** Secrets by their place. */
export type Secrets = ReadonlyMap<SecretPlace, string>

/**
 * A copy of the settings in which every secret is what `replace` makes of it. This is the one list of the places
 * that hold secrets. A key or token that is missing is offered as an empty text, and one that comes back empty is
 * left out; the variables and headers of an MCP server keep their names. Takes any JSON record and never throws.
 */
export function mapSecrets<T extends Record<string, unknown>>(
  settings: T,
  replace: (text: string, place: SecretPlace) => string,
): T {
  const copy: Record<string, unknown> = { ...settings }
  copy.providers = mapMembers(copy.providers, (entry, id) => withSecret(entry, 'apiKey', ['providers', id]))
  for (const group of ['apiServer', 'remote']) {
    if (group in copy) copy[group] = withSecret(copy[group], 'token', [group])
  }
  if (Array.isArray(copy.mcpServers)) copy.mcpServers = copy.mcpServers.map(withServerSecrets)
  return copy as T

  function withSecret(record: unknown, member: string, path: string[]): unknown {
    if (!isRecord(record)) return record
    const { [member]: value } = record
    const text = replace(typeof value === 'string' ? value : '', JSON.stringify(path))
    const changed = { ...record, [member]: text }
    if (text === '') delete changed[member]
    return changed
  }

  function withServerSecrets(server: unknown, index: number): unknown {
    if (!isRecord(server)) return server
    const changed = { ...server }
    for (const map of ['env', 'headers']) {
      if (!isRecord(server[map])) continue
      changed[map] = mapMembers(server[map], (value, name) =>
        replace(plainText(value), JSON.stringify(['mcpServers', server.id ?? index, map, name])),
      )
    }
    return changed
  }
}

/** What the page may see of the settings. */
export const maskSettingsForRenderer = (settings: AppSettings): AppSettings =>
  mapSecrets(settings, maskSecret)

export function secretsIn(settings: Record<string, unknown>): Secrets {
  const found = new Map<SecretPlace, string>()
  mapSecrets(settings, (text, place) => {
    found.set(place, text)
    return text
  })
  return found
}

/** The settings with their secrets readable. `held` are those that only the memory has. */
export function decodeSecrets<T extends Record<string, unknown>>(settings: T, held: Secrets): T {
  return mapSecrets(settings, (text, place) => {
    // A mask that got into the file is no credential.
    const stored = isMaskedSecret(text) ? '' : text
    // The control API decodes its token itself.
    const clear = place === API_TOKEN ? stored : decryptSecret(stored)
    return clear || (held.get(place) ?? '')
  })
}

/**
 * The settings as they go to the file, given what the file holds now. Secrets that cannot be encrypted come back
 * in `held`, for the memory to keep.
 */
export function encodeSecrets<T extends Record<string, unknown>>(
  settings: T,
  file: Record<string, unknown>,
  before: Secrets,
) {
  const storedSecrets = secretsIn(file)
  const held = new Map<SecretPlace, string>()
  const record = mapSecrets(settings, (text, place) => {
    const inFile = storedSecrets.get(place) ?? ''
    const stored = isMaskedSecret(inFile) ? '' : inFile
    const ofServer = place.startsWith('["mcpServers"')
    const given = isMaskedSecret(text)
      ? stored || (before.get(place) ?? '')
      : ofServer && text !== ''
        ? CLEAR + text
        : text.trim()
    // What cannot be decoded reads as empty and comes back empty. The keystore may only be locked: keep it.
    if (given === '') return decode(stored) === null ? stored : ''
    const encrypted = encryptSecret(given)
    if (encrypted !== null) return encrypted
    // These also carry ordinary settings, which must survive a restart.
    if (ofServer) return given
    const clear = decode(given) ?? ''
    if (stored !== '' && decode(stored) === clear) return stored
    held.set(place, clear)
    return ''
  })
  return { record, held }
}

const API_TOKEN: SecretPlace = JSON.stringify(['apiServer'])

const plainText = (value: unknown): string =>
  typeof value === 'object' || value === undefined ? '' : String(value)

function mapMembers(record: unknown, change: (value: unknown, name: string) => unknown) {
  if (!isRecord(record)) return {}
  return Object.fromEntries(Object.entries(record).map(([name, value]) => [name, change(value, name)]))
}
