import { isRecord } from '../../shared/base/isRecord.ts'
import { messageOf } from '../../shared/base/messageOf.ts'
import type { ProfileImportResult } from '../../shared/bridge/settings.ts'
import { logLine } from './log/log.ts'
import { listPrompts, savePrompt } from './prompts.ts'
import { saveSettingsOfProfile } from './settings/fromProfile.ts'
import { maskSettingsForRenderer } from './settings/secretPlaces.ts'
import { getSettings } from './settings/store.ts'

const PROFILE_FORMAT = 'vavedi-profile'
const PROFILE_VERSION = 1
/** The release that brought this format. */
const PROFILE_APP_VERSION = '11.12.0'

/** What travels along although its stores stand above the services. */
export interface LearnedParts {
  dna(): Promise<object>
  skills(): Promise<object[]>
  /** These two fail when nothing could be restored. */
  restoreDna(dna: Record<string, unknown>): void
  restoreSkill(skill: unknown): Promise<void>
}

/**
 * What the user has built up here, to be kept or taken to another machine. Its secrets are masked, and what can't be
 * read is empty.
 */
export const exportProfile = async (learned: LearnedParts, now = new Date()) => ({
  format: PROFILE_FORMAT,
  version: PROFILE_VERSION,
  exportedAt: now.toISOString(),
  appVersion: PROFILE_APP_VERSION,
  settings: maskSettingsForRenderer(getSettings()),
  dna: await learned.dna().catch(() => ({})),
  skills: await learned.skills().catch(() => []),
  prompts: listPrompts(),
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
  dna: Record<string, unknown>
  skills: unknown[]
  prompts: unknown[]
}

function validateProfile(raw: unknown): { ok: true; profile: Profile } | { ok: false; error: string } {
  if (!isRecord(raw)) return { ok: false, error: 'PROFILE_NOT_OBJECT' }
  const fault = CHECKS.find(([, holds]) => !holds(raw))
  return fault ? { ok: false, error: fault[0] } : { ok: true, profile: raw as unknown as Profile }
}

/** Restores a profile and says what of it is restored. One that is none changes nothing. */
export async function importProfile(raw: unknown, learned: LearnedParts): Promise<ProfileImportResult> {
  const checked = validateProfile(raw)
  if (!checked.ok) return checked
  const { settings, dna, skills, prompts } = checked.profile
  const restored = {
    settings: await succeeds('settings', () => saveSettingsOfProfile(settings)),
    // Earlier profiles carry an empty one, which must not take the place of what was learned here.
    dna: Object.keys(dna).length > 0 && (await succeeds('user model', () => learned.restoreDna(dna))),
    skills: 0,
    prompts: prompts.filter((prompt) => isRecord(prompt) && savePrompt(prompt.name, prompt.text).ok).length,
  }
  for (const skill of skills)
    if (await succeeds('skill', () => learned.restoreSkill(skill))) restored.skills++
  return Object.values(restored).some(Boolean)
    ? { ok: true, ...restored }
    : { ok: false, error: 'PROFILE_RESTORE_FAILED' }
}

async function succeeds(part: string, restore: () => unknown): Promise<boolean> {
  try {
    await restore()
    return true
  } catch (error) {
    logLine('warn', 'profile', `${part} not restored: ${messageOf(error)}`)
    return false
  }
}
