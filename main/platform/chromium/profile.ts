import { existsSync, mkdirSync, readlinkSync, rmSync, writeFileSync } from 'node:fs'
import { hostname } from 'node:os'
import { join } from 'node:path'

/** Makes the browser's folder ready for its start. Until the page has painted, a window has a shade of `colour`. */
export function prepareProfile(profile: string, colour?: string): void {
  const preferences = join(profile, 'Default', 'Preferences')
  if (!existsSync(preferences)) {
    mkdirSync(join(profile, 'Default'), { recursive: true, mode: 0o700 })
    writeFileSync(preferences, JSON.stringify(preferencesWith(colour)))
  }
  releaseLock(join(profile, 'SingletonLock'))
}

/** What no switch covers. The page has fields for keys, which the browser must not offer to remember. */
const preferencesWith = (colour?: string) => ({
  browser: {
    enable_spellchecking: false,
    // Dark, in a neutral variant of the colour, which counts as a signed number with its opacity in front.
    ...(colour && {
      theme: { color_scheme: 2, color_variant2: 2, user_color2: Number(colour.replace('#', '0xff')) | 0 },
    }),
  },
  credentials_enable_service: false,
  autofill: { profile_enabled: false, credit_card_enabled: false },
})

/** After a crash under another host name the browser would ask whether another computer uses the profile. */
function releaseLock(lock: string): void {
  try {
    if (!readlinkSync(lock).startsWith(`${hostname()}-`)) rmSync(lock)
  } catch {
    // There is none, as always but after a crash.
  }
}
