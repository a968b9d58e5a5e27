/*
 * Shows the branches of the open folder, lets the user switch to another one and has a form for
 * making a new one. The list is loaded over the bridge and tied to the workspace and the git
 * status it is given. Switching and creating share one set of actions, so while either runs, the
 * switch buttons and the form's buttons are off. Both first ask the bridge, then tell the user,
 * then call filesChanged on the store.
 */
import { ArrowRightLeft, GitBranchPlus, Plus, RefreshCw } from 'lucide-react'
import { useState } from 'react'
import type { GitBranch, GitStatus } from '../../../shared/workspace/git.ts'
import { useLoad } from '../../hooks/useLoad.ts'
import { useT } from '../../hooks/useT.ts'
import { confirmed } from '../../lib/confirm.ts'
import { useAppStore } from '../../store/appStore.ts'
import { ask } from '../../store/bridge.ts'
import { BranchIcon } from '../icons/index.tsx'
import { ItemList } from '../pages/kit/ItemList.tsx'
import { Button, IconButton } from '../ui/Button.tsx'
import { TextInput } from '../ui/inputs.tsx'
import { SectionTitle, Stamp } from '../ui/marks.tsx'
import { useGitActions } from './useGitActions.ts'

export function Branches({ git }: { git: GitStatus }) {
  const t = useT()
  const workspace = useAppStore((s) => s.workspace)
  // Read without subscribing, which is enough for functions that are merely called. A value to be
  // drawn has to come through the selector form, as workspace does.
  const { filesChanged, notify } = useAppStore.getState()
  // The status is a dependency as well as the workspace, so that a new status brings a new list of
  // branches.
  const branches = useLoad(() => ask('gitBranchList', workspace), [workspace, git])
  const { busy, run } = useGitActions()
  const isBusy = busy !== null
  // With nothing changed there is no question. Untracked files are in the list too, so a single
  // one of them is enough to ask. The answer is used at once as a boolean; a promise here would
  // count as yes.
  const mayLeave = () => git.changed.length === 0 || confirmed(t('git.branchSwitchConfirm'))

  function switchTo(name: string): void {
    if (!mayLeave()) return
    void run('switch', async () => {
      // The steps after it depend on this one: when the checkout is refused, neither the notice
      // nor the refresh comes.
      await ask('gitCheckout', workspace, name)
      notify(`${t('git.branchSwitched')} ${name}`)
      await filesChanged()
    })
  }

  /** Gives back whether it was made. */
  async function create(name: string, checkout: boolean): Promise<boolean> {
    // The question about open changes is put only when the new branch is to be checked out, since
    // merely making one leaves the files alone.
    if (isBusy || (checkout && !mayLeave())) return false
    // The callback reports through this variable, because its own result is not handed on. It
    // stays false when the bridge refuses the name.
    let isMade = false
    await run('create', async () => {
      const made = await ask('gitBranchCreate', workspace, name, { checkout })
      // Set before filesChanged, so that the flag speaks of the branch and not of the refresh
      // after it.
      isMade = true
      // Names the branch as the bridge gave it back, not as it was typed.
      notify(`${t('git.branchCreated')} ${made.name}`)
      await filesChanged()
    })
    return isMade
  }

  return (
    <section aria-label={t('git.branches')} className="git-section">
      <SectionTitle no="02" title={t('git.branches')}>
        <IconButton
          aria-label={`${t('ws.refresh')} — ${t('git.branches')}`}
          title={t('ws.refresh')}
          disabled={isBusy}
          onClick={branches.reload}
        >
          <RefreshCw size={13} aria-hidden />
        </IconButton>
      </SectionTitle>
      <ItemList of={branches} empty={t('git.branchesEmpty')}>
        {(branch) => (
          <BranchRow
            key={branch.name}
            branch={branch}
            isBusy={isBusy}
            onSwitch={() => switchTo(branch.name)}
          />
        )}
      </ItemList>
      <NewBranch isBusy={isBusy} onCreate={create} />
    </section>
  )
}

interface BranchRowProps {
  branch: GitBranch
  isBusy: boolean
  /**
   * Already bound to the name of this row's branch.
   */
  onSwitch: () => void
}

/**
 * The current branch gets a coloured mark and no switch button. Name and hash are kept left to
 * right, also when the page runs the other way.
 */
function BranchRow({ branch: { name, hash, current }, isBusy, onSwitch }: BranchRowProps) {
  const t = useT()
  // Holds the name, so that the icon buttons of different rows can be told apart when read aloud.
  const label = `${t('git.branchSwitch')} ${name}`
  return (
    <li className="git-row" title={`${name} · ${hash}`}>
      {current ? (
        <Stamp tone="acc" className="git-status" title={t('git.branchCurrent')}>
          <BranchIcon size={11} />
        </Stamp>
      ) : (
        <Stamp className="git-status">·</Stamp>
      )}
      <span className="git-name" dir="ltr">
        {name}
      </span>
      <code className="git-hash" dir="ltr">
        {hash}
      </code>
      <span className="spacer" />
      {!current && (
        <IconButton aria-label={label} title={label} disabled={isBusy} onClick={onSwitch}>
          <ArrowRightLeft size={13} aria-hidden />
        </IconButton>
      )}
    </li>
  )
}

interface NewBranchProps {
  isBusy: boolean
  /**
   * Has to give true only for a branch that was made, as the form empties its field on it.
   */
  onCreate: (name: string, checkout: boolean) => Promise<boolean>
}

function NewBranch({ isBusy, onCreate }: NewBranchProps) {
  const t = useT()
  const [name, setName] = useState('')
  const [checkout, setCheckout] = useState(false)
  const create = async () => {
    // A name of blanks alone goes nowhere, and " topic " is sent as "topic". The field is emptied
    // only on success, so a name that was refused, or whose question was declined, can be
    // corrected. The checkout switch keeps its position either way.
    if (name.trim() && (await onCreate(name.trim(), checkout))) setName('')
  }
  return (
    <form
      className="git-new-branch"
      onSubmit={(event) => {
        // Without it the browser would submit the form itself and load the page anew.
        event.preventDefault()
        void create()
      }}
    >
      <TextInput
        value={name}
        dir={name ? 'auto' : undefined}
        spellCheck={false}
        aria-label={t('git.branchNew')}
        placeholder={t('git.branchNew')}
        onChange={({ target }) => setName(target.value)}
      />
      <IconButton
        active={checkout}
        aria-pressed={checkout}
        aria-label={t('git.branchSwitchOnCreate')}
        title={t('git.branchSwitchOnCreate')}
        disabled={isBusy}
        onClick={() => setCheckout(!checkout)}
      >
        <GitBranchPlus size={15} aria-hidden />
      </IconButton>
      <Button type="submit" disabled={!name.trim() || isBusy}>
        <Plus size={13} aria-hidden />
        {t('git.branchCreate')}
      </Button>
    </form>
  )
}
