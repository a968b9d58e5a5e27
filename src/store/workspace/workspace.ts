import { traitOf } from '../../../shared/tools/traits.ts'
import type { CloneOptions, CloneResult } from '../../../shared/workspace/git.ts'
import { isolated } from '../../i18n/translator.ts'
import { coalesced } from '../../lib/coalesced.ts'
import { showToast } from '../../lib/toasts.ts'
import type { Slice } from '../appStore.ts'
import { ask, bridgeCall, bridgeCallOr } from '../bridge.ts'
import { forgetPreviewWishes } from '../run/preview.ts'
import { startWorkspace } from '../state/workspace.ts'
import { inLanguage } from '../tell.ts'

export interface WorkspaceActions {
  openFolderDialog(): Promise<void>
  /** Opens a folder with a new conversation. One that has lost its own folder goes on in this one. */
  openWorkspace(folder: string): Promise<void>
  /** Opens the folder that the open conversation is about. */
  enterWorkspace(folder: string): Promise<void>
  refreshTree(): Promise<void>
  /** Reads anew what stands on the disk: after a run, a restore, another branch. */
  filesChanged(): Promise<void>
  /** The same while the agent is at work, as far as this tool can have changed what is on show. */
  agentChangedFiles(tool: string): void
  /** Searches the contents of the files. A blank query clears the results. */
  runSearch(query: string): Promise<void>
  /** Clones, and opens what it has cloned. */
  cloneRepo(options: CloneOptions): Promise<CloneResult>
}

const RECENT = 8
/** How long a question stands that nobody has asked for. */
const ASKED_MS = 20_000

export const workspaceSlice: Slice<WorkspaceActions> = (set, get) => {
  let searches = 0
  // The agent may make ten files while the tree is read once.
  const readTreeAgain = coalesced(() => get().refreshTree())

  return {
    async openFolderDialog() {
      const folder = await ask('openFolderDialog')
      if (folder) await get().openWorkspace(folder)
    },

    async openWorkspace(folder) {
      if (!(await isThere(folder))) return
      const { workspace: before, session } = get()
      const hasLostIts = before === '' && session !== null && session.messages.length > 0
      enter(folder)
      if (hasLostIts) set((s) => ({ session: s.session && { ...s.session, workspace: folder } }))
      else void get().newSession()
      await load(folder)
    },

    async enterWorkspace(folder) {
      // A conversation without its folder is about none, and not about the one that was open before.
      if (!(await isThere(folder))) return set(startWorkspace())
      enter(folder)
      await load(folder)
    },

    async refreshTree() {
      const { workspace } = get()
      if (!workspace) return
      set({ treeLoading: true })
      const fileTree = await ask('readDir', workspace).catch(() => get().fileTree)
      if (get().workspace === workspace) set({ fileTree, treeLoading: false })
    },

    async filesChanged() {
      await Promise.all([get().refreshTree(), get().loadGit(), get().freshen()])
    },

    agentChangedFiles(tool) {
      void get().freshen()
      if (traitOf(tool).does !== 'edit') void readTreeAgain()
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

  /**
   * Makes the folder the workspace of the main half, which reads no other. One that is gone is no longer offered, and
   * changes nothing else there.
   */
  async function isThere(folder: string): Promise<boolean> {
    const known = await bridgeCall('workspaceSet', folder)
    if (known?.ok !== false) return true
    get().updateSettings({ recentPaths: recentWithout(folder) })
    askForAnother(folder)
    return false
  }

  function enter(folder: string): void {
    forgetPreviewWishes()
    set({ ...startWorkspace(), workspace: folder })
    get().updateSettings({ recentPaths: [folder, ...recentWithout(folder)].slice(0, RECENT) })
  }

  function recentWithout(folder: string): string[] {
    return get().settings.recentPaths.filter((path) => path !== folder)
  }

  async function load(folder: string): Promise<void> {
    await get().refreshTree()
    if (get().workspace !== folder) return
    void get().loadGit()
    void get().loadSkills()
    void get().loadDna()
    void get().loadPlaybook()
    void get().loadSubagents()
  }

  function askForAnother(folder: string): void {
    showToast({
      severity: 'error',
      title: inLanguage(get, {
        en: `The folder ${folder} is no longer there.`,
        ar: `المجلد ${isolated(folder)} لم يعد موجوداً.`,
      }),
      actionLabel: inLanguage(get, { en: 'Choose another folder', ar: 'اختر مجلداً آخر' }),
      onAction: () => void get().openFolderDialog(),
      duration: ASKED_MS,
    })
  }
}
