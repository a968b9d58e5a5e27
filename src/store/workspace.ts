import type { CloneOptions, CloneResult } from '../../shared/workspace/git.ts'
import type { Slice } from './appStore.ts'
import { ask, bridgeCall, bridgeCallOr } from './bridge.ts'
import { forgetPreviewWishes } from './run/preview.ts'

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
      set({
        wsPath: folder,
        fileTree: null,
        searchResults: null,
        previewStatus: null,
        previewError: null,
        previewAuto: null,
        previewUrl: '',
        previewWs: '',
        previewSource: '',
      })
      const others = get().settings.recentPaths.filter((path) => path !== folder)
      get().updateSettings({ recentPaths: [folder, ...others].slice(0, RECENT) })
      // The main half reads no folder that it does not know as the workspace.
      await bridgeCall('workspaceSet', folder)
      await get().refreshTree()
      if (get().wsPath !== folder) return
      void get().loadGit()
      void get().loadSkills()
      void get().loadDna()
      void get().loadPlaybook()
      void get().loadSubagents()
      void get().newSession()
    },

    async refreshTree() {
      const { wsPath } = get()
      if (!wsPath) return
      set({ treeLoading: true })
      const fileTree = await ask('readDir', wsPath).catch(() => get().fileTree)
      if (get().wsPath === wsPath) set({ fileTree, treeLoading: false })
    },

    async runSearch(query) {
      searches += 1
      const { wsPath } = get()
      if (!query.trim() || !wsPath) return set({ searchResults: null, searching: false })
      const search = searches
      set({ searching: true })
      const searchResults = await bridgeCallOr('searchFiles', [], wsPath, query)
      // The answer to an earlier query may come after that to a later one.
      if (search === searches) set({ searchResults, searching: false })
    },

    async cloneRepo(options) {
      const result = await ask('gitClone', options)
      if (result.ok && result.projectPath) await get().openWorkspace(result.projectPath)
      return result
    },
  }
}
