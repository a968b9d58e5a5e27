import type { CloneOptions, CloneResult } from '../../shared/workspace/git.ts'
import type { Slice } from './appStore.ts'
import { ask, bridgeCall, bridgeCallOr } from './bridge.ts'
import { forgetPreviewWishes } from './run/preview.ts'
import { startWorkspace } from './state/workspace.ts'

export interface WorkspaceActions {
  openFolderDialog(): Promise<void>
  openWorkspace(folder: string): Promise<void>
  refreshTree(): Promise<void>
  /** Searches the contents of the files. A blank query clears the results. */
  runSearch(query: string): Promise<void>
  /** Clones, and opens what it has cloned. */
  cloneRepo(options: CloneOptions): Promise<CloneResult>
}

const RECENT = 8

export const workspaceSlice: Slice<WorkspaceActions> = (set, get) => {
  let searches = 0

  return {
    async openFolderDialog() {
      const folder = await ask('openFolderDialog')
      if (folder) await get().openWorkspace(folder)
    },

    async openWorkspace(folder) {
      forgetPreviewWishes()
      set({ ...startWorkspace(), workspace: folder })
      const others = get().settings.recentPaths.filter((path) => path !== folder)
      get().updateSettings({ recentPaths: [folder, ...others].slice(0, RECENT) })
      // The main half reads no folder that it does not know as the workspace.
      await bridgeCall('workspaceSet', folder)
      await get().refreshTree()
      if (get().workspace !== folder) return
      void get().loadGit()
      void get().loadSkills()
      void get().loadDna()
      void get().loadPlaybook()
      void get().loadSubagents()
      void get().newSession()
    },

    async refreshTree() {
      const { workspace } = get()
      if (!workspace) return
      set({ treeLoading: true })
      const fileTree = await ask('readDir', workspace).catch(() => get().fileTree)
      if (get().workspace === workspace) set({ fileTree, treeLoading: false })
    },

    async runSearch(query) {
      searches += 1
      const { workspace } = get()
      if (!query.trim() || !workspace) return set({ searchResults: null, searching: false })
      const search = searches
      set({ searching: true })
      const searchResults = await bridgeCallOr('searchFiles', [], workspace, query)
      // The answer to an earlier query may come after that to a later one, or in another folder.
      if (search === searches && get().workspace === workspace) set({ searchResults, searching: false })
    },

    async cloneRepo(options) {
      const result = await ask('gitClone', options)
      if (result.ok && result.projectPath) await get().openWorkspace(result.projectPath)
      return result
    },
  }
}
