/*
 * Explains worktrees in numbered steps and, when a folder is open, lets the user create, merge and
 * remove them. GitSettings chooses between the list and a note; Worktrees holds the typed name and
 * takes the data, the actions and the busy mark from useWorktrees; WorktreeRow draws one entry and
 * passes clicks up. The one busy value is shared by the form and the rows, so while an action runs
 * the buttons for creating, merging and removing are all disabled.
 */
import './texts.ts'
import { GitMerge, Plus, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { WORKTREE_NAME_RE } from '../../../../../shared/workspace/git.ts'
import { useNumerals, useT, useText } from '../../../../hooks/useT.ts'
import { useWorktrees, type Worktree } from '../../../../hooks/useWorktrees.ts'
import { isolated } from '../../../../i18n/translator.ts'
import { showToast } from '../../../../lib/toasts.ts'
import { useAppStore } from '../../../../store/appStore.ts'
import { BranchIcon } from '../../../icons/index.tsx'
import { LoadFailure } from '../../../pages/kit/ItemList.tsx'
import { Button, IconButton } from '../../../ui/Button.tsx'
import { TextInput } from '../../../ui/inputs.tsx'
import { Spinner } from '../../../ui/Spinner.tsx'
import { SettingNote, SettingRow } from '../../../ui/settings.tsx'
import { codeInText } from '../../kit/codeInText.ts'
import { SettingCard } from '../../kit/rows.tsx'
import { SettingsSection } from '../../kit/SettingsSection.tsx'
import { keepKeys } from '../../kit/usePending.ts'

/**
 * The order counts: the number before a step is made from its index, so the first one reads 01.
 */
const STEPS = ['settings.wt.step1', 'settings.wt.step2', 'settings.wt.step3']

/** Branches with a folder of their own: how that works, and those of the open folder. */
export function GitSettings() {
  const t = useT()
  const digits = useNumerals()
  // An empty path stands for no open folder. Worktrees is not mounted then, so its hook does not
  // run without a folder.
  const hasFolder = useAppStore((s) => s.workspace !== '')
  return (
    <SettingsSection id="git">
      <SettingCard title="settings.wt.how">
        <ol className="set-steps">
          {STEPS.map((step, at) => (
            <li key={step}>
              <span className="eyebrow">{digits(`0${at + 1}`)}</span>
              {codeInText(t(step))}
            </li>
          ))}
        </ol>
      </SettingCard>
      <SettingCard title="settings.wt.list">
        {hasFolder ? <Worktrees /> : <SettingNote>{t('settings.wt.noWs')}</SettingNote>}
      </SettingCard>
    </SettingsSection>
  )
}

/**
 * Shown when WORKTREE_NAME_RE refuses a name, so the wording has to change together with that
 * pattern.
 */
const BAD_NAME = {
  en: 'Name: 1-40 chars of a-z 0-9 - _ starting with a-z0-9',
  ar: 'الاسم: 1-40 حرفًا من a-z 0-9 - _ ويبدأ بحرف أو رقم',
}

/**
 * Draws the form for a new worktree and the list below it. The callbacks given to the hook supply
 * the wording for each outcome; the names in the Arabic texts are isolated, because Latin letters
 * would otherwise upset the order of a sentence that runs from right to left.
 */
function Worktrees() {
  const t = useT()
  const text = useText()
  const [typed, setTyped] = useState('')
  const { worktrees, error, reload, busy, create, merge, remove } = useWorktrees({
    created: ({ branch }) =>
      text({ en: `Worktree created: ${branch}`, ar: `أُنشئت شجرة العمل: ${isolated(branch)}` }),
    merged: (name) => text({ en: `Merged ${name}`, ar: `دُمجت ${isolated(name)}` }),
    removed: (name) => text({ en: `Removed ${name}`, ar: `أُزيلت ${isolated(name)}` }),
    // A reason that came with the failure is shown as it is; an empty one gives way to the general
    // text.
    failed: (reason) => reason || text({ en: 'merge failed', ar: 'فشلت العملية' }),
  })
  const submit = async () => {
    // Capitals and outer spaces are forgiven: " Fix-1 " is fix-1 by the time the pattern sees it.
    const name = typed.trim().toLowerCase()
    // The pattern is tested before the hook is asked for anything. The field is emptied only after
    // create has reported success, so a refused name can be corrected instead of typed again.
    if (!WORKTREE_NAME_RE.test(name)) showToast({ severity: 'warn', title: text(BAD_NAME) })
    else if (await create(name)) setTyped('')
  }
  // A folder without git is not told as a failure: it is recognised by the text of the error and
  // shown like a repository that has no worktrees.
  const isNoRepo = /not a git repository/i.test(error ?? '')
  // While the list is still null the comparison is undefined === 0 and so false, which keeps
  // loading from passing for empty.
  const isEmpty = isNoRepo || (worktrees?.length === 0 && error === null)
  return (
    <>
      <form
        className="set-actions"
        onSubmit={(event) => {
          // Without this the browser would submit the form itself and load the page anew.
          event.preventDefault()
          void submit()
        }}
      >
        <TextInput
          dir="ltr"
          className="mono"
          spellCheck={false}
          placeholder={t('settings.wt.placeholder')}
          aria-label={t('settings.wt.placeholder')}
          value={typed}
          onChange={({ target }) => setTyped(target.value)}
          onKeyDown={keepKeys}
        />
        <Button type="submit" disabled={busy !== null}>
          {busy === 'create' ? <Spinner /> : <Plus size={14} aria-hidden />}
          {t('settings.wt.create')}
        </Button>
      </form>
      {error !== null && !isNoRepo && <LoadFailure error={error} onRefresh={reload} />}
      {!worktrees && error === null && (
        <SettingNote>
          <Spinner /> {t('common.loading')}
        </SettingNote>
      )}
      {isEmpty && <SettingNote>{t('settings.wt.empty')}</SettingNote>}
      {worktrees?.map((worktree) => (
        <WorktreeRow
          key={worktree.path}
          worktree={worktree}
          busy={busy}
          onMerge={() => merge(worktree.name)}
          onRemove={() => remove(worktree.name)}
        />
      ))}
    </>
  )
}

interface WorktreeRowProps {
  worktree: Worktree
  /**
   * Null while nothing runs, 'create' for the form above, or the name of the worktree whose row
   * shows the spinner.
   */
  busy: string | null
  onMerge: () => void
  onRemove: () => void
}

function WorktreeRow({ worktree, busy, onMerge, onRemove }: WorktreeRowProps) {
  const t = useT()
  // A fixed worktree is listed without buttons, so it can be neither merged nor removed from here.
  const { name, path, branch, dirty, isFixed } = worktree
  const about = (
    <span className="set-branch">
      <BranchIcon size={12} />
      <bdi dir="ltr">{branch}</bdi>
      {dirty && <span className="is-warn">· {t('settings.wt.dirty')}</span>}
    </span>
  )
  return (
    <SettingRow label={<code title={path}>{name}</code>} hint={about}>
      {!isFixed && (
        <>
          <Button title={t('settings.wt.mergeHint')} disabled={busy !== null} onClick={onMerge}>
            <GitMerge size={14} aria-hidden />
            {t('settings.wt.merge')}
          </Button>
          <IconButton
            aria-label={`${t('settings.wt.remove')}: ${name}`}
            title={t('settings.wt.remove')}
            disabled={busy !== null}
            onClick={onRemove}
          >
            {busy === name ? <Spinner /> : <Trash2 size={14} aria-hidden />}
          </IconButton>
        </>
      )}
    </SettingRow>
  )
}
