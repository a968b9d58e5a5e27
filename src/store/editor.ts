/*
 * Holds the open files as tabs and carries the user's changes to the disk and back. A tab keeps
 * the text being edited beside the text last read or written, and `dirty` says whether the two
 * differ. Each wait on the bridge may let tabs close or change, so state is looked up again
 * afterwards. Creating, deleting and renaming go to the disk first; tabs and tree follow only when
 * that has worked.
 */
import { confirmed } from '../lib/confirm.ts'
import { leafName, moved } from '../lib/paths.ts'
import type { Slice } from './appStore.ts'
import { ask, bridgeCallOr } from './bridge.ts'
import type { EditorTab } from './state.ts'
import { inLanguage, tell } from './tell.ts'

export interface EditorActions {
  openFile(path: string): Promise<void>
  /** Shows the file in the system's file manager. */
  revealFile(path: string): Promise<void>
  closeTab(path: string): void
  setActiveTab(path: string): void
  setTabContent(path: string, content: string): void
  /** Writes the tab's text. Asks first when the file has changed on the disk meanwhile. */
  saveTab(path: string): Promise<void>
  saveAll(): Promise<void>
  createEntry(kind: 'file' | 'dir', folder: string, name: string): Promise<void>
  deleteEntry(path: string): Promise<void>
  renameEntry(path: string, name: string): Promise<void>
}

export const editorSlice: Slice<EditorActions> = (set, get) => {
  const tabOf = (path: string) => get().tabs.find((tab) => tab.path === path)
  const changeTab = (path: string, change: (tab: EditorTab) => EditorTab) =>
    set((s) => ({ tabs: s.tabs.map((tab) => (tab.path === path ? change(tab) : tab)) }))

  return {
    async openFile(path) {
      try {
        if (!tabOf(path)) {
          const text = await ask('readFile', path)
          const tab = { path, content: text, original: text, dirty: false }
          // Two clicks read the file twice, but it gets one tab.
          if (!tabOf(path)) set((s) => ({ tabs: [...s.tabs, tab] }))
        }
        get().setActiveTab(path)
      } catch {
        tell(get, 'Cannot open file', 'تعذّر فتح الملف')
      }
    },

    async revealFile(path) {
      const isShown = await bridgeCallOr('revealFile', false, path)
      if (!isShown) tell(get, 'Cannot open file', 'تعذّر فتح الملف')
    },

    closeTab: (path) =>
      set((s) => {
        // Closing the active tab brings the last one forward: with a, b, c open and b active, c
        // follows. When none is left, nothing is active.
        const tabs = s.tabs.filter((tab) => tab.path !== path)
        return { tabs, activeTab: s.activeTab === path ? (tabs.at(-1)?.path ?? null) : s.activeTab }
      }),

    setActiveTab: (path) => set({ activeTab: path, rail: 'editor' }),

    setTabContent: (path, content) =>
      changeTab(path, (tab) => ({ ...tab, content, dirty: content !== tab.original })),

    async saveTab(path) {
      if (!tabOf(path)) return
      // The disk's text is compared with both texts of the tab. If it equals `original`, nothing
      // happened outside; if it equals `content`, overwriting loses nothing. A failed read gives
      // null and raises no question.
      const onDisk = await bridgeCallOr('readFile', null, path)
      // Looked up anew, since the tab may have been closed or typed in during the read.
      const tab = tabOf(path)
      if (!tab) return
      if (onDisk !== null && onDisk !== tab.original && onDisk !== tab.content) {
        // Nothing typed is at stake, so the tab takes the disk's text and nothing is written.
        if (!tab.dirty) {
          changeTab(path, () => ({ path, content: onDisk, original: onDisk, dirty: false }))
          return
        }
        const name = leafName(path)
        const question = inLanguage(get, {
          en: `“${name}” changed on disk. Overwrite it?`,
          ar: `تغيّر «${name}» على القرص. هل تستبدله؟`,
        })
        if (!confirmed(question)) return
      }
      await ask('writeFile', path, tab.content)
      // Typing went on while the file was written.
      changeTab(path, (now) => ({ ...now, original: tab.content, dirty: now.content !== tab.content }))
    },

    async saveAll() {
      // The list is fixed before the first save, but `saveTab` finds each tab again and skips one
      // closed meanwhile.
      for (const { path } of get().tabs.filter((tab) => tab.dirty)) await get().saveTab(path)
      void get().loadGit()
    },

    async createEntry(kind, folder, name) {
      if (!name) return
      // A folder that ends in a slash would double it: `src/` and `a.ts` give `src/a.ts`.
      const path = `${folder}/${name}`.replace(/\/+/g, '/')
      try {
        await (kind === 'file' ? ask('createFile', path, '') : ask('createDir', path))
        await get().refreshTree()
        if (kind === 'file') await get().openFile(path)
      } catch {
        tell(get, 'Create failed', 'تعذّر الإنشاء')
      }
    },

    async deleteEntry(path) {
      try {
        await ask('deletePath', path)
      } catch {
        return tell(get, 'Delete failed', 'تعذّر الحذف')
      }
      // With the same path as source and target, `moved` serves as a test: undefined means that
      // the deletion doesn't concern this path.
      const gone = (other: string) => moved(other, path, path) !== undefined
      set((s) => ({
        tabs: s.tabs.filter((tab) => !gone(tab.path)),
        activeTab: s.activeTab && gone(s.activeTab) ? null : s.activeTab,
      }))
      await get().refreshTree()
      void get().loadGit()
    },

    async renameEntry(path, name) {
      // Everything up to the last separator of either kind stays: `/w/src/a.ts` renamed to `b.ts`
      // gives `/w/src/b.ts`. Without a separator, -1 + 1 cuts at 0 and the name stands alone.
      const target = path.slice(0, Math.max(path.lastIndexOf('/'), path.lastIndexOf('\\')) + 1) + name
      try {
        await ask('renamePath', path, target)
      } catch {
        return tell(get, 'Rename failed', 'تعذّرت إعادة التسمية')
      }
      // Tabs that the renaming doesn't concern keep their path. Only paths change, so unsaved text
      // survives.
      const now = (other: string) => moved(other, path, target) ?? other
      set((s) => ({
        tabs: s.tabs.map((tab) => ({ ...tab, path: now(tab.path) })),
        activeTab: s.activeTab && now(s.activeTab),
      }))
      await get().refreshTree()
    },
  }
}
