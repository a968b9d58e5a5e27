/*
 * Lists the changed files in two groups, staged and not yet staged, and starts a review of them.
 * Each group has one button for all its files, which runs through the work object shared with the
 * commit area. Diffs are loaded by the group itself and put into the store as the diff view. Long
 * groups are cut until the user asks for the rest.
 */
import { CircleCheck, ListMinus, ListPlus, ScanSearch } from 'lucide-react'
import { useState } from 'react'
import type { GitChange } from '../../../../shared/workspace/git.ts'
import type { Actions } from '../../../hooks/useActions.ts'
import { useNumerals, useT, useText } from '../../../hooks/useT.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { ask } from '../../../store/bridge.ts'
import { Button } from '../../ui/Button.tsx'
import { EmptyState } from '../../ui/EmptyState.tsx'
import { SectionTitle, Stamp } from '../../ui/marks.tsx'
import { Spinner } from '../../ui/Spinner.tsx'
import { useGitActions } from '../useGitActions.ts'
import { ChangeRow } from './ChangeRow.tsx'

interface ChangesProps {
  changed: readonly GitChange[]
  /**
   * Comes from the page, so that a commit under way turns off the buttons for whole groups here.
   */
  work: Actions
  isReviewing: boolean
  onReview: () => void
}

/** What stands in the next commit, and what does not yet. */
export function Changes({ changed, work, isReviewing, onReview }: ChangesProps) {
  const t = useT()
  // Both lists divide on the same flag, so an entry stands in exactly one of them.
  const staged = changed.filter((change) => change.staged)
  const others = changed.filter((change) => !change.staged)
  const { gitStage } = useAppStore.getState()
  // Takes all files of the group in a single call, including those beyond the rows that are drawn.
  const stageAll = () => work.run('stage', () => gitStage(others.map(({ path }) => path)))
  // The leading exclamation mark is what tells gitStage to take a path out instead of putting it
  // in.
  const unstageAll = () => work.run('unstage', () => gitStage(staged.map(({ path }) => `!${path}`)))
  return (
    <section aria-label={t('git.changes')} className="git-section">
      <SectionTitle no="01" title={t('git.changes')}>
        <Button variant="ghost" disabled={isReviewing} onClick={onReview}>
          {isReviewing ? <Spinner size={13} /> : <ScanSearch size={13} aria-hidden />}
          {t('git.review.run')}
        </Button>
      </SectionTitle>
      {changed.length === 0 && (
        <div role="status">
          <EmptyState
            icon={<CircleCheck size={22} aria-hidden />}
            title={t('git.noChanges')}
            sub={t('git.cleanTree')}
          />
        </div>
      )}
      {staged.length > 0 && (
        <Group label={t('git.staged')} changes={staged}>
          <Button variant="ghost" disabled={work.busy !== null} onClick={unstageAll}>
            <ListMinus size={15} aria-hidden />
            {t('git.unstageAll')}
          </Button>
        </Group>
      )}
      {others.length > 0 && (
        <Group label={t('git.changes')} changes={others}>
          <Button variant="ghost" disabled={work.busy !== null} onClick={stageAll}>
            <ListPlus size={15} aria-hidden />
            {t('git.stageAll')}
          </Button>
        </Group>
      )}
    </section>
  )
}

/** A folder of packages that nobody told git to ignore has tens of thousands. */
const ROWS = 500

interface GroupProps {
  label: string
  changes: readonly GitChange[]
  /** What can be done with all of them. */
  children: React.ReactNode
}

function Group({ label, changes, children }: GroupProps) {
  const t = useT()
  const text = useText()
  const digits = useNumerals()
  // Each group remembers this for itself, and forgets it when it runs empty and is no longer
  // drawn.
  const [isWhole, setWhole] = useState(false)
  // The path serves as the name of the action, so busy tells which row is loading and gets the
  // spinner. A click on another row does nothing until that diff is there.
  const diffs = useGitActions()
  // How many rows are held back: 620 changes leave 120. For a short group it is below zero, 30
  // giving -470, which is why it is tested with "> 0" and not for being set.
  const more = isWhole ? 0 : changes.length - ROWS

  async function showDiff(path: string): Promise<void> {
    // The workspace is read at the click and not on render. The answer is a list, and its patches
    // are joined into one text.
    const patches = await ask('gitDiff', useAppStore.getState().workspace, path)
    // Reached only when the diff has come, so a failed request leaves the present view as it is.
    // The patch carries the whole content; the old and new texts stay empty.
    useAppStore.getState().setDiffView({
      title: t('git.diffTitle'),
      path,
      oldText: '',
      newText: '',
      patch: patches.map(({ patch }) => patch).join('\n'),
    })
  }

  return (
    <div className="frame git-group">
      <header>
        <Stamp>{label}</Stamp>
        <span className="git-count">{digits(changes.length)}</span>
        {children}
      </header>
      <ul>
        {(more > 0 ? changes.slice(0, ROWS) : changes).map((change) => (
          <ChangeRow
            key={change.path}
            change={change}
            isLoading={diffs.busy === change.path}
            onDiff={() => diffs.busy === null && void diffs.run(change.path, () => showDiff(change.path))}
          />
        ))}
      </ul>
      {more > 0 && (
        <Button variant="ghost" onClick={() => setWhole(true)}>
          {text({ en: `Show ${digits(more)} more`, ar: `إظهار ${digits(more)} أخرى` })}
        </Button>
      )}
    </div>
  )
}
