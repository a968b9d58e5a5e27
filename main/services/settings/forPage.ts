import { isDeepStrictEqual } from 'node:util'
import { isRecord } from '../../../shared/base/isRecord.ts'
import { trimmedText } from '../../../shared/base/text.ts'
import type { ProviderId } from '../../../shared/models/providers.ts'
import type { AppSettings } from '../../../shared/settings.ts'
import { setLogLevel } from '../log/log.ts'
import { isMaskedSecret } from './secretCodec.ts'
import { maskSettingsForRenderer } from './secretPlaces.ts'
import { getSettings, saveSettings } from './store.ts'

/** The record as the page has it: the one it last read, or last sent. */
let pageRecord: Record<string, unknown> = {}

export function readSettingsForPage(): AppSettings {
  const settings = getSettings()
  setLogLevel(settings.logs.level)
  const masked = maskSettingsForRenderer(settings)
  pageRecord = masked
  return masked
}

/**
 * The page sends its whole record for each change. Only what differs from the record it had is a change of the
 * user's; the rest may be older than what the main half has stored meanwhile.
 */
export function saveSettingsFromPage(record: unknown): AppSettings {
  if (!isRecord(record)) throw new Error('SETTINGS_INVALID')
  // Masked, so that the secrets which nobody touched stay as they are stored.
  const next: Record<string, unknown> = { ...maskSettingsForRenderer(getSettings()) }
  for (const member of new Set([...Object.keys(pageRecord), ...Object.keys(record)])) {
    if (isDeepStrictEqual(record[member], pageRecord[member])) continue
    if (record[member] === undefined) delete next[member]
    else next[member] = record[member]
  }
  const saved = saveSettings(next as AppSettings)
  pageRecord = record
  setLogLevel(saved.logs.level)
  return maskSettingsForRenderer(saved)
}

/** The key behind what the page sent: the stored one for a mask, undefined for none. */
export function unwrapMaskedKey(provider: ProviderId, key: unknown): string | undefined {
  const text = trimmedText(key)
  return isMaskedSecret(text) ? getSettings().providers[provider]?.apiKey : text || undefined
}
