import { isRecord } from '../../../shared/base/isRecord.ts'
import { trimmedText } from '../../../shared/base/text.ts'
import type { ProviderId } from '../../../shared/models/providers.ts'
import { withPatch } from '../../../shared/settings/patch.ts'
import type { AppSettings } from '../../../shared/settings/settings.ts'
import { setLogLevel } from '../log/log.ts'
import { isMaskedSecret } from './secretCodec.ts'
import { maskSettingsForRenderer } from './secretPlaces.ts'
import { getSettings, readSettings, saveSettings } from './store.ts'

export function readSettingsForPage(): AppSettings {
  const settings = readSettings()
  setLogLevel(settings.logs.level)
  return maskSettingsForRenderer(settings)
}

/** What the patch does not name stays as it is stored, whatever the page knows of it. */
export function saveSettingsFromPage(patch: unknown): AppSettings {
  if (!isRecord(patch)) throw new Error('SETTINGS_INVALID')
  // Laid over the masks, each of which keeps its secret.
  const saved = saveSettings(withPatch(maskSettingsForRenderer(readSettings()), patch))
  setLogLevel(saved.logs.level)
  return maskSettingsForRenderer(saved)
}

/** The key behind what the page sent: the stored one for a mask, undefined for none. */
export function unwrapMaskedKey(provider: ProviderId, key: unknown): string | undefined {
  const text = trimmedText(key)
  return isMaskedSecret(text) ? getSettings().providers[provider]?.apiKey : text || undefined
}
