import type { PermissionMode } from '../../shared/run/vocabulary.ts'
import type { AppSettings, ModelRef, ProviderEntry } from '../../shared/settings.ts'
import { isTheme, THEMES } from '../lib/settings/themes.ts'
import type { Slice } from './appStore.ts'
import { ask, bridge } from './bridge.ts'
import { nextInCycle, PAGE_DEFAULT_SETTINGS } from './state.ts'

export interface SettingsActions {
  /** Puts language, direction and theme on the document. */
  applyDoc(): void
  /** Lays the patch over the settings and saves them. Of `providers`, each entry is merged by itself. */
  updateSettings(patch: Partial<AppSettings>): void
  /** Takes the stored settings over. To be called after the main half has changed them by itself. */
  reloadSettings(): Promise<void>
  /** Sends the settings as they stand to the main half. */
  saveSettings(): void
  setLang(language: string): void
  cycleTheme(): void
  setMode(permissionMode: PermissionMode): void
  setModel(provider: ModelRef['provider'], model: string): void
}

export const settingsSlice: Slice<SettingsActions> = (set, get) => ({
  applyDoc() {
    const { language, theme } = get().settings
    const root = document.documentElement
    root.lang = language
    root.dir = language === 'ar' ? 'rtl' : 'ltr'
    // "follow" is no theme: the shell puts the one here that the system asks for.
    if (theme !== 'follow') root.dataset.theme = theme
  },

  updateSettings(patch) {
    const { settings } = get()
    const providers = patch.providers
      ? { providers: mergeProviders(settings.providers, patch.providers) }
      : undefined
    set({ settings: { ...settings, ...patch, ...providers } })
    get().applyDoc()
    get().saveSettings()
  },

  async reloadSettings() {
    const stored = await ask('getSettings')
    const settings = { ...PAGE_DEFAULT_SETTINGS, ...stored }
    if (settings.theme === 'soft') settings.theme = 'follow'
    set({ settings, settingsLoaded: true })
    get().applyDoc()
  },

  saveSettings() {
    // Before the stored settings have arrived, saving would put the defaults in their place.
    const { settings, settingsLoaded } = get()
    if (settingsLoaded) void bridge.saveSettings?.(settings)
  },

  setLang: (language) => get().updateSettings({ language }),
  cycleTheme: () => get().updateSettings({ theme: themeAfter(get().settings.theme) }),
  setMode: (permissionMode) => get().updateSettings({ permissionMode }),
  setModel: (provider, model) => get().updateSettings({ model: { provider, model } }),
})

/** One that is not offered counts as "follow". */
const themeAfter = (theme: string): string => nextInCycle(THEMES, isTheme(theme) ? theme : 'follow')

type Providers = AppSettings['providers']

function mergeProviders(current: Providers, patch: Providers): Providers {
  const changed = Object.entries(patch).map(([id, entry]): [string, ProviderEntry | null] => [
    id,
    entry && { ...current[id as keyof Providers], ...entry },
  ])
  return { ...current, ...Object.fromEntries(changed) }
}
