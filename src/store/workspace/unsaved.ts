import { isRecord } from '../../../shared/base/isRecord.ts'
import { isolated } from '../../i18n/translator.ts'
import { leafName } from '../../lib/paths.ts'
import type { Slice } from '../appStore.ts'
import type { EditorTab } from '../state.ts'
import { tell } from '../tell.ts'

/** Text that is not on the disk outlives the window in local storage, also when the program is killed. */
export interface UnsavedActions {
  /** Half a second after the last call. */
  keepUnsavedSoon(): void
  keepUnsaved(): void
  /** Puts back what an earlier window has left behind, as tabs that nobody looks at yet. */
  restoreUnsaved(): void
}

interface Entry {
  path: string
  text: string
  original: string
}

const KEY = 'varova.unsaved'
const PAUSE_MS = 500
/** In characters. The store takes five million, and others need some of them. */
const ROOM = 4_500_000

export const unsavedSlice: Slice<UnsavedActions> = (set, get) => {
  let timer: ReturnType<typeof setTimeout> | undefined
  /** Paths whose text found no room, as the user knows. */
  let known: readonly string[] = []

  return {
    keepUnsavedSoon() {
      clearTimeout(timer)
      timer = setTimeout(get().keepUnsaved, PAUSE_MS)
    },

    keepUnsaved() {
      clearTimeout(timer)
      const changed = get().tabs.filter((tab) => tab.dirty)
      const left = keep(changed.toSorted((a, b) => (b.typedAt ?? 0) - (a.typedAt ?? 0)).map(entryOf))
      const news = left.find((path) => !known.includes(path))
      known = left
      if (news === undefined) return
      const name = leafName(news)
      tell(
        get,
        `The unsaved text of “${name}” is too long to outlive a crash. It is in this window alone.`,
        `نصّ «${isolated(name)}» غير المحفوظ أطول من أن ينجو من تعطّل البرنامج. لا يوجد إلا في هذه النافذة.`,
      )
    },

    restoreUnsaved() {
      const open = new Set(get().tabs.map(({ path }) => path))
      const tabs = stored().filter(({ path }) => !open.has(path))
      if (tabs.length > 0) set((s) => ({ tabs: [...s.tabs, ...tabs.map(tabOf)] }))
    },
  }
}

const entryOf = ({ path, content, original }: EditorTab): Entry => ({ path, text: content, original })
const tabOf = ({ path, text, original }: Entry): EditorTab => ({ path, content: text, original, dirty: true })

/** Keeps as many as there is room for, the first ones first. Gives back the paths of the others. */
function keep(entries: readonly Entry[]): string[] {
  if (write(entries)) return []
  let kept: readonly Entry[] = []
  write(kept)
  for (const entry of entries) if (write([...kept, entry])) kept = [...kept, entry]
  return entries.filter((entry) => !kept.includes(entry)).map(({ path }) => path)
}

function write(entries: readonly Entry[]): boolean {
  try {
    if (entries.length === 0) localStorage.removeItem(KEY)
    else {
      const text = JSON.stringify(entries)
      if (text.length > ROOM) return false
      localStorage.setItem(KEY, text)
    }
    return true
  } catch {
    return false
  }
}

function stored(): Entry[] {
  try {
    const entries: unknown = JSON.parse(localStorage.getItem(KEY) ?? '[]')
    return Array.isArray(entries) ? entries.filter(isEntry) : []
  } catch {
    return []
  }
}

const isEntry = (entry: unknown): entry is Entry =>
  isRecord(entry) && [entry.path, entry.text, entry.original].every((value) => typeof value === 'string')
