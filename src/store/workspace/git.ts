import type { Slice } from '../appStore.ts'
import { ask, bridgeCall } from '../bridge.ts'

export interface GitActions {
  loadGit(): Promise<void>
  /** A "!" before a path takes it back out of the index. */
  gitStage(paths: string[]): Promise<void>
  /** Gives back what the commit has answered. */
  gitCommit(message: string): Promise<string>
}

export const gitSlice: Slice<GitActions> = (set, get) => ({
  async loadGit() {
    const { workspace } = get()
    const git = workspace ? await bridgeCall('gitStatus', workspace) : null
    if (get().workspace === workspace) set({ git })
  },

  async gitStage(paths) {
    if (paths.length === 0) return
    try {
      await ask('gitStage', get().workspace, paths)
    } finally {
      // One path that fails stops no other.
      await get().loadGit()
    }
  },

  async gitCommit(message) {
    const answer = await ask('gitCommit', get().workspace, message)
    await get().loadGit()
    return answer
  },
})
