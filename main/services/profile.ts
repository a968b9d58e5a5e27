import { isRecord } from '../../shared/base/isRecord.ts'
import { messageOf } from '../../shared/base/messageOf.ts'
import type { ProfileImportResult } from '../../shared/bridge/settings.ts'
import { logLine } from './log/log.ts'
import { saveSettingsOfProfile } from './settings/fromProfile.ts'
import { maskSettingsForRenderer } from './settings/secretPlaces.ts'
import { getSettings } from './settings/store.ts'

export const PROFILE_FORMAT = 'vavedi-profile'
export const PROFILE_VERSION = 1
/** The release that brought this format. */
export const PROFILE_APP_VERSION = '11.12.0'

/** What the user has built up here, to be kept or taken to another machine. Its secrets are masked. */
export const exportProfile = (now = new Date()) => ({
  format: PROFILE_FORMAT,
  version: PROFILE_VERSION,
  exportedAt: now.toISOString(),
  appVersion: PROFILE_APP_VERSION,
  settings: maskSettingsForRenderer(getSettings()),
  dna: {},
  skills: [],
  prompts: [],
})

/** What must hold, in this order; the first that doesn't names the fault. */
const CHECKS: readonly (readonly [code: string, holds: (profile: Record<string, unknown>) => boolean])[] = [
  ['PROFILE_BAD_FORMAT', ({ format }) => format === PROFILE_FORMAT],
  ['PROFILE_BAD_VERSION', ({ version }) => version === PROFILE_VERSION],
  ['PROFILE_BAD_SETTINGS', ({ settings }) => isRecord(settings)],
  ['PROFILE_BAD_DNA', ({ dna }) => isRecord(dna)],
  ['PROFILE_BAD_SKILLS', ({ skills }) => Array.isArray(skills)],
  ['PROFILE_BAD_PROMPTS', ({ prompts }) => Array.isArray(prompts)],
]

interface Profile {
  settings: Record<string, unknown>
}

export function validateProfile(raw: unknown): { ok: true; profile: Profile } | { ok: false; error: string } {
  if (!isRecord(raw)) return { ok: false, error: 'PROFILE_NOT_OBJECT' }
  const fault = CHECKS.find(([, holds]) => !holds(raw))
  return fault ? { ok: false, error: fault[0] } : { ok: true, profile: raw as unknown as Profile }
}

/** Restores a profile and says what of it is restored. One that is none changes nothing. */
export function importProfile(raw: unknown): ProfileImportResult {
  const checked = validateProfile(raw)
  if (!checked.ok) return checked
  try {
    saveSettingsOfProfile(checked.profile.settings)
  } catch (error) {
    logLine('error', 'profile', `the settings could not be restored: ${messageOf(error)}`)
    return { ok: false, error: 'PROFILE_RESTORE_FAILED' }
  }
  return { ok: true, settings: true, dna: false, skills: 0, prompts: 0 }
}
