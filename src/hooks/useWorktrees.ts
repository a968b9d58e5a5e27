import type { WorktreeInfo } from '../../shared/workspace/git.ts'
import { confirmed } from '../lib/confirm.ts'
import { errorTextOf } from '../lib/errors.ts'
import { showToast } from '../lib/toasts.ts'
import { useAppStore } from '../store/appStore.ts'
import { ask } from '../store/bridge.ts'
import { useActions } from './useActions.ts'
import { useLoad } from './useLoad.ts'
import { useT } from './useT.ts'

/** What the user is told of it, by the screen that they are on. */
interface Notices {
  created(worktree: WorktreeInfo): string
  merged(name: string): string
  removed(name: string): string
  failed(reason: string): string
}

export interface Worktree extends WorktreeInfo {
  /** The main checkout, or the folder that is open: nothing to merge from or to remove. */
  isFixed: boolean
}

/** The worktrees of the open folder, and what can be done with them, one thing at a time. */
export function useWorktrees(says: Notices) {
  const t = useT()
  const folder = useAppStore((s) => s.workspace)
  const { data, error, reload } = useLoad(() => listWorktrees(folder), [folder])
  const { busy, run } = useActions()

  /** Tells what `work` has to say. The answer is whether it has worked. */
  async function act(key: string, work: () => Promise<string>): Promise<boolean> {
    if (busy !== null) return false
    let isDone = false
    await run(key, async () => {
      try {
        showToast({ severity: 'success', title: await work() })
        isDone = true
      } catch (reason) {
        throw new Error(says.failed(errorTextOf(reason)))
      } finally {
        reload()
      }
    })
    return isDone
  }

  return {
    /** Null until the first answer. */
    worktrees: data,
    error,
    reload,
    /** "create", or the name of the one that is merged or removed. */
    busy,
    create: (name: string) =>
      act('create', async () => says.created(await ask('worktreeCreate', folder, name))),
    merge(name: string): void {
      if (!confirmed(t('wscc.worktreeConfirmMerge'))) return
      void act(name, async () => {
        const answer = await ask('worktreeMerge', folder, name)
        if (!answer.ok) throw new Error(answer.error)
        void useAppStore.getState().filesChanged()
        return says.merged(name)
      })
    },
    remove(name: string): void {
      if (!confirmed(t('wscc.worktreeConfirmRemove'))) return
      void act(name, async () => {
        await ask('worktreeRemove', folder, name, true)
        return says.removed(name)
      })
    },
  }
}

async function listWorktrees(folder: string): Promise<Worktree[]> {
  const found: unknown = folder ? await ask('worktreeList', folder) : []
  if (!Array.isArray(found)) return []
  // Git names the main checkout first.
  return found.map((worktree: WorktreeInfo, at) => ({
    ...worktree,
    isFixed: at === 0 || worktree.path === folder,
  }))
}
