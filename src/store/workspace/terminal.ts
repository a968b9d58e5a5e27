/*
 * Gives the workspace one terminal: opening its panel asks for it, and calls that come while it is
 * being made wait for the same promise.
 */
import type { Slice } from '../appStore.ts'
import { bridgeCallOr } from '../bridge.ts'

export interface TerminalActions {
  /** Creates the workspace's terminal unless there is one. */
  ensureTerminal(): Promise<void>
  toggleTerminal(): Promise<void>
}

export const terminalSlice: Slice<TerminalActions> = (set, get) => {
  let creation: Promise<void> | null = null

  async function create(): Promise<void> {
    const { workspace } = get()
    const terminalId = await bridgeCallOr('termCreate', '', workspace)
    if (terminalId) set({ terminalId, terminalFolder: workspace })
    // An empty id ends here too, so the next call tries again.
    creation = null
  }

  return {
    async ensureTerminal() {
      if (get().terminalId) return
      creation ??= create()
      await creation
    },

    async toggleTerminal() {
      set((s) => ({ terminalOpen: !s.terminalOpen }))
      if (get().terminalOpen) await get().ensureTerminal()
    },
  }
}
