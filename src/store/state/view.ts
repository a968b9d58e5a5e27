/** How the window is arranged, and what is open in it. It stays whatever is worked on. */
export interface ViewState {
  /** The view that is shown: one of the rail, "editor" or "search". */
  rail: string
  sidebarOpen: boolean
  /** The views and panels that the window has. Null until it has said so. */
  surfaces: readonly string[] | null
  chatOpen: boolean
  chatWidth: number
  focusMode: boolean
  terminalOpen: boolean
  termHeight: number
  previewOpen: boolean
  skillsOpen: boolean
  scheduledOpen: boolean

  paletteOpen: boolean
  modelPickerOpen: boolean
  settingsOpen: boolean
  settingsSection: string
  shortcutsOpen: boolean
  onboardingOpen: boolean
  newProjectOpen: boolean
  cloneOpen: boolean

  notice: string | null
  composerInsert: Handover | null
}

/** A text handed over. `seq` grows each time, so that the same text twice is noticed. */
export interface Handover {
  text: string
  seq: number
}

export const CHAT_WIDTH_KEY = 'varova.chatWidth'
export const FOCUS_MODE_KEY = 'varova.focusMode'

export const clampChatWidth = (width: number): number => Math.min(720, Math.max(320, Math.round(width)))

export function readChatWidth(): number {
  const width = Number(readStored(CHAT_WIDTH_KEY))
  return Number.isFinite(width) && width > 0 ? clampChatWidth(width) : 400
}

const readFocusMode = (): boolean => readStored(FOCUS_MODE_KEY) === '1'

function readStored(key: string): string | null {
  try {
    return localStorage.getItem(key)
  } catch {
    return null
  }
}

export const startView = (): ViewState => ({
  rail: 'workspace',
  sidebarOpen: true,
  surfaces: null,
  chatOpen: true,
  chatWidth: readChatWidth(),
  focusMode: readFocusMode(),
  terminalOpen: false,
  termHeight: 240,
  previewOpen: false,
  skillsOpen: false,
  scheduledOpen: false,

  paletteOpen: false,
  modelPickerOpen: false,
  settingsOpen: false,
  settingsSection: 'general',
  shortcutsOpen: false,
  onboardingOpen: false,
  newProjectOpen: false,
  cloneOpen: false,

  notice: null,
  composerInsert: null,
})
