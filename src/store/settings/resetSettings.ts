import type { SettingsPatch } from '../../../shared/settings/patch.ts'
import { type AppSettings, DEFAULT_SETTINGS } from '../../../shared/settings/settings.ts'
import { useAppStore } from '../appStore.ts'
import { ask, bridge } from '../bridge.ts'

/** What goes back when everything is reset. Language, theme and first start stay, and what else is not named here. */
function resetPatch({ providers }: Pick<AppSettings, 'providers'>): SettingsPatch {
  const { permissionMode, model, fontSize, terminalFontSize, agent } = DEFAULT_SETTINGS
  return {
    permissionMode,
    model,
    fontSize,
    terminalFontSize,
    agent,
    autoApproveEdits: false,
    checkpointsEnabled: true,
    // A patch changes this table entry by entry.
    providers: Object.fromEntries(Object.keys(providers).map((id) => [id, null])),
    mcpServers: [],
    usageLog: [],
    apiServer: {},
    ui: null,
    preview: null,
    memory: null,
    inlineSuggestions: null,
    closeToTray: null,
    doneNotifications: null,
    // A gate that stayed open would be no reset.
    terminalGuard: null,
    trustWorkspaceSkills: null,
  }
}

/** Throws when the control API can't be switched off: it would go on listening with nobody to see it. */
export async function resetSettings(): Promise<void> {
  const server = bridge.apiServerSet && (await ask('apiServerSet', { enabled: false }))
  if (server?.running) throw new Error(server.error)
  const { settings, updateSettings } = useAppStore.getState()
  updateSettings(resetPatch(settings))
}
