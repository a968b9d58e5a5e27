import type { PermissionMode } from '../../../shared/run/vocabulary.ts'
import { readField } from '../../../shared/settings/field.ts'
import { fields, THEMES } from '../../../shared/settings/fields.ts'
import { type SettingsPatch, withPatch } from '../../../shared/settings/patch.ts'
import type { ModelRef } from '../../../shared/settings/settings.ts'
import { nextInCycle } from '../../lib/cycle.ts'
import type { Slice } from '../appStore.ts'
import { ask, bridge } from '../bridge.ts'
import { saveFaultOf } from '../saving.ts'
import { PAGE_DEFAULT_SETTINGS } from '../state.ts'

export interface SettingsActions {
  /** Puts language, direction and theme on the document. */
  applyDoc(): void
  /** Changes the settings here and on the disk. When the disk refuses, the user is told and the change goes back. */
  updateSettings(patch: SettingsPatch): void
  /** The same for what changes with every letter or movement: the disk has it half a second later. */
  updateSettingsSoon(patch: SettingsPatch): void
  /** Saves at once what waits for that. */
  flushSettings(): void
  /** Takes the stored settings over. To be called after the main half has changed them by itself. */
  reloadSettings(): Promise<void>
  setLang(language: string): void
  cycleTheme(): void
  setMode(permissionMode: PermissionMode): void
  setModel(provider: ModelRef['provider'], model: string): void
}

const SOON_MS = 500

export const settingsSlice: Slice<SettingsActions> = (set, get) => {
  let sent = 0
  let answered = 0
  let failure: unknown = null
  let waiting: SettingsPatch | null = null
  let timer: ReturnType<typeof setTimeout> | undefined

  return {
    applyDoc() {
      const { language, theme } = get().settings
      const root = document.documentElement
      root.lang = language
      root.dir = language === 'ar' ? 'rtl' : 'ltr'
      // "follow" is no theme: the shell puts the one here that the system asks for.
      if (theme !== 'follow') root.dataset.theme = theme
    },

    updateSettings(patch) {
      // In the order in which they were made.
      get().flushSettings()
      set({ settings: withPatch(get().settings, patch) })
      get().applyDoc()
      void save(patch)
    },

    updateSettingsSoon(patch) {
      set({ settings: withPatch(get().settings, patch) })
      get().applyDoc()
      // A patch holds its groups whole, so the newer one stands for both.
      waiting = { ...waiting, ...patch }
      clearTimeout(timer)
      timer = setTimeout(() => get().flushSettings(), SOON_MS)
    },

    flushSettings() {
      clearTimeout(timer)
      const patch = waiting
      waiting = null
      if (patch) void save(patch)
    },

    async reloadSettings() {
      get().flushSettings()
      // What a run has used would be lost with the record that counts it.
      get().flushUsageSave()
      const before = sent
      const stored = await ask('getSettings')
      // The answer is older than what the user has changed meanwhile.
      if (sent !== before || waiting) return get().reloadSettings()
      const settings = { ...PAGE_DEFAULT_SETTINGS, ...stored }
      set({ settings, settingsLoaded: true })
      get().applyDoc()
    },

    setLang: (language) => get().updateSettings({ language }),
    cycleTheme() {
      const theme = readField(fields.theme, get().settings) ?? 'follow'
      get().updateSettings({ theme: nextInCycle(THEMES, theme) })
    },
    setMode(permissionMode) {
      const autoApproveEdits = permissionMode === 'autoEdit' || permissionMode === 'fullAccess'
      get().updateSettings({ permissionMode, autoApproveEdits })
    },
    setModel: (provider, model) => get().updateSettings({ model: { provider, model } }),
  }

  async function save(patch: SettingsPatch): Promise<void> {
    // Before the stored settings have arrived, nobody has seen what they would be changing.
    if (!get().settingsLoaded || !bridge.saveSettings) return
    sent += 1
    try {
      await ask('saveSettings', patch)
      set({ saveFault: null })
    } catch (error) {
      failure = error
    }
    answered += 1
    // Of several changes in a row, the last one looks after those that have failed.
    if (failure === null || answered < sent) return
    const error = failure
    failure = null
    // If not even that can be read, the page goes on with what it has.
    await get()
      .reloadSettings()
      .catch(() => {})
    // Said last: what went back may be the language.
    set({ saveFault: saveFaultOf(get, CHANGE_LOST, error) })
  }
}

const CHANGE_LOST = { en: 'Your change could not be saved', ar: 'تعذّر حفظ تغييرك' }
