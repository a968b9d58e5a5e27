/*
 * Lists git worktrees and lets the user create, merge or remove one, or have the current session
 * work in it. `useWorktrees` is given the messages and returns the list, the error, the busy mark
 * and the actions. Rows and form share that one busy mark, so while one action runs the buttons of
 * all of them are disabled. The choice of a worktree for the session goes straight to the store.
 */
import { GitMerge, Plus, SquareArrowOutUpRight, Trash2 } from 'lucide-react'
import { useState } from 'react'
import type { WorktreeInfo } from '../../../../shared/workspace/git.ts'
import { useT } from '../../../hooks/useT.ts'
import { useWorktrees } from '../../../hooks/useWorktrees.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { BranchIcon } from '../../icons/index.tsx'
import { IconButton } from '../../ui/Button.tsx'
import { classes } from '../../ui/classes.ts'
import { TextInput } from '../../ui/inputs.tsx'
import { Stamp } from '../../ui/marks.tsx'
import { Panel, type SectionHead } from './Panel.tsx'

/** Branches with a folder of their own, where agents work side by side. */
export function Worktrees(head: SectionHead) {
  const t = useT()
  const { worktrees, error, busy, create, merge, remove } = useWorktrees({
    created: () => t('wscc.worktreeCreated'),
    merged: () => t('wscc.worktreeMerged'),
    removed: () => t('wscc.worktreeRemoved'),
    failed: (reason) => `${t('wscc.worktreeFailed')}: ${reason}`,
  })
  const [name, setName] = useState('')
  // Leaves out the fixed entries. It stays undefined until there is a list, and then neither rows
  // nor the hint about an empty list are drawn, so the hint does not flash up while loading.
  const own = worktrees?.filter(({ isFixed }) => !isFixed)
  const submit = async () => {
    // The name is passed on without outer spaces: “ fix ” becomes “fix”. The field is emptied only
    // if `create` reports success, so a name that was refused can be corrected.
    if (name.trim() && (await create(name.trim()))) setName('')
  }

  return (
    <Panel {...head}>
      {!error && own?.length === 0 && <p className="hint">{t('wscc.worktreeEmpty')}</p>}
      {!error &&
        own?.map((worktree) => (
          <WorktreeRow
            key={worktree.path}
            worktree={worktree}
            isBusy={busy !== null}
            onMerge={() => merge(worktree.name)}
            onRemove={() => remove(worktree.name)}
          />
        ))}
      <form
        className="ws-new"
        onSubmit={(event) => {
          // Otherwise the browser would submit the form itself and load the page anew.
          event.preventDefault()
          void submit()
        }}
      >
        <TextInput
          dir={name ? 'auto' : undefined}
          spellCheck={false}
          placeholder={t('wscc.worktreeNew')}
          aria-label={t('wscc.worktreeNew')}
          value={name}
          onChange={({ target }) => setName(target.value)}
        />
        <IconButton
          type="submit"
          aria-label={t('ws.create')}
          title={t('ws.create')}
          disabled={!name.trim() || busy !== null}
        >
          <Plus size={15} aria-hidden />
        </IconButton>
      </form>
    </Panel>
  )
}

/**
 * Merging and removing are handed down by the section, which holds the hook, so that a row has no
 * busy state of its own.
 */
interface WorktreeRowProps {
  worktree: WorktreeInfo
  isBusy: boolean
  onMerge: () => void
  onRemove: () => void
}

function WorktreeRow({ worktree, isBusy, onMerge, onRemove }: WorktreeRowProps) {
  const t = useT()
  const setSessionWorktree = useAppStore((s) => s.setSessionWorktree)
  // False too when there is no session or the session has no worktree. As a boolean it changes
  // only when this row gains or loses the mark, not with each change of the session.
  const isHere = useAppStore((s) => s.session?.worktree?.name === worktree.name)
  const { name, path, branch, dirty } = worktree
  // Each entry holds the text key, the icon and the handler; the text key is also the React key.
  // `as const` makes them tuples, so each of the three keeps its own type when taken apart below.
  const actions = [
    ['wscc.wtRunHere', SquareArrowOutUpRight, () => void setSessionWorktree(name)],
    ['wscc.worktreeMerge', GitMerge, onMerge],
    ['wscc.worktreeRemove', Trash2, onRemove],
  ] as const
  return (
    <div className={classes('ws-row ws-worktree', isHere && 'is-here')} title={path}>
      <BranchIcon size={15} />
      <span>
        <bdi dir="ltr">{name}</bdi>
        {dirty && <i className="dot dot-warn" title="dirty" />}
        {isHere && <Stamp tone="acc">{t('wscc.wtThisChat')}</Stamp>}
      </span>
      <small dir="ltr">{branch}</small>
      <span className="ws-row-actions">
        {actions.map(([label, Icon, onClick]) => (
          <IconButton key={label} aria-label={t(label)} title={t(label)} disabled={isBusy} onClick={onClick}>
            <Icon size={13} aria-hidden />
          </IconButton>
        ))}
      </span>
    </div>
  )
}
