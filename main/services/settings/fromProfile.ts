import { isRecord } from '../../../shared/base/isRecord.ts'
import { trimmedText } from '../../../shared/base/text.ts'
import { providerBaseUrl } from '../../../shared/models/presets.ts'
import type { AppSettings } from '../../../shared/settings/settings.ts'
import { decode, isMaskedSecret } from './secretCodec.ts'
import { readSettings, saveSettings, storedSecrets } from './store.ts'

/** What the store takes for "as it is kept here". */
const KEPT = '…'

type Entry = Record<string, unknown>

/**
 * Puts the settings of a profile in place of this machine's. A profile has masks where secrets stood: the ones that
 * are kept here stay, but only where they go the same way as before.
 */
export function saveSettingsOfProfile(given: Entry): void {
  const here = readSettings()
  const locked = lockedPlaces()

  function provider(id: string, entry: Entry): Entry {
    if (isTold(entry.apiKey)) return entry
    const own: Entry = { ...here.providers[id as keyof typeof here.providers] }
    if (locked.some((place) => place === JSON.stringify(['providers', id]))) return own
    const stays = addressOf(id, entry) === addressOf(id, own)
    return { ...entry, apiKey: stays ? KEPT : '' }
  }

  function server(entry: Entry): Entry {
    const own: Entry | undefined = here.mcpServers.find(({ id }) => id && id === entry.id)
    const places = JSON.stringify(['mcpServers', entry.id]).replace(/]$/, ',')
    if (own && locked.some((place) => place.startsWith(places))) return own
    if (own && wayOf(entry) === wayOf(own)) return entry
    return { ...entry, ...withoutMasks(entry, 'env'), ...withoutMasks(entry, 'headers') }
  }

  const providers = Object.entries(isRecord(given.providers) ? given.providers : {})
  const servers: unknown[] = Array.isArray(given.mcpServers) ? given.mcpServers : []
  saveSettings({
    ...given,
    providers: Object.fromEntries(
      providers.map(([id, entry]) => [id, isRecord(entry) ? provider(id, entry) : entry]),
    ),
    mcpServers: servers.map((entry) => (isRecord(entry) ? server(entry) : entry)),
    apiServer: withToken(given.apiServer),
    remote: withToken(given.remote),
  } as unknown as AppSettings)
}

/** Where secrets stand that the keystore doesn't give out now. Their entries stay whole until it does. */
const lockedPlaces = (): string[] =>
  [...storedSecrets()].filter(([, stored]) => decode(stored) === null).map(([place]) => place)

export const isTold = (secret: unknown): boolean => trimmedText(secret) !== '' && !isMaskedSecret(secret)

export const addressOf = (id: string, { baseUrl }: Entry): string => providerBaseUrl(id, trimmedText(baseUrl))

/** Whoever gets the values of an MCP server: the program that is started, or the address that is called. */
export const wayOf = ({ command, args, cwd, url }: Entry): string =>
  JSON.stringify([command || '', args ?? [], cwd || '', url || ''])

/** The names stay, so that the user sees what is to be filled in. */
function withoutMasks(entry: Entry, map: 'env' | 'headers'): Entry {
  const values = entry[map]
  if (!isRecord(values)) return {}
  const told = Object.entries(values).map(([name, value]) => [name, isMaskedSecret(value) ? '' : value])
  return { [map]: Object.fromEntries(told) }
}

function withToken(group: unknown): Entry {
  const given = isRecord(group) ? group : {}
  return { ...given, token: isTold(given.token) ? given.token : KEPT }
}
