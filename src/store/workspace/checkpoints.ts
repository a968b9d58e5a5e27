import type { CheckpointEntry } from '../../../shared/workspace/git.ts'
import { translatorFor } from '../../i18n/translator.ts'
import { confirmed } from '../../lib/confirm.ts'
import type { Slice } from '../appStore.ts'
import { ask, bridge } from '../bridge.ts'
import { workspaceOf } from '../run/params.ts'
import { inLanguage, tell } from '../tell.ts'

/** All of it is about the folder that the conversation works in. */
export interface CheckpointActions {
  /** The newest first. */
  listCheckpoints(): Promise<CheckpointEntry[]>
  /**
   * Puts the files of a checkpoint back, unless the agent is writing. What stands there now is kept as a checkpoint first.
   * Gives what to add to "restored": the names of what the checkpoint did not hold. Fails when nothing went back.
   */
  restoreFiles(id: string): Promise<string>
  /** Offers the checkpoints for choice. */
  openRewindPicker(): Promise<void>
  setRewindPicker(checkpoints: CheckpointEntry[] | null): void
  /** Puts the files of an offered checkpoint back. The conversation stays. */
  restoreCheckpoint(id: string): Promise<void>
  undoLastCheckpoint(): Promise<void>
}

const UNCOVERED_NAMES = 5
const BEFORE_REWIND = { en: 'Before rewind', ar: 'قبل الاسترجاع' }

/** What the engine calls its own checkpoints. All others keep the name that they were given. */
const ENGINE_NAMES = new Map([
  ['before-turn', { en: 'Before request', ar: 'قبل الطلب' }],
  ['before-agent-edit', { en: 'Before edits', ar: 'قبل التعديلات' }],
])

export const checkpointSlice: Slice<CheckpointActions> = (set, get) => {
  const words = () => translatorFor(get().settings.language === 'ar')
  const folder = () => workspaceOf(get().session, get().workspace)
  const withName = (entry: CheckpointEntry): CheckpointEntry => {
    // How it is stored tells the user nothing.
    const label = entry.label.replace(/ · shadow-commit$/, '')
    const name = ENGINE_NAMES.get(label)
    return { ...entry, label: name ? inLanguage(get, name) : label }
  }

  return {
    listCheckpoints: async () => (folder() ? (await ask('cpList', folder())).map(withName) : []),

    async restoreFiles(id) {
      const place = folder()
      const refuseAtWork = () => {
        if (get().running) throw new Error('The agent is at work.')
      }
      refuseAtWork()
      // The way back. Without one nothing is overwritten.
      await ask('cpCreate', place, inLanguage(get, BEFORE_REWIND))
      refuseAtWork()
      const { restored, skipped, uncovered = [] } = await ask('cpRestore', place, id)
      if (restored === 0 && skipped > 0) throw new Error('No file of the checkpoint could be put back.')
      void get().filesChanged()
      if (uncovered.length === 0) return ''
      const names = uncovered.slice(0, UNCOVERED_NAMES).join(', ')
      const more = uncovered.length > UNCOVERED_NAMES ? ' …' : ''
      return `\n${words()('slash.rewind.uncovered', null, { names: names + more })}`
    },

    async openRewindPicker() {
      const asked = folder()
      if (!asked) return tell(get, 'Open a folder first', 'افتح مجلداً أولاً')
      try {
        const checkpoints = await get().listCheckpoints()
        // Another conversation may work elsewhere.
        if (folder() !== asked) return
        if (checkpoints.length > 0) return set({ rewindPicker: checkpoints })
        tell(
          get,
          'No checkpoints yet — they are created before edits',
          'لا توجد نقاط تحقق بعد — تُنشأ قبل التعديلات',
        )
      } catch {
        tell(get, 'Could not load checkpoints', 'تعذّر تحميل نقاط التحقق')
      }
    },

    setRewindPicker: (rewindPicker) => set({ rewindPicker }),

    async restoreCheckpoint(id) {
      const { rewindPicker, notify, appendReplyRow } = get()
      const checkpoint = rewindPicker?.find((entry) => entry.id === id)
      set({ rewindPicker: null })
      if (!folder() || !checkpoint) return
      const t = words()
      let uncovered: string
      try {
        uncovered = await get().restoreFiles(id)
      } catch {
        return notify(t('slash.rewind.failed'))
      }
      const text = `⏪ ${t('slash.rewind.restored', null, { label: checkpoint.label })}`
      notify(text)
      appendReplyRow(text + uncovered)
    },

    async undoLastCheckpoint() {
      const { notify, appendReplyRow } = get()
      const t = words()
      if (!folder()) return notify(t('slash.undo.noWorkspace'))
      if (!bridge.cpList || !bridge.cpRestore) return notify(t('slash.undo.bridge'))
      let newest: CheckpointEntry | undefined
      try {
        newest = (await get().listCheckpoints())[0]
      } catch {
        return notify(t('slash.undo.failedList'))
      }
      if (!newest) return appendReplyRow(t('slash.undo.empty'), 'system-status')
      const { id, label, fileCount } = newest
      if (!confirmed(t('slash.undo.confirm', null, { label }))) return
      appendReplyRow(t('slash.undo.restoring', null, { label, n: fileCount }), 'system-status')
      let uncovered: string
      try {
        uncovered = await get().restoreFiles(id)
      } catch {
        return notify(t('slash.undo.restoreFailed'))
      }
      const text = `⏪ ${t('slash.undo.done', null, { label })}`
      appendReplyRow(text + uncovered, 'system-status')
      notify(text)
    },
  }
}
