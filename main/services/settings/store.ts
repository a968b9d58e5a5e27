import { accessSync, constants, existsSync, statSync } from 'node:fs'
import { basename, join } from 'node:path'
import { isRecord } from '../../../shared/base/isRecord.ts'
import { messageOf } from '../../../shared/base/messageOf.ts'
import {
  type AppSettings,
  CURRENT_SCHEMA_VERSION,
  DEFAULT_SETTINGS,
  normalizeAllowModelFailover,
} from '../../../shared/settings/settings.ts'
import { platform } from '../../platform/index.ts'
import { writeAtomicSync } from '../files/atomicWrite.ts'
import { jsonText, readJson, setAside } from '../files/jsonStore.ts'
import { logLine } from '../log/log.ts'
import { migrateSettings } from './migrate.ts'
import { warn } from './secretCodec.ts'
import { decodeSecrets, encodeSecrets, type Secrets, secretsIn } from './secretPlaces.ts'
import { providerEntries, withDefaults } from './withDefaults.ts'

/** As last read. Without a time it is no longer up to date, and only better than the defaults. */
let cached: { path: string; time: number | null; settings: Readonly<AppSettings> } | null = null
/** Secrets that the keystore could not encrypt. They are never written and end with the program. */
let heldSecrets: Secrets = new Map()
let diskReads = 0

/**
 * The settings as they are now, secrets readable. Ask at the moment of use, it costs one look at the file's time;
 * the record is shared and frozen, so a change is a copy handed to `saveSettings`. Never throws: while the file
 * cannot be read, it gives what was read last, or else the defaults.
 */
export function getSettings(): Readonly<AppSettings> {
  try {
    return readSettings()
  } catch (error) {
    warnUnreadable(settingsPath(), error)
    return defaultSettings()
  }
}

/** The same for whoever will build on them: throws rather than giving defaults in place of a file that is there. */
export function readSettings(): Readonly<AppSettings> {
  const path = settingsPath()
  // Taken before reading: what is written meanwhile is then seen by the next call.
  const time = modifiedAt(path)
  const known = cached?.path === path ? cached : null
  if (known && known.time !== null && known.time === time) return known.settings
  diskReads += 1
  try {
    const stored = readRecord(path)
    if (!stored) return defaultSettings()
    const settings = deepFreeze(decodeSecrets(withDefaults(migrated(path, stored)), heldSecrets))
    cached = { path, time, settings }
    return settings
  } catch (error) {
    // For a moment only, as a rule.
    if (known) return known.settings
    throw error
  }
}

/**
 * Writes a whole record: what it lacks is gone. A secret may come readable, as stored, or as the mask that the page
 * got, which keeps the stored one. Returns the settings as read back; throws when the file cannot be read or written.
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

/** The secrets in the form in which the file holds them. */
export const storedSecrets = (): Secrets => secretsIn(readRecord(settingsPath()) ?? {})

export function invalidateSettingsCache(): void {
  if (cached) cached = { ...cached, time: null }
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

/** What the file holds; null when there is none, or it is damaged. Throws when it cannot be read. */
function readRecord(path: string): Record<string, unknown> | null {
  const stored = readJson(path)
  if (stored?.fault) warnUnreadable(path, stored.fault)
  return isRecord(stored?.value) ? stored.value : null
}

const defaultSettings = (): Readonly<AppSettings> => deepFreeze(structuredClone(DEFAULT_SETTINGS))

const warnUnreadable = (path: string, error: unknown): void =>
  warn(`${basename(path)} could not be read/parsed — using safe defaults: ${messageOf(error)}`)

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

function deepFreeze<T>(value: T): T {
  if (typeof value !== 'object' || value === null) return value
  for (const member of Object.values(value)) deepFreeze(member)
  return Object.freeze(value)
}
