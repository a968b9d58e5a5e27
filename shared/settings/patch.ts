import { isRecord } from '../base/isRecord.ts'
import type { ProviderId } from '../models/providers.ts'
import type { AppSettings, ProviderEntry } from './settings.ts'

/** Some members of a record. `null` removes one that may be missing. */
export type Changes<T> = { [M in keyof T]?: T[M] | (object extends Pick<T, M> ? null : never) }

/**
 * A change of the settings, as the page sends it. A member is replaced as a whole; of `providers`, each entry is
 * changed member by member.
 */
export type SettingsPatch = {
  [M in keyof AppSettings]?: M extends 'providers'
    ? Partial<Record<ProviderId, Changes<ProviderEntry> | null>>
    : Changes<AppSettings>[M]
}

/** The settings with the patch laid over them. Both halves do it, so that the page sees at once what will be stored. */
export function withPatch(settings: AppSettings, { providers, ...others }: SettingsPatch): AppSettings {
  const next = withChanges(settings, others)
  return isRecord(providers) ? { ...next, providers: withEntries(settings.providers, providers) } : next
}

function withEntries(current: AppSettings['providers'], changes: Record<string, unknown>) {
  const entries = Object.entries(changes).map(([id, entry]) => [
    id,
    isRecord(entry) ? withChanges(current[id as ProviderId] ?? {}, entry) : entry,
  ])
  return withChanges(current, Object.fromEntries(entries))
}

function withChanges<T extends object>(record: T, changes: object): T {
  // What is undefined does not reach the main half, so it changes nothing in the page either.
  const given = new Map(Object.entries(changes).filter(([, value]) => value !== undefined))
  const members = Object.entries({ ...record, ...Object.fromEntries(given) })
  return Object.fromEntries(members.filter(([member]) => given.get(member) !== null)) as T
}
