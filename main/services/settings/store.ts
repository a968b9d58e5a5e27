import { accessSync, constants, existsSync, readFileSync, statSync } from 'node:fs'
import { basename, join } from 'node:path'
import { isRecord } from '../../../shared/base/isRecord.ts'
import { messageOf } from '../../../shared/base/messageOf.ts'
import { trimmedText } from '../../../shared/base/text.ts'
import {
  type AppSettings,
  CURRENT_SCHEMA_VERSION,
  DEFAULT_SETTINGS,
  normalizeAllowModelFailover,
} from '../../../shared/settings/settings.ts'
import { platform } from '../../platform/index.ts'
import { writeAtomicSync } from '../files/atomicWrite.ts'
import { isMissing } from '../files/errorCode.ts'
import { jsonText, setAside } from '../files/jsonStore.ts'
import { logLine } from '../log/log.ts'
import { migrateSettings } from './migrate.ts'
import { warn } from './secretCodec.ts'
import { decodeSecrets, encodeSecrets, type Secrets } from './secretPlaces.ts'

let cached: { path: string; time: number; settings: Readonly<AppSettings> } | null = null
/** Secrets that the keystore could not encrypt. They are never written and end with the program. */
let heldSecrets: Secrets = new Map()
let diskReads = 0

/**
 * The settings as they are now, secrets readable. Ask at the moment of use, it costs one look at the file's time;
 * the record is shared and frozen, so a change is a copy handed to `saveSettings`. Never throws.
 */
export function getSettings(): Readonly<AppSettings> {
  const path = settingsPath()
  // Taken before reading: what is written meanwhile is then seen by the next call.
  const time = modifiedAt(path)
  if (cached && cached.path === path && cached.time === time) return cached.settings
  diskReads += 1
  const stored = readRecord(path)
  if (!stored) return deepFreeze(structuredClone(DEFAULT_SETTINGS))
  const settings = deepFreeze(decodeSecrets(withDefaults(migrated(path, stored)), heldSecrets))
  if (time !== null) cached = { path, time, settings }
  return settings
}

/**
 * Writes a whole record: what it lacks is gone. A secret may come readable, as stored, or as the mask that the page
 * got, which keeps the stored one. Returns the settings as read back; throws when the file cannot be written.
 */
export function saveSettings(settings: AppSettings): Readonly<AppSettings> {
  const path = settingsPath()
  const stored = readRecord(path)
  const whole = {
    ...settings,
    schemaVersion: CURRENT_SCHEMA_VERSION,
    agent: {
      ...settings.agent,
      allowModelFailover: normalizeAllowModelFailover(settings.agent?.allowModelFailover),
    },
    providers: providerEntries(settings.providers),
    apiServer: { ...settings.apiServer },
    remote: { ...settings.remote },
  }
  const { record, held } = encodeSecrets(whole, stored ?? {}, heldSecrets)
  if (!stored && existsSync(path)) setAside(path)
  write(path, record)
  heldSecrets = held
  // Two writes within a millisecond can leave the file's time as it was.
  invalidateSettingsCache()
  return getSettings()
}

export function invalidateSettingsCache(): void {
  cached = null
}

/** How often the file was really read, for tests and measurements. */
export const getSettingsDiskReadCount = (): number => diskReads

const settingsPath = (): string => join(platform().paths.userData(), 'settings.json')

function modifiedAt(path: string): number | null {
  try {
    return statSync(path, { throwIfNoEntry: false })?.mtimeMs ?? null
  } catch {
    return null
  }
}

function readRecord(path: string): Record<string, unknown> | null {
  try {
    const value: unknown = JSON.parse(readFileSync(path, 'utf8'))
    return isRecord(value) ? value : null
  } catch (error) {
    if (!isMissing(error))
      warn(`${basename(path)} could not be read/parsed — using safe defaults: ${messageOf(error)}`)
    return null
  }
}

function migrated(path: string, stored: Record<string, unknown>): Record<string, unknown> {
  const current = migrateSettings(stored)
  if (current === stored) return stored
  try {
    write(path, current)
  } catch (error) {
    // The next read migrates again.
    logLine('warn', 'settings', `The migrated settings could not be written: ${error}`)
  }
  return current
}

function write(path: string, record: Record<string, unknown>): void {
  // Replacing the file would not ask whether it may be written.
  if (existsSync(path)) accessSync(path, constants.W_OK)
  writeAtomicSync(path, jsonText(record))
}

const GROUPS = ['model', 'apiServer', 'editor', 'terminal', 'logs', 'voice', 'embeddings', 'agent'] as const

/** Groups are laid over their defaults, one level deep; everything else comes from the file whole. */
function withDefaults(stored: Record<string, unknown>): AppSettings {
  const defaults = structuredClone(DEFAULT_SETTINGS)
  const settings: Record<string, unknown> = { ...defaults, ...stored }
  for (const group of GROUPS) {
    settings[group] = { ...defaults[group], ...(isRecord(stored[group]) ? stored[group] : {}) }
  }
  settings.providers = providerEntries(stored.providers)
  settings.shortcuts = isRecord(stored.shortcuts) ? stored.shortcuts : {}
  // The type says what the members should be. The file may hold anything, and readers check what they need.
  const whole = settings as AppSettings
  whole.agent.allowModelFailover = normalizeAllowModelFailover(whole.agent.allowModelFailover)
  return whole
}

/** The entries that are records, each with its address trimmed and an empty one left out. */
function providerEntries(providers: unknown): AppSettings['providers'] {
  if (!isRecord(providers)) return {}
  const entries = Object.entries(providers).flatMap(([id, entry]) => {
    if (!isRecord(entry)) return []
    const { baseUrl, ...rest } = entry
    const address = trimmedText(baseUrl)
    return [[id, address === '' ? rest : { ...rest, baseUrl: address }]]
  })
  return Object.fromEntries(entries)
}

function deepFreeze<T>(value: T): T {
  if (typeof value !== 'object' || value === null) return value
  for (const member of Object.values(value)) deepFreeze(member)
  return Object.freeze(value)
}
