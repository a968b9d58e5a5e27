/*
 * Lists the places a conversation can work in and pins it to the one chosen. Opening the menu asks
 * the bridge for the worktrees of the open folder, and the same load drops a pin whose worktree is
 * no longer in the list. A choice goes to the store through setSessionWorktree, where an empty
 * name stands for the main tree. The last row gives way to the NewWorktree form while a name is
 * being typed.
 */
import { FolderTree, GitBranch, Plus } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import type { WorktreeInfo } from '../../../../shared/workspace/git.ts'
import { useLoad } from '../../../hooks/useLoad.ts'
import { useT, useText } from '../../../hooks/useT.ts'
import { leafName } from '../../../lib/paths.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { ask } from '../../../store/bridge.ts'
import { tell } from '../../../store/tell.ts'
import { moveByArrow } from '../../ui/arrowKeys.ts'
import { classes } from '../../ui/classes.ts'
import { NewWorktree } from './NewWorktree.tsx'

/** The branches that have a folder of their own, and a new one. */
export function WorktreeMenu({ close }: { close(): void }) {
  const t = useT()
  const text = useText()
  const workspace = useAppStore((s) => s.workspace)
  const pinned = useAppStore((s) => s.session?.worktree?.name)
  // Held here, so a menu that is closed and mounted anew starts with the row and not with the
  // form.
  const [isNaming, setNaming] = useState(false)
  const { data, loading } = useLoad(() => listWorktrees(workspace), [workspace])
  // Empty while the list is loading and also when the load failed, which is why the hint for no
  // worktrees waits for loading to end.
  const worktrees = data ?? []
  // The menu closes at once and doesn't wait for the pin, which goes on in the store.
  const choose = (name: string) => {
    close()
    void useAppStore.getState().setSessionWorktree(name)
  }
  return (
    <>
      <p className="micro-label">{t('wt.where')}</p>
      <div
        role="listbox"
        tabIndex={-1}
        aria-label={t('wt.menu')}
        aria-busy={loading}
        onKeyDown={(event) => moveByArrow(event)}
      >
        <Place
          icon={<FolderTree size={13} aria-hidden />}
          name={t('wt.mainTree')}
          more={leafName(workspace)}
          isChosen={!pinned}
          onChoose={() => choose('')}
        />
        {worktrees.map((worktree) => (
          <Place
            key={worktree.path}
            icon={<GitBranch size={13} aria-hidden />}
            name={<bdi dir="ltr">{worktree.name}</bdi>}
            more={branchOf(worktree)}
            isChosen={worktree.name === pinned}
            onChoose={() => choose(worktree.name)}
          />
        ))}
      </div>
      {!loading && worktrees.length === 0 && !isNaming && <p className="hint">{t('wt.none')}</p>}
      {isNaming ? (
        <NewWorktree close={close} cancel={() => setNaming(false)} />
      ) : (
        <button type="button" className="menu-item place" onClick={() => setNaming(true)}>
          <Plus size={13} aria-hidden />
          <span>{t('wt.new')}</span>
          <small dir="ltr">{text({ en: 'vavedi/<name>', ar: 'vavedi/<اسم>' })}</small>
        </button>
      )}
      <p className="hint">{t('wt.foot')}</p>
    </>
  )
}

interface PlaceProps {
  icon: ReactNode
  name: ReactNode
  /**
   * Small text behind the name, shown left to right: the folder's name or the branch.
   */
  more: string
  isChosen: boolean
  onChoose: () => void
}

/**
 * A button in the role of an option, so it can take the focus and be pressed by keyboard inside
 * the listbox.
 */
const Place = ({ icon, name, more, isChosen, onChoose }: PlaceProps) => (
  <button
    type="button"
    role="option"
    aria-selected={isChosen}
    className={classes('menu-item place', isChosen && 'is-on')}
    onClick={onChoose}
  >
    {icon}
    <span>{name}</span>
    <small dir="ltr">{more}</small>
  </button>
)

/** With a star while it holds changes. */
const branchOf = ({ branch, dirty }: WorktreeInfo): string => (dirty ? `${branch} · *` : branch)

/** Without the open folder, which has its own row. A conversation whose worktree is gone comes back to that. */
async function listWorktrees(workspace: string): Promise<WorktreeInfo[]> {
  // Read before the bridge is asked. The pin may be another one when the answer comes, so
  // unpinMissing looks again.
  const pinned = useAppStore.getState().session?.worktree
  const found: unknown = await ask('worktreeList', workspace)
  // Anything but an array counts as no answer. It shows an empty list, but it is no proof that the
  // pinned worktree is gone.
  const worktrees: WorktreeInfo[] = Array.isArray(found) ? found : []
  // Checked against the full list, before the open folder is filtered out. Otherwise a pin whose
  // worktree is the open folder would count as missing.
  if (pinned && Array.isArray(found) && !worktrees.some(({ name }) => name === pinned.name))
    await unpinMissing(pinned.name)
  // With "/w" open, worktrees at "/w" and "/fix" leave only "/fix".
  return worktrees.filter(({ path }) => path !== workspace)
}

async function unpinMissing(name: string): Promise<void> {
  const { now, session, setSessionWorktree } = useAppStore.getState()
  // While the list was on its way the user may have chosen another worktree or conversation, and
  // that pin must stay.
  if (session?.worktree?.name !== name) return
  await setSessionWorktree('')
  tell(
    now,
    `Worktree "${name}" no longer exists — this chat was unpinned and is back on the main tree.`,
    `شجرة العمل "\u2068${name}\u2069" لم تعد موجودة — أُلغى تثبيت هذه الجلسة وعادت إلى الشجرة الرئيسية.`,
  )
}
