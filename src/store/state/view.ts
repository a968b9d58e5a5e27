/** The views of the work slot, by what `rail` says while they are shown. */
export type ViewName =
  | 'home'
  | 'workspace'
  | 'sessions'
  | 'git'
  | 'mcp'
  | 'usage'
  | 'dna'
  | 'flows'
  | 'skills'
  | 'artifacts'
  | 'library'
  | 'wiki'
  | 'prompts'
  | 'subagents'
  | 'signature'
  | 'search'
  | 'editor'

export type PanelName = 'chat' | 'files' | 'preview' | 'terminal'

/** What lies over the window while the store says so. */
export type DialogName =
  | 'clone'
  | 'diff'
  | 'guide'
  | 'modelPicker'
  | 'newProject'
  | 'onboarding'
  | 'palette'
  | 'rewind'
  | 'settings'
  | 'shortcuts'
  | 'subagent'
  | 'welcome'
  | 'whatsNew'

/** Something that the window may have, and a command may open. */
export type Surface = ViewName | PanelName | DialogName

/** How the window is arranged, and what is open in it. It stays whatever is worked on. */
export interface ViewState {
  /** The view that is shown: one of the rail, "editor" or "search". */
  rail: string
  /** The views and panels that the window has. Null until it has said so. */
  surfaces: readonly Surface[] | null
  chatOpen: boolean
  chatWidth: number
  focusMode: boolean
  terminalOpen: boolean
  termHeight: number
  previewOpen: boolean
  /** The details of the run are on show, with the skills among them. */
  skillsOpen: boolean
  scheduledOpen: boolean

  paletteOpen: boolean
  /** It lists the journals of the last runs in place of the commands. */
  paletteJournals: boolean
  modelPickerOpen: boolean
  /** What is typed in the picker stays for the next time. */
  modelFilter: string
  ownModel: string
  settingsOpen: boolean
  settingsSection: string
  shortcutsOpen: boolean
  /** The guide to what the program can do. */
  guideOpen: boolean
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
  paletteJournals: false,
  modelPickerOpen: false,
  modelFilter: '',
  ownModel: '',
  settingsOpen: false,
  settingsSection: 'general',
  shortcutsOpen: false,
  guideOpen: false,
  onboardingOpen: false,
  newProjectOpen: false,
  cloneOpen: false,

  notice: null,
  composerInsert: null,
})
