/*
 * Keeps the open editor tabs in step with the files behind the bridge. A tab carries `content`,
 * the text being edited, and `original`, the disk text it was last matched with; `dirty` says that
 * the two differ. Reading and writing take time, so the code looks a tab up again after waiting
 * and compares the disk with `original` before it replaces anything. Rename and delete go to the
 * disk first and touch the tabs once that has worked. A dirty tab that is closed or deleted is
 * handed to a toast that can put it back.
 */
import { isolated } from '../../i18n/translator.ts'
import { confirmed } from '../../lib/confirm.ts'
import { leafName, moved } from '../../lib/paths.ts'
import { showToast } from '../../lib/toasts.ts'
import type { Slice } from '../appStore.ts'
import { ask, bridgeCallOr } from '../bridge.ts'
import { saveFaultOf } from '../saving.ts'
import type { EditorTab } from '../state.ts'
import { inLanguage, tell } from '../tell.ts'

/**
 * When the bridge refuses to open, save, create, delete or rename, the user gets a message and the
 * caller gets no rejection.
 */
export interface EditorActions {
  openFile(path: string): Promise<void>
  /** Shows the file in the system's file manager. */
  revealFile(path: string): Promise<void>
  /** Asks nothing: unsaved text can be had back for a moment. */
  closeTab(path: string): void
  setActiveTab(path: string): void
  setTabContent(path: string, content: string): void
  /** Takes up what the disk says by now. The tab on show, when none is named. */
  freshen(path?: string | null): Promise<void>
  /** Writes the tab's text. Asks first when the file has changed on the disk meanwhile. */
  saveTab(path: string): Promise<void>
  saveAll(): Promise<void>
  createEntry(kind: 'file' | 'dir', folder: string, name: string): Promise<void>
  deleteEntry(path: string): Promise<void>
  renameEntry(path: string, name: string): Promise<void>
}

/**
 * How long the offer to reopen stands, in milliseconds.
 */
const REOPEN_MS = 8000

/** A tab that says what the disk says. */
const tabFrom = (path: string, text: string): EditorTab => ({
  path,
  content: text,
  original: text,
  dirty: false,
  // It stands for every byte that could not be read as a letter.
  ...(text.includes('\uFFFD') && { readOnly: true }),
})

export const editorSlice: Slice<EditorActions> = (set, get) => {
  const tabOf = (path: string) => get().tabs.find((tab) => tab.path === path)
  // Changes to the tabs in this slice go through here, because keepUnsavedSoon has to be called
  // after each of them. Setting `tabs` directly would skip it.
  const setTabs = (change: (tabs: EditorTab[]) => EditorTab[]) => {
    set((s) => ({ tabs: change(s.tabs) }))
    get().keepUnsavedSoon()
  }
  const changeTab = (path: string, change: (tab: EditorTab) => EditorTab) =>
    setTabs((tabs) => tabs.map((tab) => (tab.path === path ? change(tab) : tab)))
  const show = (path: string) => set({ activeTab: path, rail: 'editor' })
  /** What is being written. A file that is read meanwhile may say the old or the new. */
  const saving = new Map<string, Promise<void>>()

  return {
    async openFile(path) {
      if (tabOf(path)) return get().setActiveTab(path)
      try {
        // The tab is built after the read has succeeded, so a file that cannot be read leaves tabs
        // and active tab as they were.
        const tab = tabFrom(path, await ask('readFile', path))
        // Two clicks read the file twice, but it gets one tab.
        if (!tabOf(path)) setTabs((tabs) => [...tabs, tab])
        show(path)
      } catch {
        tell(get, 'Cannot open file', 'تعذّر فتح الملف')
      }
    },

    async revealFile(path) {
      const isShown = await bridgeCallOr('revealFile', false, path)
      if (!isShown) tell(get, 'Cannot open file', 'تعذّر فتح الملف')
    },

    closeTab(path) {
      const closed = tabOf(path)
      if (!closed) return
      setTabs((tabs) => tabs.filter((tab) => tab !== closed))
      if (get().activeTab === path) {
        // The closed tab is already gone from `s.tabs`, so the last entry is one of the others, or
        // null when none is left.
        set((s) => ({ activeTab: s.tabs.at(-1)?.path ?? null }))
        void get().freshen()
      }
      if (closed.dirty) offerBack(closed)
    },

    setActiveTab(path) {
      show(path)
      void get().freshen()
    },

    // Typing back to the original text makes the tab clean again: with the original `a`, `a1` is
    // dirty and `a` is not.
    setTabContent: (path, content) =>
      changeTab(path, (tab) => ({
        ...tab,
        content,
        dirty: content !== tab.original,
        typedAt: Date.now(),
      })),

    async freshen(path = get().activeTab) {
      // Holds the tab as it was before the read; its `original` later shows whether a save or
      // another read came in between.
      const asked = path && tabOf(path)
      if (!asked || saving.has(path)) return
      // Null stands for a failed read. An empty file gives an empty string and is treated as any
      // other text.
      const onDisk = await bridgeCallOr('readFile', null, path)
      const tab = tabOf(path)
      // Someone may have typed meanwhile, or saved: then the answer is an old one.
      if (!tab || onDisk === null || tab.original !== asked.original || saving.has(path)) return
      if (onDisk === tab.original) return
      // Nothing is lost here: either there is no unsaved text, or the disk already says the same.
      // The fresh tab also drops the overtaken mark.
      if (!tab.dirty || onDisk === tab.content) return changeTab(path, () => tabFrom(path, onDisk))
      if (tab.overtaken) return
      // The mark keeps the notice to one per tab until a save or a fresh read clears it.
      // `original` stays the old text, so a later save still asks.
      changeTab(path, (now) => ({ ...now, overtaken: true }))
      const name = leafName(path)
      tell(
        get,
        `“${name}” changed on disk. Your unsaved text stays.`,
        `تغيّر «${isolated(name)}» على القرص. نصّك غير المحفوظ باقٍ.`,
      )
    },

    async saveTab(path) {
      // Whoever saves twice has typed in between.
      while (saving.has(path)) await saving.get(path)
      // Looked up after the wait, since the tab may have been closed in the meantime.
      if (!tabOf(path) || tabOf(path)?.readOnly) return
      const work = save(path)
      // Nothing is awaited between the last look at the map and this entry, so two saves of one
      // path cannot start together.
      saving.set(path, work)
      await work
      // save() turns an error of write() into a toast, so this is reached after a failed write
      // too. With the entry left behind, freshen would pass the path over.
      saving.delete(path)
    },

    async saveAll() {
      // One after the other, so that two questions about overwriting do not overlap. The list is
      // fixed at the start, and saveTab skips a tab closed since.
      for (const { path } of get().tabs.filter((tab) => tab.dirty)) await get().saveTab(path)
      void get().loadGit()
    },

    async createEntry(kind, folder, name) {
      if (!name) return
      // Runs of slashes shrink to one: the folder `/w/` and the name `a` give `/w/a`.
      const path = `${folder}/${name}`.replace(/\/+/g, '/')
      try {
        await (kind === 'file' ? ask('createFile', path, '') : ask('createDir', path))
        await get().refreshTree()
        void get().loadGit()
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
      // moved() gives undefined for a path outside the folder, so moving `path` onto itself serves
      // as a test for being it or lying inside it.
      const isGone = (other: string) => moved(other, path, path) !== undefined
      // Collected before the tabs are removed, as the dirty ones among them are still needed for
      // the offer below.
      const closed = get().tabs.filter((tab) => isGone(tab.path))
      setTabs((tabs) => tabs.filter((tab) => !closed.includes(tab)))
      set((s) => ({ activeTab: s.activeTab && isGone(s.activeTab) ? null : s.activeTab }))
      for (const tab of closed) if (tab.dirty) offerBack(tab)
      await get().refreshTree()
      void get().loadGit()
    },

    async renameEntry(path, name) {
      // Keeps all up to the last separator of either kind: `/w/src` and `lib` give `/w/lib`.
      // Without a separator, -1 + 1 cuts at 0 and the name alone remains.
      const target = path.slice(0, Math.max(path.lastIndexOf('/'), path.lastIndexOf('\\')) + 1) + name
      try {
        await ask('renamePath', path, target)
      } catch {
        return tell(get, 'Rename failed', 'تعذّرت إعادة التسمية')
      }
      const now = (other: string) => moved(other, path, target) ?? other
      // Just the path changes; unsaved text and the dirty mark move along with the tab.
      setTabs((tabs) => tabs.map((tab) => ({ ...tab, path: now(tab.path) })))
      set((s) => ({ activeTab: s.activeTab && now(s.activeTab) }))
      await get().refreshTree()
      void get().loadGit()
    },
  }

  async function save(path: string): Promise<void> {
    try {
      await write(path)
    } catch (error) {
      const name = leafName(path)
      const what = { en: `Could not save “${name}”`, ar: `تعذّر حفظ «${isolated(name)}»` }
      showToast({ severity: 'error', title: saveFaultOf(get, what, error) })
    }
  }

  async function write(path: string): Promise<void> {
    // A failed read gives null, which skips the comparison, and the write is tried without a
    // question.
    const onDisk = await bridgeCallOr('readFile', null, path)
    const tab = tabOf(path)
    if (!tab) return
    // Asks when the disk has neither the old text nor the new. With the original `a` and the
    // content `mine`, a disk that says `a` or `mine` is written to at once, and `a2` leads to the
    // question.
    if (onDisk !== null && onDisk !== tab.original && onDisk !== tab.content) {
      if (!tab.dirty) return changeTab(path, () => tabFrom(path, onDisk))
      const name = leafName(path)
      const question = inLanguage(get, {
        en: `“${name}” changed on disk. Overwrite it?`,
        ar: `تغيّر «${isolated(name)}» على القرص. هل تستبدله؟`,
      })
      // After a no, the tab stays dirty with its old `original`, so the next save asks again.
      if (!confirmed(question)) return
    }
    // `tab` is the state before the write, and its content becomes the new `original` below,
    // whatever has been typed since.
    await ask('writeFile', path, tab.content)
    // Typing went on while the file was written.
    changeTab(path, ({ overtaken: _, ...now }) => ({
      ...now,
      original: tab.content,
      dirty: now.content !== tab.content,
    }))
  }

  function offerBack(closed: EditorTab): void {
    const name = leafName(closed.path)
    showToast({
      title: inLanguage(get, {
        en: `Closed “${name}” with unsaved changes`,
        ar: `أُغلق «${isolated(name)}» وفيه تغييرات غير محفوظة`,
      }),
      actionLabel: inLanguage(get, { en: 'Reopen', ar: 'إعادة فتح' }),
      duration: REOPEN_MS,
      onAction() {
        // Opened again meanwhile, it may hold newer text.
        if (!tabOf(closed.path)?.dirty)
          setTabs((tabs) => [...tabs.filter(({ path }) => path !== closed.path), closed])
        // This also reads the file again, so a change on the disk since the closing is noticed.
        get().setActiveTab(closed.path)
      },
    })
  }
}
