/*
 * Keeps what was learned of the user and the playbook of the open folder in the store. Both
 * loaders remember the folder before they ask the bridge, and store the answers only if it is
 * still open afterwards. Reads of the learned model are also spaced out by a time and a timer that
 * all calls share.
 */
import { confirmed } from '../../lib/confirm.ts'
import type { Slice } from '../appStore.ts'
import { bridge, bridgeCall, bridgeProbe } from '../bridge.ts'
import { inLanguage, tell } from '../tell.ts'

/** What the program has learned about its user, and from the runs in this workspace. */
export interface LearningActions {
  loadDna(): Promise<void>
  clearDnaSuggestion(): void
  loadPlaybook(): Promise<void>
  clearPlaybook(): Promise<void>
}

const DNA_PAUSE_MS = 500

export const learningSlice: Slice<LearningActions> = (set, get) => {
  // Held beside the store's state, so changing them notifies no subscriber.
  let lastRead = 0
  let retry: ReturnType<typeof setTimeout> | undefined

  return {
    async loadDna() {
      // Changes come in bursts: one read at once, one after the last of them.
      clearTimeout(retry)
      // With a read at 0 and calls at 100 and 300 ms, the second call cancels the first one's
      // timer, and the next read comes at 800 ms.
      if (Date.now() - lastRead < DNA_PAUSE_MS) {
        retry = setTimeout(() => {
          lastRead = 0
          void get().loadDna()
        }, DNA_PAUSE_MS)
        return
      }
      // Noted before the answer is there, so that calls during a slow read wait as well.
      lastRead = Date.now()
      if (!bridge.dnaGet) return
      set({ dnaLoading: true })
      const { workspace } = get()
      // Spread into the calls: with no folder open, they get no argument at all rather than an
      // empty one.
      const scope: [string?] = workspace ? [workspace] : []
      const [dna, dnaStats] = await Promise.all([
        bridgeCall('dnaGet', ...scope),
        bridgeCall('dnaStats', ...scope),
      ])
      if (get().workspace === workspace) set({ dna, dnaStats, dnaLoading: false })
    },

    clearDnaSuggestion() {
      // Read first, as the next line removes it. A suggestion without an id is dismissed on the
      // page alone.
      const id = get().dnaSuggestion?.patternId
      set({ dnaSuggestion: null })
      if (id) void bridgeCall('dnaDismissSuggestion', id)
    },

    async loadPlaybook() {
      if (!bridge.playbookGet) return
      const { workspace } = get()
      const [playbook, history] = await Promise.all([
        bridgeCall('playbookGet', workspace),
        bridgeCall('playbookHistory', workspace),
      ])
      if (get().workspace === workspace) set({ playbook, playbookHistory: history ?? [] })
    },

    async clearPlaybook() {
      const question = inLanguage(get, {
        en: "Delete this workspace's learning playbook?",
        ar: 'حذف دليل التعلم لهذا المشروع؟',
      })
      if (!confirmed(question)) return
      // The store keeps its playbook unless the bridge call was really made.
      if (!(await bridgeProbe('playbookClear', get().workspace)).called) return
      set({ playbook: null, playbookHistory: [], lastPlaybookLearning: null })
      tell(get, 'Learning playbook cleared', 'تم حذف دليل التعلّم')
    },
  }
}
