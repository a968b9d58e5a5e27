/*
 * Changes how the window is arranged and what is open in it, mostly by plain writes to the shared
 * store. Chat width and focus mode are also written to local storage, from which the start state
 * reads them back. Texts handed to the composer and to the capability panel carry a growing
 * number, so that a repeated text still counts as new. Notices clear themselves by timer.
 */
import type { Slice } from './appStore.ts'
import type { CapabilityPanel, DiffViewRequest } from './state/conversation.ts'
import { CHAT_WIDTH_KEY, clampChatWidth, FOCUS_MODE_KEY } from './state/view.ts'
import type { AppState } from './state.ts'

export interface ViewActions {
  setRail(view: string): void
  /** Shows a view, also when the preview covers it. */
  openView(view: string): void
  setFocusMode(on: boolean): void
  toggleChat(): void
  setChatWidth(width: number): void
  setTermHeight(height: number): void

  setPalette(open: boolean, journals?: boolean): void
  setModelPicker(open: boolean): void
  setShortcuts(open: boolean): void
  setGuide(open: boolean): void
  setNewProject(open: boolean): void
  setCloneOpen(open: boolean): void
  /** Without a section, the last one shows. */
  setSettings(open: boolean, section?: string): void
  setDiffView(view: DiffViewRequest | null): void

  insertIntoComposer(text: string): void
  /** Shows one line for a moment. The toast stack makes a toast of it. */
  notify(text: string): void
  clearNotice(): void
  showCapabilityPanel(panel: Pick<CapabilityPanel, 'title' | 'kind' | 'text'>): void
  dismissCapabilityPanel(): void
  addArtifactComment(text: string): void
  removeArtifactComment(index: number): void
  clearArtifactComments(): void
  dismissFlowSuggest(): void
  setCtxWindow(tokens: number): void
  setCtxWindowEstimated(estimated: boolean): void
}

const NOTICE_MS = 3500
const COMMENT_LENGTH = 500

export const viewSlice: Slice<ViewActions> = (set, get) => ({
  setRail: (rail) => set({ rail }),
  openView(view) {
    // Closed once more, it would count as closed by the user for this run.
    if (get().previewOpen) get().setPreviewOpen(false)
    get().setRail(view)
  },
  setFocusMode(focusMode) {
    // Stored as "1" or "0", since local storage holds only strings; the start state takes nothing
    // but "1" for on.
    set({ focusMode })
    store(FOCUS_MODE_KEY, focusMode ? '1' : '0')
  },
  toggleChat: () => set((s) => ({ chatOpen: !s.chatOpen })),
  // Clamped and rounded once, before both writes, so the state and the stored value agree: 719.6
  // gives 720, and 100 gives 320.
  setChatWidth(width) {
    const chatWidth = clampChatWidth(width)
    set({ chatWidth })
    store(CHAT_WIDTH_KEY, String(chatWidth))
  },
  // Kept between 120 and 600, so 50 becomes 120. Unlike the chat width, it is not stored.
  setTermHeight: (height) => set({ termHeight: Math.min(600, Math.max(120, height)) }),

  // Leaving out the second argument turns the journals off, so a plain opening shows the commands
  // again.
  setPalette: (paletteOpen, paletteJournals = false) => set({ paletteOpen, paletteJournals }),
  setModelPicker: (modelPickerOpen) => set({ modelPickerOpen }),
  setShortcuts: (shortcutsOpen) => set({ shortcutsOpen }),
  setGuide: (guideOpen) => set({ guideOpen }),
  setNewProject: (newProjectOpen) => set({ newProjectOpen }),
  setCloneOpen: (cloneOpen) => set({ cloneOpen }),
  // Without a section nothing is spread, and the settingsSection already in the state survives.
  setSettings: (settingsOpen, section) => set({ settingsOpen, ...(section && { settingsSection: section }) }),
  setDiffView: (diffView) => set({ diffView }),

  // Opens the chat as well, in the same update as the text.
  insertIntoComposer: (text) =>
    set((s) => ({ chatOpen: true, composerInsert: { text, seq: nextSeq(s.composerInsert) } })),
  notify(notice) {
    // The same text while it still shows starts no second timer and does not prolong the first.
    if (get().notice === notice) return
    set({ notice })
    setTimeout(() => {
      // A newer notice has a timer of its own.
      if (get().notice === notice) set({ notice: null })
    }, NOTICE_MS)
  },
  clearNotice: () => set({ notice: null }),
  showCapabilityPanel: ({ title, kind, text }) =>
    set((s) => ({
      capabilityPanel: { title, kind, text, seq: nextSeq(s.capabilityPanel), at: Date.now() },
    })),
  dismissCapabilityPanel: () => set({ capabilityPanel: null }),
  addArtifactComment(text) {
    // Trimmed first, so that blanks at the start do not use up the length; what is blank
    // throughout becomes empty and is not added.
    const comment = text.trim().slice(0, COMMENT_LENGTH)
    if (comment) set((s) => ({ artifactComments: [...s.artifactComments, comment] }))
  },
  // The index is a position in the present list: later remarks move down by one, and an index
  // outside the list removes nothing.
  removeArtifactComment: (index) =>
    set((s) => ({ artifactComments: s.artifactComments.filter((_, at) => at !== index) })),
  clearArtifactComments: () => set({ artifactComments: [] }),
  dismissFlowSuggest: () => set({ flowSuggest: null }),
  setCtxWindow: (ctxWindow) => set({ ctxWindow }),
  setCtxWindowEstimated: (ctxWindowEstimated) => set({ ctxWindowEstimated }),
})

/**
 * Null counts as 0, so the first handover gets 1 and the next one 2.
 */
const nextSeq = (previous: AppState['composerInsert'] | CapabilityPanel): number => (previous?.seq ?? 0) + 1

/** The size of a column is not worth an error: without a store, it lasts until the next reload. */
function store(key: string, value: string): void {
  try {
    localStorage.setItem(key, value)
  } catch {}
}
